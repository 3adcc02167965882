/*
 * Turns pairs of name and text into the filters of a table's columns. The name gives the column
 * and perhaps an ending, and the type of that column's filter decides how the text is read. Pairs
 * are taken in order, and each sees the filter already made for its column, so that a start and an
 * end join in one range. A pair with no matching column, a blank text or a text that its filter
 * can't take is skipped.
 */
import type { DataTableColumn } from "../../../tables/data-table/columns";
import type {
  ColumnFilterConfig,
  ColumnFilters,
  ColumnFilterValue,
} from "../../../tables/filters/filters";
import { cellOf, hasCellValue, type TableRow } from "../../../tables/row";

const normal = (text: string) => text.trim().toLowerCase();

const listed = (text: string) =>
  text
    .split(",")
    .map((item) => item.trim())
    .filter(Boolean);

/** The labels of what was asked for, by code or by label. */
function choose(
  text: string,
  filter: ColumnFilterConfig,
  cells: readonly unknown[],
  /** Whether a part of a label is enough. */
  isPart: boolean,
): ColumnFilterValue | undefined {
  const labelOf = (filter.type === "select-auto" && filter.format) || String;
  const labels = new Map<string, string>();
  for (const cell of new Set(cells.filter(hasCellValue))) {
    const label = labelOf(cell);
    // Code and label both lead to the label: a cell "paid" shown as "Payée" is found by "paid" and
    // by "payée".
    if (label) labels.set(normal(String(cell)), label).set(normal(label), label);
  }
  // Names hold commas too.
  const isOne = isPart || labels.has(normal(text));
  // "Dupont, Martin" stays whole where a cell or label reads so; otherwise it is two choices.
  const selected = (isOne ? [text] : listed(text)).flatMap((item) => {
    const wanted = normal(item);
    const found = [...labels].filter(
      ([known]) => known === wanted || (isPart && known.includes(wanted)),
    );
    // An item that matches no cell is kept as written, so the filter still holds what was asked
    // for.
    return found.length > 0 ? found.map(([, label]) => label) : item;
  });
  return selected.length > 0 ? { type: "select", selected: new Set(selected) } : undefined;
}

type Ending = "_from" | "_to" | "_like" | undefined;

function filterFor(
  text: string,
  ending: Ending,
  filter: ColumnFilterConfig,
  before: ColumnFilterValue | undefined,
  cells: () => readonly unknown[],
): ColumnFilterValue | undefined {
  switch (filter.type) {
    case "date": {
      // Keeps the other bound: a start of 2025-01-01 is still there when the end is added. A name
      // without an ending replaces both.
      const known = before?.type === "date" ? before : { type: "date" as const };
      if (ending === "_from") return { ...known, from: text };
      if (ending === "_to") return { ...known, to: text };
      return text.includes(",") ? undefined : { type: "date", from: text, to: text };
    }
    case "number": {
      const known = before?.type === "number" ? before : { type: "number" as const };
      const number = Number(text);
      // "1,5" is no number here and gives no filter.
      if (Number.isNaN(number)) return undefined;
      if (ending === "_from") return { ...known, min: number };
      if (ending === "_to") return { ...known, max: number };
      return { type: "number", min: number, max: number };
    }
    case "text": {
      const isPlain = ending === undefined && !/[,%]/.test(text);
      return ending === "_like" || isPlain ? { type: "text", value: text } : undefined;
    }
    default:
      return choose(text, filter, cells(), ending === "_like");
  }
}

/** The column filters that say what a view was opened for: "doc_date_from", "status". */
export function buildInitialColumnFilters(
  wanted: Readonly<Record<string, string>>,
  columns: readonly DataTableColumn[],
  rows: readonly TableRow[],
): ColumnFilters {
  const filters: Record<string, ColumnFilterValue> = {};
  for (const [name, value] of Object.entries(wanted)) {
    const [, key = name, ending] = /^(.*?)(_from|_to|_like)?$/s.exec(name) ?? [];
    const filter = columns.find((column) => column.key === key)?.filter;
    const text = value.trim();
    if (!filter || !text) continue;
    // A function, so that the rows are read only for filters that offer choices.
    const cells = () => rows.map((row) => cellOf(row, key));
    const next = filterFor(text, ending as Ending, filter, filters[key], cells);
    if (next) filters[key] = next;
  }
  return filters;
}
