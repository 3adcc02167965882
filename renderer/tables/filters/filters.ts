import { cellOf, type TableRow } from "../row";

/** What a column offers to filter by. */
export type ColumnFilterConfig =
  | { readonly type: "text" }
  | {
      readonly type: "number";
      /** Names of what is above and below zero: "Entrée" and "Sortie". */
      readonly signs?: readonly [positive: string, negative: string] | undefined;
      readonly min?: number | undefined;
    }
  | { readonly type: "date" }
  | { readonly type: "select"; readonly options: readonly FilterOption[] }
  | {
      /** The values that the column holds, by their labels. */
      readonly type: "select-auto";
      readonly format?: CellFormat | undefined;
    };

export type FilterOption = readonly [key: string, label: string];

/** The label of a cell, or nothing to leave it out. */
type CellFormat = (value: unknown) => string | null | undefined;

/** What the user asked of one column. A new record, and a new set, with each change. */
export type ColumnFilterValue =
  | { readonly type: "text"; readonly value: string }
  | NumberFilter
  | DateFilter
  | { readonly type: "select"; readonly selected: ReadonlySet<string> };

export interface NumberFilter {
  readonly type: "number";
  readonly min?: number | undefined;
  readonly max?: number | undefined;
  readonly sign?: "positive" | "negative" | undefined;
}

export interface DateFilter {
  readonly type: "date";
  /** As "2026-11". */
  readonly months?: ReadonlySet<string> | undefined;
  /** ISO days. */
  readonly from?: string | undefined;
  readonly to?: string | undefined;
}

/** By column key. */
export type ColumnFilters = Readonly<Record<string, ColumnFilterValue>>;

interface FilteredColumn {
  readonly key: string;
  readonly filter?: ColumnFilterConfig | undefined;
}

export function isFilterActive(filter: ColumnFilterValue | undefined): boolean {
  switch (filter?.type) {
    case "text":
      return filter.value.trim() !== "";
    case "number":
      return filter.min !== undefined || filter.max !== undefined || filter.sign !== undefined;
    case "date":
      return Boolean(filter.months?.size || filter.from || filter.to);
    case "select":
      return filter.selected.size > 0;
    default:
      return false;
  }
}

const plainText: CellFormat = (value) => String(value);

/** Days and labels come back in thousands of rows: each is judged once. */
function remembered(judge: (cell: unknown) => boolean): (cell: unknown) => boolean {
  const answers = new Map<unknown, boolean>();
  return (cell) => {
    const known = answers.get(cell);
    if (known !== undefined) return known;
    const answer = judge(cell);
    answers.set(cell, answer);
    return answer;
  };
}

/** Apart from the other filters: the engine makes one loop of it, which counts in long tables. */
function keepAmounts<Row extends object>(rows: readonly Row[], key: string, filter: NumberFilter) {
  const { sign, min = Number.NEGATIVE_INFINITY, max = Number.POSITIVE_INFINITY } = filter;
  const least = sign === "positive" ? Math.max(min, Number.MIN_VALUE) : min;
  const most = sign === "negative" ? Math.min(max, -Number.MIN_VALUE) : max;
  return rows.filter((row) => {
    const cell = (row as TableRow)[key];
    const amount = typeof cell === "number" ? cell : Number.parseFloat(String(cell));
    return amount >= least && amount <= most;
  });
}

/** The filter as a question to one cell. A missing one has a label only if the format gives it one. */
function testOf(
  filter: Exclude<ColumnFilterValue, NumberFilter>,
  format: CellFormat,
): (cell: unknown) => boolean {
  switch (filter.type) {
    case "text": {
      const wanted = filter.value.toLowerCase();
      return (cell) => String(cell).toLowerCase().includes(wanted);
    }
    case "date": {
      const { months, from, to } = filter;
      return remembered((cell) => {
        const date = String(cell);
        if (months?.size && !months.has(date.slice(0, 7))) return false;
        return (!from || date >= from) && (!to || date <= to);
      });
    }
    case "select":
      return remembered((cell) => {
        const label = format(cell);
        return label !== undefined && label !== null && filter.selected.has(label);
      });
  }
}

/** The rows that pass every active filter. */
export function applyColumnFilters<Row extends object>(
  rows: readonly Row[],
  filters: ColumnFilters,
  columns: readonly FilteredColumn[] = [],
): readonly Row[] {
  let kept = rows;
  for (const [key, filter] of Object.entries(filters)) {
    if (!isFilterActive(filter)) continue;
    if (filter.type === "number") {
      kept = keepAmounts(kept, key, filter);
      continue;
    }
    const config = columns.find((column) => column.key === key)?.filter;
    const format =
      filter.type === "select" && config?.type === "select-auto" ? config.format : undefined;
    const passes = testOf(filter, format ?? plainText);
    kept = kept.filter((row) => {
      const cell = cellOf(row, key);
      const isMissing = cell === undefined || cell === null;
      return (format !== undefined || !isMissing) && passes(cell);
    });
  }
  return kept;
}

const alphabetical = new Intl.Collator();

/** The labels that a column holds, once each. */
export function buildAutoOptions(values: readonly unknown[], format?: CellFormat): FilterOption[] {
  const labelOf = format ?? ((value) => (value === undefined || value === null ? "" : `${value}`));
  const labels = new Set<string>();
  for (const value of new Set(values)) {
    const label = labelOf(value);
    if (label) labels.add(label);
  }
  return [...labels].sort(alphabetical.compare).map((label) => [label, label]);
}
