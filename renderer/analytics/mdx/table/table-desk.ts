/*
 * Takes a source's columns and cells to the rows of one page: they are sorted, searched, filtered,
 * perhaps grouped, and cut, and each step is computed from the one before. What the user chose is
 * kept in the table state under a view key and a table index and is changed through patch, while
 * the chosen page is a signal of the desk itself. Columns are described from the cells, and
 * search, filters, totals and groups lean on these descriptions. Filters that the source brings
 * along wait until rows and columns are there.
 */
import {
  createComputed,
  createMemo,
  createSignal,
  createUniqueId,
  onCleanup,
  untrack,
} from "solid-js";
import { groupBy, isSame, sameList } from "../../../foundation/values";
import {
  type DataTableExpansion,
  expansionOf,
  flattenGroupedRowsForExpansion,
} from "../../../tables/data-table/groups";
import { applyColumnFilters, type ColumnFilterValue } from "../../../tables/filters/filters";
import { cellOf, hasCellValue, type TableRow } from "../../../tables/row";
import { createRowSearch } from "../../../tables/search";
import { sortRows } from "../../../tables/sort";
import { forgetTableStates, patchTableState, useTableState } from "../../../tables/table-state";
import { parseMdxBadgeSpec } from "../../sources/badges";
import {
  type ColumnSpec,
  countedOnce,
  parseColumnSpec,
  parseFooterSpec,
  parseTotals,
  shownColumns,
} from "../../sources/column-spec";
import type { MdxSourceData } from "../../sources/contexts";
import { buildColumn, type ColumnShape, columnShape, searchTextOfCell } from "./columns";
import {
  codeOf,
  createPrefixGroups,
  createValueGroups,
  keysOf,
  parseGroupBy,
  sortGroups,
} from "./groups";
import { buildInitialColumnFilters } from "./initial-filters";
import { createTableRows } from "./rows";
import { sumOf } from "./values";

/** What a view says of its table. */
export interface TableAttributes {
  /**
   * Key, label and perhaps a type for each column, as in "compte:Compte, montant:Montant:euro".
   */
  readonly columns?: string | undefined;
  /** The column that tells whose a row is: a narrow table says so below its first column instead. */
  readonly about?: string | undefined;
  /**
   * The key of the column that sorts the table at first, and again after a reset.
   */
  readonly sort?: string | undefined;
  /**
   * Such as "sum:montant". A third part, as in "sum:montant:fichier", names the column that tells
   * which other row already holds this one.
   */
  readonly footer?: string | undefined;
  readonly pageSize?: string | undefined;
  readonly search?: string | undefined;
  readonly link?: string | undefined;
  /**
   * Column, value, words to show and colour: "tiers:Alma=Cliente fidèle:green".
   */
  readonly badges?: string | undefined;
  readonly rules?: string | undefined;
  readonly groupBy?: string | undefined;
  /**
   * Read only where rows are grouped by value; groups by prefix sum nothing here.
   */
  readonly groupAgg?: string | undefined;
  readonly childColumns?: string | undefined;
  /**
   * "inline", or else the rows below a group stand in a grid.
   */
  readonly childLayout?: string | undefined;
}

/**
 * Both together name the table's state, so two tables of one view need different indexes.
 */
export interface TablePlace {
  /** The view around the table: there it remembers how it was left. */
  readonly viewKey?: string | undefined;
  /** Which of the view's tables it is, from 0. */
  readonly tableIndex: number;
}

const DEFAULT_PAGE_SIZE = 50;
/** Nobody reads more lines than this from top to bottom. */
const MOST_OPENED = 500;

/** 0 or less: all rows. */
function readPageSize(text = ""): number {
  // A missing text or "abc" gives NaN and so 50 rows, "25" gives 25, and "0" or "-1" gives
  // infinity. With infinity cut hands back the whole list and totalPages comes to 1.
  const size = Number.parseInt(text, 10);
  if (Number.isNaN(size)) return DEFAULT_PAGE_SIZE;
  return size > 0 ? size : Number.POSITIVE_INFINITY;
}

/** What a table shows of its source, and how its user left it. */
export function createTableDesk(
  attributes: TableAttributes,
  source: MdxSourceData,
  place: TablePlace,
) {
  // Without a view key the table gets a key of its own, so that it shares no state with another
  // one. Its state is dropped with the table, since the next one gets another key; under a given
  // key it is left in place.
  const viewKey = place.viewKey ?? `__local__${createUniqueId()}`;
  if (!place.viewKey) onCleanup(() => forgetTableStates(viewKey));
  const { tableIndex } = place;
  const firstSort = attributes.sort ?? "";
  const state = useTableState(viewKey, tableIndex, { sortCol: firstSort });
  const patch = (change: Parameters<typeof patchTableState>[2]) =>
    patchTableState(viewKey, tableIndex, change);

  // Made once, outside the memo, because it remembers the rows it gave last and hands the
  // unchanged ones out again as the same objects.
  const toRows = createTableRows();
  const rows = createMemo(() => toRows(source.columns(), source.cells()));
  const badges = parseMdxBadgeSpec(attributes.badges ?? "");
  // A key that the source lacks has index -1, which finds no cell and ends as an empty list.
  const valuesOf = (key: string) => source.cells()[source.columns().indexOf(key)]?.values ?? [];

  /** Described anew only when they are others: each description draws all cells again. */
  function createColumns(specs: () => readonly ColumnSpec[]) {
    // Shapes are worked out again whenever cells change, but isSame holds back a result equal to
    // the last one. The columns follow the shapes alone, so a new amount in a column of amounts
    // doesn't rebuild them.
    const shapes = createMemo(
      (): readonly ColumnShape[] =>
        specs().map((spec) => {
          const known = { hasBadges: badges.has(spec.key), kind: source.kinds()[spec.key] };
          return columnShape(spec, () => valuesOf(spec.key), known);
        }),
      undefined,
      { equals: isSame },
    );
    const columns = createMemo(() =>
      shapes().map((shape) => buildColumn(shape, badges.get(shape.key))),
    );
    return { shapes, columns };
  }
  const { shapes, columns } = createColumns(() =>
    shownColumns(attributes.columns, source.columns()),
  );

  // Commas part the slots, so a plus sign stands for the comma inside one: "a:A+b:B,c:C" makes two
  // slots, the first read as "a:A,b:B". Slots without a column are dropped, so that an empty list
  // means there are no child columns.
  const childSlots = (attributes.childColumns ?? "")
    .split(",")
    .map((slot) => parseColumnSpec(slot.replaceAll("+", ",")))
    .filter(({ length }) => length > 0);
  const { shapes: childShapes, columns: childColumns } = createColumns(() => childSlots.flat());

  // Looks at all cells of the source, not at the rows found, so a search doesn't make columns come
  // and go.
  const filledKeys = createMemo(
    () =>
      columns()
        .map(({ key }) => key)
        .filter((key) => valuesOf(key).some(hasCellValue)),
    undefined,
    { equals: sameList },
  );
  /** A column that says nothing of any row only takes room, unless it hides them all. */
  const filledColumns = createMemo(
    () =>
      rows().length === 0
        ? columns()
        : columns().filter(({ key }) => filledKeys().includes(key) || state.columnFilters[key]),
    undefined,
    { equals: sameList },
  );

  // The page as it was asked for; it may lie past the end once rows go away, so read page()
  // instead.
  const [chosenPage, setPage] = createSignal(0);
  const shapeOf = (key: string) => shapes().find((shape) => shape.key === key);
  // Without a sort column the rows keep the order of the source. Whether the column holds codes is
  // handed on, since codes made of digits are not amounts.
  const sorted = createMemo(() => {
    const { sortCol, sortOrder } = state;
    if (!sortCol) return rows();
    return sortRows(rows(), sortCol, sortOrder, shapeOf(sortCol)?.holdsCodes);
  });
  // Child columns are searched too: a row is found by words that stand only below its group. The
  // text is the one that the cell shows, so a badge is found by its label.
  const findRows = createRowSearch<TableRow>((row) =>
    [...shapes(), ...childShapes()]
      .map((shape) => searchTextOfCell(shape, badges.get(shape.key), row))
      .join(" "),
  );
  const found = createMemo(() => findRows(sorted(), state.searchQuery));
  const filtered = createMemo(() => applyColumnFilters(found(), state.columnFilters, columns()));

  // Grouping, sums, totals and page size are read once, when the desk is made.
  const grouping = parseGroupBy(attributes.groupBy);
  // Tells whether a row is worth a line below its group: one of the child columns must hold a
  // value, or one of the table's own where there are no child columns.
  const saysSomething = (row: TableRow) =>
    (childSlots.length > 0 ? childColumns() : columns()).some(({ key }) =>
      hasCellValue(cellOf(row, key)),
    );
  const groupSums = grouping?.mode === "value" ? parseFooterSpec(attributes.groupAgg) : [];
  const toGroups =
    grouping?.mode === "prefix"
      ? createPrefixGroups(grouping.column)
      : grouping &&
        createValueGroups({
          column: grouping.column,
          summed: groupSums,
          isChild: saysSomething,
        });
  // Rows come here sorted already, but a group's sum may order it differently from its rows. So
  // groups are sorted once more when the sort column is one they sum. Without grouping this is
  // undefined.
  const groups = createMemo(() => {
    const made = toGroups?.(filtered());
    const { sortCol, sortOrder } = state;
    return made && groupSums.includes(sortCol) ? sortGroups(made, sortCol, sortOrder) : made;
  });

  const totals = parseTotals(attributes.footer);
  /** What a total adds up. One movement that paid two invoices is one line, whose amount counts once. */
  function countedRows(key: string): readonly TableRow[] {
    // A column that the groups sum needs all their rows. For another one the first row of each
    // group speaks for it: amounts 10, 2.5 and 10 under one code count as 10.
    if (grouping?.mode !== "value" || groupSums.includes(key)) return filtered();
    const lines = groupBy(filtered(), (row) => codeOf(row, grouping.column));
    return Array.from(lines.values(), ([first = {}]) => first);
  }

  const pageSize = readPageSize(attributes.pageSize);
  // Pages are counted in groups where there are any: 60 groups of three rows fill two pages of 50,
  // not four.
  const count = () => groups()?.length ?? filtered().length;
  const totalPages = () => Math.max(1, Math.ceil(count() / pageSize));
  // Holds the page within range without changing the chosen one: page 3 of a list that shrank to
  // one page shows as page 0.
  const page = () => Math.min(chosenPage(), totalPages() - 1);
  const cut = <Item>(items: readonly Item[]) =>
    pageSize < items.length ? items.slice(page() * pageSize, (page() + 1) * pageSize) : items;
  // Groups are cut before they are opened, so a group and its rows stay on one page, which then
  // holds more lines than the page size.
  const shownGroups = createMemo(() => {
    const all = groups();
    return all && flattenGroupedRowsForExpansion(cut(all), state.expandedGroups);
  });
  const shownRows = createMemo(() => shownGroups()?.rows ?? cut(filtered()));

  // Replaces the whole set of open groups; to open one more, pass the others along.
  const open = (keys: Iterable<string>) => patch({ expandedGroups: new Set(keys) });
  const allKeys = () => keysOf(groups() ?? []);

  // Whoever opened the view may have asked for some of its rows: once, then the user decides.
  createComputed(() => {
    // These reads are tracked, so this runs again until rows and columns have come. What stands
    // inside untrack is not, so a user who clears a filter doesn't set it off.
    const { initialFilters } = source;
    if (!initialFilters || rows().length === 0 || columns().length === 0) return;
    untrack(() => {
      if (state.initialFiltersApplied) return;
      const columnFilters = buildInitialColumnFilters(initialFilters, columns(), rows());
      // What stands below the groups has no filter: it is searched for.
      const isFiltered = (key: string) => columns().some((column) => column.key === key);
      // There is one search text, so the first child column with a wanted value gives it. A child
      // column that is also one of the table's own is left to its filter.
      const searchQuery = childColumns()
        .map(({ key }) => !isFiltered(key) && initialFilters[key])
        .find(Boolean);
      // Marked as applied even if nothing came of it, so later rows don't bring the filters back.
      patch({
        initialFiltersApplied: true,
        ...(searchQuery && { searchQuery }),
        ...(Object.keys(columnFilters).length > 0 && { columnFilters }),
      });
    });
  });

  return {
    state,
    columns: filledColumns,
    /** With what is told of each row below its group: other programs get the rows alone. */
    allColumns() {
      // A key in both lists is taken once, from the table's own columns: compte, montant with
      // tiers, montant below gives compte, montant, tiers.
      const keys = new Set(columns().map(({ key }) => key));
      return [...columns(), ...childColumns().filter(({ key }) => !keys.has(key))];
    },
    typeOf: (key: string) => shapeOf(key)?.type,
    rows,
    /** What search and filters leave of them, on all pages. */
    filtered,
    shownRows,
    count,
    page,
    totalPages,
    setPage,
    isGrouped: grouping !== undefined,
    lineOf:
      grouping?.mode === "value" ? (row: TableRow) => codeOf(row, grouping.column) : undefined,
    /** How far a row of a tree of codes stands in. */
    levelOf: (row: TableRow) => shownGroups()?.details.get(row)?.level ?? 0,
    treeColumn: grouping?.mode === "prefix" ? grouping.column : undefined,
    summed: totals,
    // Adds up what search and filters leave on all pages, after countedOnce has taken out rows
    // that another one holds.
    sumOf: (key: string) =>
      sumOf(countedOnce(countedRows(key), totals.get(key), cellOf).map((row) => cellOf(row, key))),
    // Sorting doesn't count as narrowing, nor does a search for blanks.
    isNarrowed: () =>
      state.searchQuery.trim() !== "" || Object.keys(state.columnFilters).length > 0,
    expansion: createMemo((): DataTableExpansion | undefined => {
      const shown = shownGroups();
      return (
        shown && {
          ...expansionOf(shown.details),
          expandedKeys: state.expandedGroups,
          onToggle(key) {
            const next = new Set(state.expandedGroups);
            // delete returns false for a key that wasn't there, which is then added. The set is a
            // copy, so the state changes only through open.
            if (!next.delete(key)) next.add(key);
            open(next);
          },
          childColumns: childColumns().length > 0 ? [childColumns()] : undefined,
          childLayout: attributes.childLayout === "inline" ? "inline" : "grid",
        }
      );
    }),
    openAll: () => open(allKeys()),
    closeAll: () => open([]),
    // The patch has to come first: filtered() and allKeys() then already read what the new text
    // leaves. An empty text closes the groups again.
    search(text: string) {
      patch({ searchQuery: text });
      setPage(0);
      // What was found is seen without opening its group, unless it is half of the books.
      open(text.trim() && filtered().length <= MOST_OPENED ? allKeys() : []);
    },
    sort(key: string) {
      // A second click on a column sorted upwards turns it round, a third turns it back; another
      // column starts upwards.
      const isAgain = state.sortCol === key && state.sortOrder === "asc";
      patch({ sortCol: key, sortOrder: isAgain ? "desc" : "asc" });
      setPage(0);
    },
    filter(key: string, value: ColumnFilterValue | undefined) {
      // The old filter is taken out by its key, not set to undefined, since isNarrowed counts the
      // keys.
      const { [key]: _, ...others } = state.columnFilters;
      patch({ columnFilters: value ? { ...others, [key]: value } : others });
      setPage(0);
    },
    reset() {
      // initialFiltersApplied stays as it is, so what the view was opened for doesn't come back.
      patch({ columnFilters: {}, searchQuery: "", sortCol: firstSort, sortOrder: "asc" });
      setPage(0);
      open([]);
    },
  };
}

export type TableDesk = ReturnType<typeof createTableDesk>;
