/*
 * Draws a table from rows already in memory and keeps its search, sort, filters and page in
 * signals. The rows pass through a chain of memos: sorted, searched, filtered, cut to one page,
 * then grouped if the caller wants it. The toolbar and the table only report what the user does;
 * the handlers write the signals and the chain recomputes from the first step touched. A new
 * search, sort or filter also goes back to page 0.
 */
import { createEffect, createMemo, createSignal, type JSX, Show } from "solid-js";
import { counted } from "../../foundation/plural";
import type { DataTableColumn } from "../data-table/columns";
import { TolvoDataTable } from "../data-table/data-table";
import {
  type DataTableExpansion,
  type DataTableGroup,
  expansionOf,
  flattenGroupedRowsForExpansion,
} from "../data-table/groups";
import { applyColumnFilters, type ColumnFilters, type ColumnFilterValue } from "../filters/filters";
import type { TableRow } from "../row";
import { createRowSearch } from "../search";
import { type SortOrder, sortRows } from "../sort";
import { TableToolbar } from "./toolbar";
import "./local-table.css";

const DEFAULT_PAGE_SIZE = 20;

export interface TolvoLocalDataTableProps<
  Row extends object = TableRow,
  Child extends object = Row,
> {
  rows: readonly Row[];
  columns: readonly DataTableColumn<Row>[];
  /** Where the filters find their values, when not in the rows alone. */
  allRows?: readonly Row[] | undefined;
  pageSize?: number | undefined;
  /**
   * Read when the table is created and again on reset; a change in between moves nothing.
   */
  defaultSort?: string | undefined;
  defaultOrder?: SortOrder | undefined;
  showSearch?: boolean | undefined;
  searchText?: ((row: Row) => string) | undefined;
  searchPlaceholder?: string | undefined;
  /** "opération", for "12 opérations". */
  countLabel?: string | undefined;
  summary?: JSX.Element;
  toolbarRight?: JSX.Element;
  emptyMessage?: string | undefined;
  onRowClick?: ((row: Row) => void) | undefined;
  rowClass?: ((row: Row, index: number) => string | undefined) | undefined;
  /** Makes groups of the rows of a page. */
  groupedRows?: ((rows: readonly Row[]) => readonly DataTableGroup<Row, Child>[]) | undefined;
  childColumns?: readonly (readonly DataTableColumn<Child>[])[] | undefined;
  /** Both or none: the caller keeps what is open. */
  expandedGroups?: ReadonlySet<string> | undefined;
  onToggleGroup?: ((key: string) => void) | undefined;
}

/** A table whose rows are all there: it searches, sorts, filters and turns pages by itself. */
export function TolvoLocalDataTable<Row extends object = TableRow, Child extends object = Row>(
  props: TolvoLocalDataTableProps<Row, Child>,
) {
  // A function, so that a reset reads the props as they are by then.
  const defaults = () => ({ key: props.defaultSort, order: props.defaultOrder ?? "asc" });
  const [search, setSearch] = createSignal("");
  const [sort, setSort] = createSignal<{ key: string | undefined; order: SortOrder }>(defaults());
  const [filters, setFilters] = createSignal<ColumnFilters>({});
  const [chosenPage, setPage] = createSignal(0);
  const [ownGroups, setOwnGroups] = createSignal<ReadonlySet<string>>(new Set());

  // Sorting comes before searching, so typing only filters rows already in order. Without a key
  // the rows keep the caller's order.
  const sorted = createMemo(() => {
    const { key, order } = sort();
    return key === undefined ? props.rows : sortRows(props.rows, key, order);
  });
  // Made once per table, because it caches each row's text by the row object: a row changed in
  // place is still found by its old text, a new object is read afresh.
  const findRows = createRowSearch<Row>(props.searchText);
  const found = createMemo(() => findRows(sorted(), search()));
  const filtered = createMemo(() => applyColumnFilters(found(), filters(), props.columns));

  const pageSize = () => Math.max(1, props.pageSize ?? DEFAULT_PAGE_SIZE);
  // No rows still make one page, so the last index is never below 0. With pages of 20, 41 rows
  // make 3.
  const totalPages = () => Math.max(1, Math.ceil(filtered().length / pageSize()));
  // Filters can leave fewer pages than the chosen one: page 4 of what are now 2 pages is shown as
  // index 1.
  const page = () => Math.min(chosenPage(), totalPages() - 1);
  // Writes the held-back page into the signal; otherwise the table would jump to the old page once
  // more rows match again.
  createEffect(() => setPage(page()));
  const pageRows = createMemo(() =>
    filtered().slice(page() * pageSize(), (page() + 1) * pageSize()),
  );

  const expandedKeys = () => props.expandedGroups ?? ownGroups();
  // Groups are built from the rows of this page alone, so one whose rows span two pages appears on
  // both. Pages count rows, not groups.
  const grouped = createMemo(() => {
    const groups = props.groupedRows?.(pageRows());
    return groups && flattenGroupedRowsForExpansion(groups, expandedKeys());
  });
  function toggleGroup(key: string) {
    if (props.onToggleGroup) return props.onToggleGroup(key);
    // A new set each time: the signal compares by identity and would not tell of a change inside
    // the old one.
    const next = new Set(ownGroups());
    if (!next.delete(key)) next.add(key);
    setOwnGroups(next);
  }
  const expansion = createMemo((): DataTableExpansion<Row, Child> | undefined => {
    const groups = grouped();
    return (
      groups && {
        ...expansionOf(groups.details),
        expandedKeys: expandedKeys(),
        onToggle: toggleGroup,
        childColumns: props.childColumns,
      }
    );
  });

  function changeSort(key: string) {
    // A second click on an ascending column turns it descending, a third ascending again; another
    // column starts ascending.
    const isAgain = sort().key === key && sort().order === "asc";
    setSort({ key, order: isAgain ? "desc" : "asc" });
    setPage(0);
  }
  function changeFilter(key: string, value: ColumnFilterValue | undefined) {
    // The old entry is taken out first, so a cleared filter leaves no key behind: `isNarrowed`
    // counts keys.
    const { [key]: _, ...others } = filters();
    setFilters(value ? { ...others, [key]: value } : others);
    setPage(0);
  }
  // Open groups stay as they are.
  function reset() {
    setSearch("");
    setFilters({});
    setSort(defaults());
    setPage(0);
  }

  const showsSearch = () => props.showSearch !== false;
  const isNarrowed = () => search().trim() !== "" || Object.keys(filters()).length > 0;

  return (
    <div class="tolvo-local-table">
      <Show when={props.summary}>
        <div class="tolvo-local-table-summary">{props.summary}</div>
      </Show>
      <Show when={showsSearch() || props.toolbarRight}>
        <TableToolbar
          search={showsSearch() ? search() : undefined}
          onSearch={(text) => {
            setSearch(text);
            setPage(0);
          }}
          placeholder={props.searchPlaceholder}
          count={counted(filtered().length, props.countLabel ?? "ligne")}
          isNarrowed={isNarrowed()}
          onReset={reset}
        >
          {props.toolbarRight}
        </TableToolbar>
      </Show>
      <TolvoDataTable
        columns={props.columns}
        rows={grouped()?.rows ?? pageRows()}
        allRows={props.allRows ?? props.rows}
        emptyMessage={props.emptyMessage}
        sort={sort().key}
        order={sort().order}
        onSort={changeSort}
        columnFilters={filters()}
        onColumnFilter={changeFilter}
        page={page()}
        totalPages={totalPages()}
        onPageChange={setPage}
        onRowClick={props.onRowClick}
        rowClass={props.rowClass}
        expansion={expansion()}
      />
    </div>
  );
}
