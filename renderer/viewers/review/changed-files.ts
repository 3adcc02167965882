import { checksum } from "../../foundation/storage/targets";
import { isRecord } from "../../foundation/values";
import type { FileChange } from "../diffs/file-diff";
import { mediaKindFromPath } from "../media/media-value";

/** A diff with more changed lines is drawn on request only. */
export const MAX_DIFF_CHANGED_LINES = 500;

const isTextOrMissing = (value: unknown) => value === undefined || typeof value === "string";

/** Whether a record tells what changed in a file. */
export const diff = (value: unknown): value is FileChange =>
  isRecord(value) &&
  typeof value.file === "string" &&
  typeof value.additions === "number" &&
  typeof value.deletions === "number" &&
  isTextOrMissing(value.patch) &&
  isTextOrMissing(value.before) &&
  isTextOrMissing(value.after) &&
  ["added", "deleted", "modified", undefined].includes(value.status as string | undefined);

/** The id of a file's entry, by which the session page finds it. */
export function diffId(path: string): string | undefined {
  const sum = checksum(path);
  return sum && `session-review-diff-${sum}`;
}

export const changedLines = ({ additions, deletions }: FileChange) => additions + deletions;

export const isTooLarge = (change: FileChange) =>
  !mediaKindFromPath(change.file) && changedLines(change) > MAX_DIFF_CHANGED_LINES;

type ChangeKind = "added" | "removed" | "modified";

/** The word that stands before the counts; nothing where the counts say enough. */
export function changeKind({
  file,
  status,
  patch,
  before,
  after,
}: FileChange): ChangeKind | undefined {
  const hasTexts = patch === undefined;
  if (status === "added" || (hasTexts && !before && after)) return "added";
  if (status === "deleted" || (hasTexts && before && !after)) return "removed";
  return mediaKindFromPath(file) ? "modified" : undefined;
}

/** Whether two records tell the same: the viewer, and a comment being written in it, can stay. */
export const isSameChange = (a: FileChange | undefined, b: FileChange | undefined) =>
  a === b ||
  (a !== undefined &&
    b !== undefined &&
    (["file", "patch", "before", "after", "additions", "deletions", "status"] as const).every(
      (field) => a[field] === b[field],
    ));
