/**
 * Numbers the cells of a 4 × 4 grid row by row, so that cell 6 is column 2, row 1.
 */
export const GRID = 4;

/** The cells of the four squares, each as y × GRID + x. */
export type Placement = readonly number[];

/**
 * The coordinates must lie within the grid: x = 4, y = 0 would give 4, which is column 0 of the
 * next row.
 */
export const cellAt = (x: number, y: number) => y * GRID + x;
export const columnOf = (cell: number) => cell % GRID;
export const rowOf = (cell: number) => Math.floor(cell / GRID);

/** Left, right, up and down, within the grid. */
export const NEI = Array.from({ length: GRID * GRID }, (_, cell) => {
  const [x, y] = [columnOf(cell), rowOf(cell)];
  const around = [
    [x - 1, y],
    [x + 1, y],
    [x, y - 1],
    [x, y + 1],
  ] as const;
  return around
    .filter(([column, row]) => column >= 0 && column < GRID && row >= 0 && row < GRID)
    .map(([column, row]) => cellAt(column, row));
});

/**
 * The fewest single steps between two cells, as squares never move diagonally.
 */
export const distance = (a: number, b: number) =>
  Math.abs(columnOf(a) - columnOf(b)) + Math.abs(rowOf(a) - rowOf(b));

/**
 * Works on a copy, so shared lists such as those in NEI keep their order.
 */
export function shuffled<Item>(items: readonly Item[]): Item[] {
  const order = [...items];
  for (let last = order.length - 1; last > 0; last--) {
    const other = Math.floor(Math.random() * (last + 1));
    [order[last], order[other]] = [order[other], order[last]] as [Item, Item];
  }
  return order;
}
