import type { Scale } from "../colour/scales";
import type { Ingredients, ScaleName } from "./ingredients";

type Step = 0 | 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 | 10 | 11;

/** An entry of a scale ("neutral.0"), a value as it stands, or a computed one. */
export type Cell =
  | `${ScaleName}.${Step}`
  | `#${string}`
  | `var(--${string})`
  | ((ingredients: Ingredients) => string);

/** One cell for both modes, or the light and the dark one. */
export type Row = Cell | readonly [light: Cell, dark: Cell];

export type Table = Record<string, Row>;

export function readCell(row: Row, ingredients: Ingredients, isDark: boolean): string {
  const cell = typeof row === "object" ? row[isDark ? 1 : 0] : row;
  if (typeof cell === "function") return cell(ingredients);
  const [name = "", step] = cell.split(".");
  const scales: Partial<Record<string, Scale>> = ingredients.scales;
  return scales[name]?.[Number(step)] ?? cell;
}

/** The rows that a family repeats for each of several items, such as its statuses. */
export const rowsFor = <Item>(items: readonly Item[], rows: (item: Item) => Table): Table =>
  Object.assign({}, ...items.map(rows));
