import { type FileDiffMetadata, getLineIndexForDiff } from "@pierre/diffs";
import type { CommentedRows } from "./commented-rows";
import type { SelectedLineRange, Side } from "./selected-lines";

/** The row in which a diff shows a line; lines of both sides share a row when they stand beside each other. */
function diffRow(
  diff: FileDiffMetadata,
  isSplit: boolean,
  line: number,
  side: Side = "additions",
): number | undefined {
  return getLineIndexForDiff(diff, line, side)?.[isSplit ? 1 : 0];
}

/** What a diff shows of a range, however it was drawn. */
export function diffRows(
  diff: FileDiffMetadata,
  isSplit: boolean,
  { start, end, side, endSide }: SelectedLineRange,
): CommentedRows | undefined {
  const from = diffRow(diff, isSplit, start, side);
  const to = diffRow(diff, isSplit, end, endSide ?? side);
  if (from === undefined || to === undefined) return undefined;
  return {
    first: Math.min(from, to),
    last: Math.max(from, to),
    ...(!endSide && { side }),
  };
}

/** The range from its upper line to its lower one. */
export function fixDiffSelection(
  diff: FileDiffMetadata,
  isSplit: boolean,
  range: SelectedLineRange,
): SelectedLineRange {
  const { start, end, side, endSide } = range;
  const [from, to] = [
    diffRow(diff, isSplit, start, side) ?? 0,
    diffRow(diff, isSplit, end, endSide ?? side) ?? 0,
  ];
  if (from <= to) return range;
  const upper = endSide ?? side;
  return {
    start: end,
    end: start,
    ...(upper && { side: upper }),
    ...(side && endSide && { endSide: side }),
  };
}

/** A line of one side; a patch holds only those around its changes. */
function lineText(diff: FileDiffMetadata, side: Side, line: number): string | undefined {
  const lines = side === "deletions" ? diff.deletionLines : diff.additionLines;
  if (!diff.isPartial) return lines[line - 1];
  for (const hunk of diff.hunks) {
    const [first, count, index] =
      side === "deletions"
        ? [hunk.deletionStart, hunk.deletionCount, hunk.deletionLineIndex]
        : [hunk.additionStart, hunk.additionCount, hunk.additionLineIndex];
    if (line >= first && line < first + count) return lines[index + line - first];
  }
  return undefined;
}

/** The first two lines of a range, from the side on which it ends. */
export function previewDiffLines(
  diff: FileDiffMetadata,
  { start, end, side, endSide }: SelectedLineRange,
): string | undefined {
  const first = Math.min(start, end);
  const preview = [first, first + 1]
    .filter((line) => line <= Math.max(start, end))
    .map((line) => lineText(diff, endSide ?? side ?? "additions", line)?.replace(/\r?\n$/, ""))
    .filter((line) => line !== undefined);
  return preview.length > 0 ? preview.join("\n") : undefined;
}
