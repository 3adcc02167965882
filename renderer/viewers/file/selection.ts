import { isSingleLineSelection, type SelectedLineRange } from "../lines/selected-lines";
import type { FileProps } from "./props";

type Range = SelectedLineRange | null;

interface SelectionOptions {
  file: FileProps;
  /** The range as it is to be shown and told, or null for lines that don't exist. */
  order: (range: SelectedLineRange) => Range;
  show: (range: Range) => void;
}

/** The selected lines of a viewer, which outlive each drawing. */
export function createSelection({ file, order, show }: SelectionOptions) {
  let last: Range = null;
  let isDrag = false;
  const keep = (range: Range) => {
    last = range && order(range);
    return last;
  };
  return {
    last: () => last,
    select: (range: Range) => show(keep(range)),
    /** What the renderer tells while lines are selected by their numbers; it shows them itself. */
    byNumbers: {
      onLineSelectionStart(range: Range) {
        isDrag = false;
        file.onLineSelected?.(keep(range));
      },
      onLineSelectionChange(range: Range) {
        isDrag = true;
        file.onLineSelected?.(keep(range));
      },
      onLineSelectionEnd(range: Range) {
        const dragged = keep(range);
        file.onLineSelectionEnd?.(dragged);
        if (!isDrag || !dragged || isSingleLineSelection(dragged)) return;
        requestAnimationFrame(() => file.onLineNumberSelectionEnd?.(dragged));
      },
    },
  };
}
