/*
 * Carries a line comment in a message in two forms: metadata for the screens, and an English
 * sentence for the agent. Each form has a writer and a reader that must change together, since
 * what one writes the other has to recognise. The readers give undefined for what does not fit. A
 * last function picks the mentioned paths out of a comment's text.
 */
import { isRecord } from "../../foundation/values";
import type { ContextItemInput } from "../../state/prompt/context-items";
import type { FileSelection } from "../../state/prompt/parts";
import { selectionFromLines } from "./file-address";

/** A line comment as a message carries it beside its note, for the screens that show it again. */
interface CommentMetadata {
  readonly path: string;
  /** Absent for the whole file. */
  readonly selection?: FileSelection;
  readonly comment: string;
  readonly preview?: string;
  readonly origin?: "review" | "file";
}

/**
 * Writer and reader share this key; metadata stored under another name would not be found.
 */
const METADATA_KEY = "ferrolinComment";

/**
 * Absent parts are left out rather than stored as undefined. An empty preview is kept, as it is
 * compared with undefined and not judged by its truth.
 */
export function createCommentMetadata(item: ContextItemInput): Record<string, CommentMetadata> {
  const { path, selection, comment = "", preview, commentOrigin: origin } = item;
  return {
    [METADATA_KEY]: {
      path,
      comment: comment.trim(),
      ...(selection && { selection: { ...selection } }),
      ...(preview !== undefined && { preview }),
      ...(origin && { origin }),
    },
  };
}

function readSelection(value: unknown): FileSelection | undefined {
  if (!isRecord(value)) return undefined;
  const selection = {
    startLine: Number(value.startLine),
    startChar: Number(value.startChar),
    endLine: Number(value.endLine),
    endChar: Number(value.endChar),
  };
  // Number() turns a missing field into NaN, so one gap discards the whole selection.
  return Object.values(selection).every(Number.isFinite) ? selection : undefined;
}

export function readCommentMetadata(metadata: unknown): CommentMetadata | undefined {
  const stored = isRecord(metadata) ? metadata[METADATA_KEY] : undefined;
  if (!isRecord(stored)) return undefined;
  const { path, comment, preview, origin } = stored;
  if (typeof path !== "string" || typeof comment !== "string") return undefined;
  // An unreadable selection is dropped, and the comment then counts for the whole file.
  const selection = readSelection(stored.selection);
  return {
    path,
    comment,
    ...(selection && { selection }),
    ...(typeof preview === "string" && { preview }),
    ...((origin === "review" || origin === "file") && { origin }),
  };
}

type CommentNote = Pick<CommentMetadata, "path" | "selection" | "comment">;

/** Written for the agent, so in English whatever the user reads. */
export function formatCommentNote({ path, selection, comment }: CommentNote): string {
  return `The user made the following comment regarding ${rangeText(selection)} of ${path}: ${comment}`;
}

function rangeText(selection: FileSelection | undefined): string {
  if (!selection) return "this file";
  const { startLine, endLine } = selection;
  if (startLine === endLine) return `line ${startLine}`;
  return `lines ${Math.min(startLine, endLine)} through ${Math.max(startLine, endLine)}`;
}

/**
 * Must match the sentence of formatCommentNote word for word. The path ends at the first colon
 * followed by a space, and the comment may run over several lines.
 */
const note =
  /^The user made the following comment regarding (?:this file|line (\d+)|lines (\d+) through (\d+)) of (.+?): ([\s\S]+)$/;

/** Reads back the note of a message that carries no metadata. */
export function parseCommentNote(text: string): CommentMetadata | undefined {
  const [, line, first = line, last = line, path, comment] = note.exec(text) ?? [];
  if (path === undefined || comment === undefined) return undefined;
  if (first === undefined) return { path, comment };
  const selection = selectionFromLines({ start: Number(first), end: Number(last) });
  return { path, selection, comment };
}

/** The paths that a comment names by "@", without the punctuation of its sentences. */
export const parseCommentMentions = (comment: string): string[] =>
  [...comment.matchAll(/(?<=^|[\s([{"'])@(\S+)/g)]
    .map(([, path = ""]) => path.replace(/[.,!?;:)\]}"']+$/, ""))
    .filter(Boolean);
