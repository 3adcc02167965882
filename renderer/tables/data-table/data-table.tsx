/*
 * Draws rows that their owner has already sorted, filtered and cut into pages, and hands every
 * wish of the user back through callbacks. Two hooks do the measuring: one finds the widths of the
 * columns, the other the stretch of rows in view, and both read the scrolling element from a
 * signal. Only that stretch is drawn, with spacers above and below for the rest. A row is known
 * throughout by its index in the whole list of rows, not by its place among those drawn; focus,
 * numbering and opened rows all rely on this.
 */
import {
  createEffect,
  createMemo,
  createSelector,
  createSignal,
  For,
  Index,
  type JSX,
  on,
  Show,
} from "solid-js";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { classNames } from "../../kit/classes";
import type { ColumnFilters, ColumnFilterValue } from "../filters/filters";
import { cellOf, type TableRow } from "../row";
import { goToNextRow } from "../search-and-rows";
import { SidewaysEdges } from "../sideways-edges";
import { tellWhole } from "../whole-text";
import { BodyRow, Rest } from "./body-row";
import { ColumnHead } from "./column-head";
import { isDateColumn } from "./column-widths";
import type { DataTableColumn } from "./columns";
import type { DataTableExpansion } from "./groups";
import { useColumnWidths } from "./use-column-widths";
import { useRowWindow } from "./use-row-window";
import "./data-table.css";

/**
 * Sort, page, filters and open keys belong to the owner. A callback alone changes nothing on the
 * screen until the matching prop comes back changed.
 */
interface TolvoDataTableProps<Row extends object = TableRow, Child extends object = Row> {
  columns: readonly DataTableColumn<Row>[];
  /** As they are to be shown: sorted, filtered, grouped and cut into pages by the owner. */
  rows: readonly Row[];
  /** Those of all pages, for what the filters offer. */
  allRows?: readonly Row[] | undefined;
  /** The line that a row is drawn in, where several share one: a movement that paid two pieces. */
  lineOf?: ((row: Row) => string) | undefined;
  /**
   * Its text is seen only while there are no rows or columns; with rows on the screen, just
   * aria-busy tells of it.
   */
  loading?: boolean | undefined;
  emptyMessage?: string | undefined;
  sort?: string | undefined;
  /**
   * Without it the column named by sort counts as descending.
   */
  order?: "asc" | "desc" | undefined;
  onSort?: ((key: string) => void) | undefined;
  columnFilters?: ColumnFilters | undefined;
  onColumnFilter?: ((key: string, value: ColumnFilterValue | undefined) => void) | undefined;
  /** From 0. */
  page?: number | undefined;
  /**
   * Counts as 1 when left out, and then no page bar is drawn.
   */
  totalPages?: number | undefined;
  onPageChange?: ((page: number) => void) | undefined;
  /** For rows that don't open. */
  onRowClick?: ((row: Row) => void) | undefined;
  rowClass?: ((row: Row, index: number) => string | undefined) | undefined;
  expansion?: DataTableExpansion<Row, Child> | undefined;
  /** What stands below a column; the row of totals stays in sight. */
  totalOf?: ((column: DataTableColumn<Row>, index: number) => JSX.Element) | undefined;
  /** Below the pages. */
  footer?: JSX.Element;
}

/**
 * Other keys find no step here, which is how the key handler lets them pass.
 */
const rowSteps: Readonly<Record<string, 1 | -1>> = { ArrowUp: -1, ArrowDown: 1 };

/** The table of the bookkeeping screens. It shows rows and tells what the user asks of them. */
export function TolvoDataTable<Row extends object = TableRow, Child extends object = Row>(
  props: TolvoDataTableProps<Row, Child>,
) {
  // A signal, because the hooks below are called before the element exists and have to learn of it
  // later.
  const [scroller, setScroller] = createSignal<HTMLElement>();
  // The index of the row that last held the focus, itself or through something inside it.
  const [active, setActive] = createSignal(0);
  const hasExpansion = () => props.expansion !== undefined;
  const widths = useColumnWidths({
    scroller,
    columns: () => props.columns,
    hasExpansion,
    rows: () => props.rows,
    // Without allRows, a single page is everything there is, so its rows serve. With 7 pages and
    // no allRows the answer is undefined: one page can't speak for the others.
    allRows: () => props.allRows ?? ((props.totalPages ?? 1) > 1 ? undefined : props.rows),
  });

  /** What the filter of a column counts: each line once for each of its values. */
  function countedRows(key: string): readonly Row[] {
    const rows = props.allRows ?? props.rows;
    const { lineOf } = props;
    // Where rows don't share lines, each row counts.
    if (!lineOf) return rows;
    const known = new Set<string>();
    return rows.filter((row) => {
      // Two rows of line "m1" that both hold "A" give the same name and count once; with "A" and
      // "B" both count. JSON keeps the two parts distinct, whatever characters they contain.
      const name = JSON.stringify([lineOf(row), cellOf(row, key)]);
      return !known.has(name) && known.add(name);
    });
  }

  const openRows = createMemo((): ReadonlyMap<number, string> => {
    const { expansion } = props;
    // With nothing open, no row is asked for its key, which spares a pass over long lists.
    if (!expansion || expansion.expandedKeys.size === 0) return new Map();
    // The index is kept next to the key, since the window of rows reckons in places. Open keys
    // without a row in the present list drop out.
    const keys = props.rows.map((row, index) => [index, expansion.getKey(row, index)] as const);
    return new Map(keys.filter(([, key]) => expansion.expandedKeys.has(key)));
  });
  const { window, isLong, watchDetail } = useRowWindow({
    scroller,
    count: () => props.rows.length,
    openRows,
  });
  /** Dates stand under each other digit by digit, as amounts do. */
  const cellColumns = createMemo(() =>
    props.columns.map((column) =>
      isDateColumn(column)
        ? { ...column, class: classNames(column.class, "tabular-nums") }
        : column,
    ),
  );
  // With a window from 100 to 140 these are rows 100 to 139. The slice keeps the row objects
  // themselves, so For reuses the elements of rows that stay in view while scrolling.
  const drawn = createMemo(() => props.rows.slice(window().first, window().end));
  // Keeps a row within reach of Tab when the focused one has scrolled out of the window: with rows
  // 100 to 139 drawn, an active 5 becomes 100 and an active 500 becomes 139. The selector updates
  // only the rows whose answer changes.
  const isReachable = createSelector(() =>
    Math.min(Math.max(active(), window().first), window().end - 1),
  );

  // Another order or page is read from its beginning; the same one, read again, stays where it is.
  const place = createMemo(() => JSON.stringify([props.sort, props.order, props.page]));
  // Equal strings don't wake the effect, so new rows under the same sort, order and page leave the
  // scroll position alone. Deferred, it also stays quiet when the table first appears.
  createEffect(on(place, () => scroller()?.scrollTo({ top: 0 }), { defer: true }));

  // Listens on the tbody itself through on:keydown, not through Solid's delegation at the
  // document, so stopping the event here comes before delegated handlers see it.
  function onRowKey(event: KeyboardEvent) {
    const { target, key } = event;
    if (!(target instanceof HTMLElement)) return;
    const step = rowSteps[key];
    const isPressed = target.matches("tr[data-index]") && (key === "Enter" || key === " ");
    // A click stands for the key, so opening a row or calling onRowClick takes the same way as
    // with the pointer. A button inside a row is its own target and keeps its Enter and space.
    if (isPressed) target.click();
    else if (!step || !goToNextRow(target, step)) return;
    // Reached only when the key did something here. Space and arrows would otherwise scroll the
    // table as well.
    event.preventDefault();
    // The same arrow would open the menu of a row.
    event.stopPropagation();
  }

  // An empty message falls back to the general one too, not just a missing one.
  const message = () => (props.loading ? "Chargement..." : props.emptyMessage || "Aucune donnée");
  // Holds the height of rows that aren't drawn, so the scrollbar and the place of each drawn row
  // stay as if all were there. At height 0 it leaves no element behind.
  const Spacer = (spacer: { height: number }) => (
    <Show when={spacer.height > 0}>
      <tbody aria-hidden="true" class="tolvo-table-spacer">
        <tr>
          <td style={{ height: `${spacer.height}px` }} />
        </tr>
      </tbody>
    </Show>
  );

  // Head, body and foot must have the same cells in the same order: the one for expansion, the
  // columns, then the rest. A long table announces one row more than it has, for the head: 5000
  // rows give 5001.
  return (
    <div class="tolvo-table-container tolvo-data-table">
      <div class="tolvo-table-scroll" ref={setScroller}>
        <Show when={props.columns.length > 0}>
          <table
            class="tolvo-table"
            data-layout={widths.isMeasured() ? "fixed" : undefined}
            data-tight={widths.isTight() ? "true" : undefined}
            style={{ "min-width": widths.minWidth() && `${widths.minWidth()}px` }}
            aria-rowcount={isLong() ? props.rows.length + 1 : undefined}
            aria-busy={props.loading || undefined}
            onPointerOver={tellWhole}
          >
            <thead>
              <tr>
                <Show when={hasExpansion()}>
                  <td class="tolvo-table-expand" />
                </Show>
                {/* By place: an open filter outlives columns that their owner describes anew. */}
                <Index each={props.columns}>
                  {(column, index) => (
                    <ColumnHead
                      column={column()}
                      index={index}
                      widths={widths}
                      order={column().key === props.sort ? (props.order ?? "desc") : undefined}
                      onSort={props.onSort}
                      filter={props.columnFilters?.[column().key]}
                      onFilter={props.onColumnFilter}
                      rows={countedRows(column().key)}
                    />
                  )}
                </Index>
                <Rest when={widths.hasRest} />
              </tr>
            </thead>
            <Spacer height={window().before} />
            <tbody
              on:keydown={onRowKey}
              onFocusIn={(event) => {
                // The focus may be on a button deep in a row, so the row is looked for upwards.
                // Outside of any, the active row stays what it was.
                const row = event.target.closest<HTMLElement>("[data-index]");
                if (row) setActive(Number(row.dataset.index));
                // The way by Tab leads past the last head: a row is read from its beginning again.
                const isReached = !event.currentTarget.contains(event.relatedTarget as Node | null);
                // Only when the row itself takes the focus by keys from outside the body. Moving
                // between rows, or to a button in one, leaves the sideways position alone.
                if (isReached && row?.matches(":focus-visible")) scroller()?.scrollTo({ left: 0 });
              }}
            >
              <For each={drawn()}>
                {(row, index) => (
                  <BodyRow
                    row={row}
                    index={window().first + index()}
                    columns={cellColumns()}
                    expansion={props.expansion}
                    onRowClick={props.onRowClick}
                    rowClass={props.rowClass}
                    isReachable={isReachable(window().first + index())}
                    isNumbered={isLong()}
                    hasRest={widths.hasRest()}
                    watchDetail={watchDetail}
                  />
                )}
              </For>
            </tbody>
            <Spacer height={window().after} />
            <Show when={props.totalOf}>
              {(totalOf) => (
                <tfoot>
                  <tr>
                    <Show when={hasExpansion()}>
                      <td class="tolvo-table-expand" />
                    </Show>
                    <For each={cellColumns()}>
                      {(column, index) => (
                        <td class={column.class} data-align={column.align} data-kept={column.kept}>
                          {totalOf()(column, index())}
                        </td>
                      )}
                    </For>
                    <Rest when={widths.hasRest} />
                  </tr>
                </tfoot>
              )}
            </Show>
          </table>
        </Show>
        <Show when={props.columns.length === 0 || props.rows.length === 0}>
          <div class="tolvo-table-message" role="status">
            {message()}
          </div>
        </Show>
      </div>
      <SidewaysEdges scroller={scroller()} />
      <PageBar
        page={props.page ?? 0}
        totalPages={props.totalPages ?? 1}
        onPageChange={props.onPageChange}
      />
      {props.footer}
    </div>
  );
}

interface PageBarProps {
  /**
   * From 0, although the bar shows it from 1.
   */
  page: number;
  totalPages: number;
  onPageChange: ((page: number) => void) | undefined;
}

/**
 * Page 5 of 7 reads 6/7; the next button then asks for 6, where 6 >= 7 - 1 disables it. The number
 * changes only once the owner passes the new page.
 */
const PageBar = (props: PageBarProps) => (
  <Show when={props.totalPages > 1}>
    <nav class="tolvo-table-pages" aria-label="Pages">
      <TolvoIconButton
        icon="arrow-left"
        aria-label="Page précédente"
        disabled={props.page <= 0}
        onClick={() => props.onPageChange?.(props.page - 1)}
      />
      {props.page + 1}/{props.totalPages}
      <TolvoIconButton
        icon="arrow-right"
        aria-label="Page suivante"
        disabled={props.page >= props.totalPages - 1}
        onClick={() => props.onPageChange?.(props.page + 1)}
      />
    </nav>
  </Show>
);
