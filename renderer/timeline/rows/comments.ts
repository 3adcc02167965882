import type { Part } from "../../../platform/agent-server/client";
import { isRecord } from "../../foundation/values";

/** A comment on lines of a file, sent along with a question. */
export interface MessageComment {
  readonly path: string;
  readonly comment: string;
  readonly selection?: { readonly startLine: number; readonly endLine: number } | undefined;
}

/** What the agent is told of a comment. */
const note =
  /^The user made the following comment regarding (?:this file|lines? (\d+)(?: through (\d+))?) of (.+?): ([\s\S]+)$/;

function fromText(text: string): MessageComment | undefined {
  const [, start, end = start, path, comment] = note.exec(text) ?? [];
  if (!path || !comment) return undefined;
  const selection = start ? { startLine: Number(start), endLine: Number(end) } : undefined;
  return { path, comment, selection };
}

function fromMetadata(metadata: unknown): MessageComment | undefined {
  const kept = isRecord(metadata) ? metadata.ferrolinComment : undefined;
  if (!isRecord(kept) || typeof kept.path !== "string" || typeof kept.comment !== "string") {
    return undefined;
  }
  const { startLine, endLine } = isRecord(kept.selection) ? kept.selection : {};
  const selection =
    Number.isFinite(startLine) && Number.isFinite(endLine)
      ? { startLine: Number(startLine), endLine: Number(endLine) }
      : undefined;
  return { path: kept.path, comment: kept.comment, selection };
}

export const messageComments = (parts: readonly Part[]): MessageComment[] =>
  parts.flatMap((part) =>
    part.type === "text" && part.synthetic
      ? (fromMetadata(part.metadata) ?? fromText(part.text) ?? [])
      : [],
  );
