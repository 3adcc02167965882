/** The rows of a long table that are worth drawing, and the room that the others take. */
export interface RowWindow {
  readonly first: number;
  /** The first one that is not drawn any more. */
  readonly end: number;
  readonly before: number;
  readonly after: number;
}

interface RowHeights {
  readonly count: number;
  readonly rowHeight: number;
  /** What open rows take besides, by row index. */
  readonly details: ReadonlyMap<number, number>;
}

/** Rows drawn beyond the view, so that a turn of the wheel finds them there. */
const MARGIN = 12;
/** The window moves by this many rows at a time. */
const STEP = 4;

/** All rows are equally high: only open ones need to be looked at one by one. */
export function rowWindow(heights: RowHeights, top: number, viewHeight: number): RowWindow {
  const { count, rowHeight } = heights;
  const details = [...heights.details].sort(([a], [b]) => a - b);
  const startOf = (index: number) =>
    details.reduce(
      (start, [row, height]) => (row < index ? start + height : start),
      index * rowHeight,
    );
  function rowAt(position: number) {
    let rest = position;
    for (const [row, height] of details) {
      const start = row * rowHeight;
      if (rest < start + rowHeight) break;
      rest = Math.max(start, rest - height);
    }
    return Math.floor(rest / rowHeight);
  }
  const within = (row: number) => Math.min(Math.max(0, row), count);
  const first = within(Math.floor((rowAt(top) - MARGIN) / STEP) * STEP);
  const end = within(Math.ceil((rowAt(top + viewHeight) + 1 + MARGIN) / STEP) * STEP);
  return { first, end, before: startOf(first), after: startOf(count) - startOf(end) };
}
