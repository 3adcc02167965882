/*
 * Shows CSV text as a paged table with a filter per column. The source runs through a chain of
 * memos: it is parsed, turned into numbered rows, given columns, filtered, and cut to one page.
 * Only the filters and the chosen page are state; two effects reset them when what they depend on
 * changes. Widths, alignment and filter kinds are worked out from the values of the whole file,
 * not of the shown page.
 */
import { createEffect, createMemo, createSignal, For, on, Show } from "solid-js";
import { plainText } from "../../kit/plain-text";
import type { DataTableColumn } from "../../tables/data-table/columns";
import { TolvoDataTable } from "../../tables/data-table/data-table";
import {
  applyColumnFilters,
  type ColumnFilterConfig,
  type ColumnFilters,
  type ColumnFilterValue,
} from "../../tables/filters/filters";
import { looksLikeAmount } from "./header";
import { type ParsedCsv, parseCsv } from "./parse";
import "../table/table-viewer.css";
import "./csv-viewer.css";

const PAGE_SIZE = 100;
/** A column with more different values is searched, not chosen from. */
const MOST_CHOICES = 20;

type CsvRow = Readonly<Record<string, string | number>>;

/**
 * Keys come from the position, so columns with the same name stay apart and none can meet `__row`.
 */
const keyOf = (column: number) => `c${column}`;

/**
 * A quoted field can hold line breaks, which would make its row taller.
 */
const onOneLine = (field: string) => field.replace(/\s+/g, " ").trim();

/** Numbered as in the file. */
function displayRows({ rows, hasHeader, preamble }: ParsedCsv): CsvRow[] {
  // Two preamble lines and a header put the first data row at 4; with neither, it is 1.
  const first = preamble.length + (hasHeader ? 2 : 1);
  return rows.map((fields, index) => {
    const row: Record<string, string | number> = { __row: first + index };
    for (const [column, field] of fields.entries()) row[keyOf(column)] = onOneLine(field);
    return row;
  });
}

/** The column that holds sentences. */
function growColumnIndex(headers: readonly string[]): number {
  const found = headers.findIndex((name) => /libelle|description|operation/.test(plainText(name)));
  // Without a match `findIndex` gives -1, and the first column is taken.
  return Math.max(0, found);
}

/**
 * Counts different values that aren't empty, and stops at 21, which stands for "too many"; 0 means
 * an empty column.
 */
function choicesIn(rows: readonly CsvRow[], key: string): number {
  const choices = new Set<unknown>();
  for (const row of rows) {
    if (row[key]) choices.add(row[key]);
    if (choices.size > MOST_CHOICES) break;
  }
  return choices.size;
}

/** Amounts have cents somewhere; whole numbers can be codes. */
function holdsAmounts(rows: readonly CsvRow[], key: string): boolean {
  // Empty fields are left out, and a column with nothing else holds no amounts. "1 234,56" has
  // cents; "1,234" doesn't, as a third digit follows.
  const fields = rows.flatMap((row) => (row[key] ? [String(row[key])] : []));
  return fields.some((field) => /[.,]\d\d(?!\d)/.test(field)) && fields.every(looksLikeAmount);
}

/**
 * 3 values give a list to choose from, 21 a text search, and an empty column no filter.
 */
function filterFor(choices: number): ColumnFilterConfig | undefined {
  if (choices === 0) return undefined;
  return { type: choices <= MOST_CHOICES ? "select-auto" : "text" };
}

/** Wide enough for the last number: the table measures the first page alone. */
const numberColumn = (last: string): DataTableColumn<CsvRow> => ({
  key: "__row",
  label: "#",
  width: 40 + 8 * Math.max(2, last.length),
  sortable: false,
  render: (row) => <span class="tolvo-table-row-number">{row.__row}</span>,
});

function columnsOf(headers: readonly string[], rows: readonly CsvRow[]): DataTableColumn<CsvRow>[] {
  // Without this, an empty file would still get the column of line numbers.
  if (headers.length === 0) return [];
  const wide = growColumnIndex(headers);
  const named = headers.map((label, index): DataTableColumn<CsvRow> => {
    const key = keyOf(index);
    const choices = choicesIn(rows, key);
    // An empty column isn't widened, even if its name matches.
    const grow = index === wide && choices > 0;
    const width = choices === 0 ? 72 : grow ? 320 : 160;
    return {
      key,
      label,
      width,
      grow,
      align: holdsAmounts(rows, key) ? "right" : undefined,
      sortable: false,
      filter: filterFor(choices),
      // Shorter rows have no value under this key and draw nothing. The title keeps the full text
      // at hand if the cell cuts it.
      render: (row) => row[key] && <span title={String(row[key])}>{row[key]}</span>,
    };
  });
  // Numbers rise through the file, so the last row has the longest one.
  return [numberColumn(String(rows.at(-1)?.__row ?? "")), ...named];
}

export function CsvViewer(props: { source: string; path: string }) {
  const [filters, setFilters] = createSignal<ColumnFilters>({});
  const [chosenPage, setPage] = createSignal(0);
  const csv = createMemo(() => parseCsv(props.source));
  const allRows = createMemo(() => displayRows(csv()));
  // Built from all rows, so widths and choices hold still while the user filters.
  const columns = createMemo(() => columnsOf(csv().headers, allRows()));
  const filtered = createMemo(() => applyColumnFilters(allRows(), filters(), columns()));
  // At least 1 even without rows, which keeps `page()` from falling to -1.
  const totalPages = () => Math.max(1, Math.ceil(filtered().length / PAGE_SIZE));
  // A filter can leave fewer pages than the chosen one before the effect below resets it; the
  // limit avoids an empty page meanwhile.
  const page = () => Math.min(chosenPage(), totalPages() - 1);
  const rows = createMemo(() => filtered().slice(page() * PAGE_SIZE, (page() + 1) * PAGE_SIZE));

  // Filters are keyed by position and would otherwise hit unrelated columns of the next file.
  // Deferred, as there is nothing to reset at first.
  createEffect(on(csv, () => setFilters({}), { defer: true }));
  // Follows both a new filter and a new source, since `filtered` depends on each.
  createEffect(on(filtered, () => setPage(0), { defer: true }));

  function changeFilter(key: string, value: ColumnFilterValue | undefined) {
    // Takes the column's old filter out first, so an undefined value removes it. The copy leaves
    // the current object unchanged.
    const { [key]: _, ...others } = filters();
    setFilters(value ? { ...others, [key]: value } : others);
  }

  return (
    <div class="tolvo-csv-viewer tolvo-table-viewer">
      <Show when={csv().preamble.length > 0}>
        <div class="tolvo-csv-preamble">
          <For each={csv().preamble}>{(line) => <div>{line}</div>}</For>
        </div>
      </Show>
      <Show when={csv().allColumns > csv().columnCount}>
        <div class="tolvo-csv-preamble">
          {csv().columnCount} colonnes affichées sur {csv().allColumns.toLocaleString("fr-FR")}
        </div>
      </Show>
      <TolvoDataTable
        columns={columns()}
        rows={rows()}
        allRows={allRows()}
        emptyMessage="CSV vide"
        columnFilters={filters()}
        onColumnFilter={changeFilter}
        page={page()}
        totalPages={totalPages()}
        onPageChange={setPage}
      />
    </div>
  );
}
