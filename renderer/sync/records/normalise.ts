/*
 * Brings records from the agent server into a form that screens can read without checks of their
 * own. Summaries of user messages are rebuilt from the fields that hold up, and file diffs of a
 * wrong shape are dropped without an error.
 */
import type { FileDiff, Message, Part } from "../../../platform/agent-server/client";
import { type Fields, isRecord } from "../../foundation/values";

/**
 * Undefined is in the list because a diff may come without a status.
 */
const statuses: readonly unknown[] = [undefined, "added", "deleted", "modified"];

function isFileDiff(value: unknown): value is FileDiff {
  return (
    isRecord(value) &&
    typeof value.file === "string" &&
    typeof value.patch === "string" &&
    typeof value.additions === "number" &&
    typeof value.deletions === "number" &&
    statuses.includes(value.status)
  );
}

/** The changed files in whatever form they came. */
export function diffs(value: unknown): FileDiff[] {
  // Must come first: a single diff is a record too, and taking its values would leave only strings
  // and numbers, hence an empty list.
  if (isFileDiff(value)) return [value];
  const values = Array.isArray(value) ? value : isRecord(value) ? Object.values(value) : [];
  return values.filter(isFileDiff);
}

/** A message whose summary screens can rely on. */
export function normaliseMessage(message: Message): Message {
  // Other messages are handed back as the same object; a user message whose summary is no record
  // loses the summary.
  if (message.role !== "user" || message.summary === undefined) return message;
  const { summary, ...rest } = message;
  if (!isRecord(summary)) return rest;
  const { title, body }: Fields = summary;
  return {
    ...rest,
    summary: {
      ...(typeof title === "string" && { title }),
      ...(typeof body === "string" && { body }),
      diffs: diffs(summary.diffs),
    },
  };
}

const SKIP_PARTS: readonly string[] = ["patch", "step-start", "step-finish"];

/** Whether any screen shows a part of this kind. */
export const isShownPart = (part: Pick<Part, "type">) => !SKIP_PARTS.includes(part.type);
