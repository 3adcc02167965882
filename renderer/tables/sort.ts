import { isRecord } from "../foundation/values";
import { cellOf } from "./row";

export type SortOrder = "asc" | "desc";

const french = new Intl.Collator("fr-FR", { numeric: true });

const isMissing = (value: unknown) => value === undefined || value === null;

const toNumber = (value: unknown) =>
  isRecord(value) || Array.isArray(value) ? Number.NaN : Number(value);

/** Amounts by size, all else as text; missing values come last in both orders. */
function compareValues(a: unknown, b: unknown, order: SortOrder): number {
  if (isMissing(a) || isMissing(b)) return Number(isMissing(a)) - Number(isMissing(b));
  const [first, second] = order === "asc" ? [a, b] : [b, a];
  const [left, right] = [toNumber(first), toNumber(second)];
  return Number.isFinite(left) && Number.isFinite(right)
    ? left - right
    : french.compare(String(first), String(second));
}

/** Codes are read from the left: account 44571 stands before 512. */
export const compareCodes = (a: string, b: string) => (a < b ? -1 : Number(a > b));

/**
 * The place of each cell among the others, as numbers: these sort many times as fast as texts. Missing
 * ones get the last.
 */
function rankCells(cells: readonly unknown[], last: number, areCodes: boolean): readonly number[] {
  const numbers = cells.map((cell) => (areCodes || isMissing(cell) ? last : toNumber(cell)));
  const isNumeric = (_: unknown, index: number) => Number.isFinite(numbers[index]);
  if (!areCodes && cells.every((cell, index) => isMissing(cell) || isNumeric(cell, index)))
    return numbers;
  const distinct = [...new Set(cells)].filter((cell) => !isMissing(cell));
  if (areCodes) distinct.sort((a, b) => compareCodes(String(a), String(b)));
  else if (cells.some(isNumeric)) distinct.sort((a, b) => compareValues(a, b, "asc"));
  else distinct.sort((a, b) => french.compare(String(a), String(b)));
  const ranks = new Map<unknown, number>(distinct.map((cell, rank) => [cell, rank]));
  return cells.map((cell) => ranks.get(cell) ?? last);
}

/** The rows in the order that `compareValues` gives their cells; equal ones keep theirs. */
export function sortRows<Row extends object>(
  rows: readonly Row[],
  key: string,
  order: SortOrder,
  areCodes = false,
): Row[] {
  const direction = order === "asc" ? 1 : -1;
  const ranks = rankCells(
    rows.map((row) => cellOf(row, key)),
    direction * Number.POSITIVE_INFINITY,
    areCodes,
  );
  return rows
    .map((_, index) => index)
    .sort((a, b) => ((ranks[a] ?? 0) - (ranks[b] ?? 0)) * direction || a - b)
    .map((index) => rows[index] as Row);
}
