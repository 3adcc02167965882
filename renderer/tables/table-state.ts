import { batch, onCleanup, untrack } from "solid-js";
import { createStore, produce, reconcile } from "solid-js/store";
import type { ColumnFilters } from "./filters/filters";

/** What a table remembers while its view is open, also when the view is drawn anew. */
interface TableUiState {
  readonly columnFilters: ColumnFilters;
  /** Empty when the rows stand in their own order. */
  readonly sortCol: string;
  readonly sortOrder: "asc" | "desc";
  readonly searchQuery: string;
  readonly expandedGroups: ReadonlySet<string>;
  /** The filters that the view was opened with are applied once only. */
  readonly initialFiltersApplied: boolean;
}

/** The store's own setter takes no read-only fields. */
type Stored = { -readonly [Field in keyof TableUiState]: TableUiState[Field] };

const [tableStore, setTableStore] = createStore<Record<string, Stored>>({});

const tableKey = (viewKey: string, tableIndex: number) => `${viewKey}#${tableIndex}`;

/** The state of the view's table at this position; `init` counts for a table not seen before. */
export function useTableState(
  viewKey: string,
  tableIndex: number,
  init?: Partial<TableUiState>,
): TableUiState {
  const key = tableKey(viewKey, tableIndex);
  if (!untrack(() => tableStore[key])) {
    setTableStore(key, {
      columnFilters: {},
      sortCol: "",
      sortOrder: "asc",
      searchQuery: "",
      expandedGroups: new Set(),
      initialFiltersApplied: false,
      ...init,
    });
  }
  return tableStore[key] as TableUiState;
}

export function patchTableState(
  viewKey: string,
  tableIndex: number,
  patch: Partial<TableUiState>,
): void {
  useTableState(viewKey, tableIndex);
  const key = tableKey(viewKey, tableIndex);
  const { columnFilters, ...values } = patch;
  batch(() => {
    setTableStore(key, values);
    // Compared with the ones before, so that only what changed is told.
    if (columnFilters) setTableStore(key, "columnFilters", reconcile(columnFilters));
  });
}

/** A tab that goes along into another conversation is drawn there by then. */
const MOVE_MS = 1000;
/** How many screens show a view. */
const shown = new Map<string, number>();

/** Keeps the tables of a view as they were left, until the screen around the caller is gone for good. */
export function keepTableStates(viewKey: string): void {
  const count = (more: number) => {
    const now = (shown.get(viewKey) ?? 0) + more;
    shown.set(viewKey, now);
    return now;
  };
  count(1);
  onCleanup(() => {
    count(-1);
    setTimeout(() => {
      if (shown.get(viewKey)) return;
      shown.delete(viewKey);
      forgetTableStates(viewKey);
    }, MOVE_MS);
  });
}

/** Forgets the tables of a view that was closed. */
export function forgetTableStates(viewKey: string): void {
  setTableStore(
    produce((states) => {
      for (const key of Object.keys(states)) {
        if (key.slice(0, key.lastIndexOf("#")) === viewKey) delete states[key];
      }
    }),
  );
}
