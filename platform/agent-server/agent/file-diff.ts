import { formatPatch, type StructuredPatch, structuredPatch } from "diff";
import type { FileDiff } from "../client/records";

/** Long texts with many changes take minutes to compare, and everybody would wait. */
const longest = 200;

/** An absent text is a file that did not exist, or that exists no more. */
export function fileDiff(
  file: string,
  before: string | undefined,
  after: string | undefined,
): FileDiff {
  const texts = [before ?? "", after ?? ""] as const;
  const patch =
    structuredPatch(file, file, ...texts, "", "", { timeout: longest }) ??
    replacedWhole(file, ...texts);
  const marks = patch.hunks.flatMap(({ lines }) => lines).map((line) => line[0]);
  return {
    file,
    patch: formatPatch(patch),
    additions: marks.filter((mark) => mark === "+").length,
    deletions: marks.filter((mark) => mark === "-").length,
    status: before === undefined ? "added" : after === undefined ? "deleted" : "modified",
    before: texts[0],
    after: texts[1],
  };
}

function replacedWhole(file: string, before: string, after: string): StructuredPatch {
  const removed = structuredPatch(file, file, before, "", "", "");
  const added = structuredPatch(file, file, "", after, "", "");
  const lines = [removed, added].flatMap(({ hunks }) => hunks.flatMap(({ lines }) => lines));
  const [oldLines, newLines] = [removed.hunks[0]?.oldLines ?? 0, added.hunks[0]?.newLines ?? 0];
  return { ...removed, hunks: [{ oldStart: 1, oldLines, newStart: 1, newLines, lines }] };
}
