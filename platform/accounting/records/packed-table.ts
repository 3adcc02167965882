/**
 * A column of a long table on its way to a page. Names, days and states come back in thousands of rows:
 * each is sent once.
 */
export interface PackedColumn<Cell = unknown> {
  readonly values: readonly Cell[];
  /** Which of the values each row has. Without places, each row has its own. */
  readonly places?: readonly number[];
}

/** So many rows show whether a column's values come back. */
const TRIED = 1_000;
const MOST_DISTINCT = 750;

type Rows = readonly (readonly unknown[])[];

export function packColumn(rows: Rows, index: number): PackedColumn {
  const tried = rows.slice(0, TRIED).map((row) => row[index]);
  const distinct = new Set(tried).size;
  // A number is as short as its place.
  const isNumeric = tried.some((cell) => typeof cell === "number");
  if (isNumeric || distinct > MOST_DISTINCT) return { values: rows.map((row) => row[index]) };

  // Equal cells often follow each other; those of an entry's lines don't come back later.
  const runs = tried.filter((cell, row) => cell !== tried[row - 1]).length;
  const comesBack = runs > distinct || distinct < TRIED / 10;
  const known = new Map<unknown, number>();
  const values: unknown[] = [];
  let before: unknown = values;
  let place = 0;
  const places = rows.map((row) => {
    const cell = row[index];
    if (cell !== before) {
      place = known.get(cell) ?? values.push(cell) - 1;
      if (comesBack) known.set(cell, place);
      before = cell;
    }
    return place;
  });
  return { values, places };
}

export const countRows = ([first]: readonly PackedColumn[]): number =>
  (first?.places ?? first?.values ?? []).length;

export const cellAt = <Cell>({ values, places }: PackedColumn<Cell>, row: number) =>
  values[places?.[row] ?? row] as Cell;

export const unpackRows = <Cell>(columns: readonly PackedColumn<Cell>[]): Cell[][] =>
  Array.from({ length: countRows(columns) }, (_, row) =>
    columns.map((column) => cellAt(column, row)),
  );
