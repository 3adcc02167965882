/*
 * Answers questions about a range of selected lines: what it holds, how it is called and how its
 * text begins. `start` may lie below `end` when the range was drawn upwards, so the functions that
 * measure it take their limits from `bounds`, where 7 to 3 becomes 3 and 7.
 */
import type { SelectedLineRange, SelectionSide } from "@pierre/diffs";
import type { Translate } from "../../i18n/template";

export type { SelectedLineRange };
export type Side = SelectionSide;

const bounds = ({ start, end }: SelectedLineRange) =>
  [Math.min(start, end), Math.max(start, end)] as const;

export const cloneSelectedLineRange = ({
  start,
  end,
  side,
  endSide,
}: SelectedLineRange): SelectedLineRange => ({
  start,
  end,
  ...(side && { side }),
  ...(endSide && { endSide }),
});

export const isSingleLineSelection = ({ start, end, side, endSide }: SelectedLineRange) =>
  start === end && (endSide === undefined || endSide === side);

/** Whether a line, of one side of a diff where that matters, belongs to the range. */
export function lineInSelectedRange(
  range: SelectedLineRange | null | undefined,
  line: number,
  side?: Side,
): boolean {
  if (!range) return false;
  const [first, last] = bounds(range);
  if (line < first || line > last) return false;
  const startSide = range.side;
  const endSide = range.endSide ?? startSide;
  if (!side || (!startSide && !endSide)) return true;
  if (!startSide || startSide === endSide) return endSide === side;
  if (line === first) return side === startSide;
  return line !== last || side === endSide;
}

/** "line 5", "lines 3-7". */
export function formatSelectedLineLabel(range: SelectedLineRange, t: Translate): string {
  const [start, end] = bounds(range);
  return start === end
    ? t("ui.sessionReview.selection.line", { line: start })
    : t("ui.sessionReview.selection.lines", { start, end });
}

/** The first two of the lines, to recognise them by. */
export function previewSelectedLines(text: string, range: SelectedLineRange): string | undefined {
  const [start, end] = bounds(range);
  const lines = text.split("\n").slice(Math.max(1, start) - 1, Math.max(0, end));
  return lines.length > 0 ? lines.slice(0, 2).join("\n") : undefined;
}
