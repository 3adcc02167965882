/*
 * Gathers loaders and setters over the shared books: reference lists, parametrised views, the
 * table list, and a few ways into documents, workflow and mutations. The lists and tables keep
 * their own signals here and turn a failed read into an empty list. Views go through the query
 * store instead, which keeps each answer and its failure under a key; `loadView` must note the
 * parameters under that key before the read looks them up. The setters of documents and workflow
 * put values into stores that the caller owns and passes in as rooms.
 */
import { createSignal, untrack } from "solid-js";
import type { ColumnKinds } from "../../platform/accounting/records/table-page";
import { createAudience } from "../foundation/audience";
import { errorText, type Fields, isRecord, listOf, textOf } from "../foundation/values";
import type { Books } from "./books";
import type { createDocuments } from "./documents/documents";
import { normalizeDocumentDetailPayload } from "./documents/payload";
import type { createMutationRunner } from "./mutations/runner";
import type { QueryKey } from "./queries/queries";
import { readTableRows, readTables, type TableRows } from "./queries/tables";
import { readView } from "./queries/views";
import {
  emptyWorkflowSnapshot,
  GLOBAL_WORKFLOW_ID,
  type WorkflowSnapshot,
} from "./workflow/snapshot";
import type { createWorkflowSnapshots } from "./workflow/snapshots";

// The data layer offers all of this, and no screen uses it: they read by `rows()` and `reading()`.

interface AccountRow {
  readonly code: string;
  readonly label: string;
  readonly sens_calc: string;
}

interface JournalRow {
  readonly code: string;
  readonly label: string;
}

interface BankAccountRow {
  readonly id: string;
  readonly label: string;
  readonly account_code: string;
}

interface FiscalFormRow {
  readonly code: string;
  readonly label: string;
  readonly form_type: string;
  readonly frequency: string;
  readonly cerfa: string;
  /**
   * Becomes 0 when the view gives nothing that reads as a number.
   */
  readonly display_order: number;
  readonly regime: string;
}

/** The rows as records; a table that lacks one of the columns is not the one that was meant. */
function recordsOf({ columns, rows }: TableRows, ...required: string[]): Fields[] {
  // Only the columns named by the caller are demanded. With columns `["code", "label"]`, the row
  // `["512", "Banque"]` becomes `{ code: "512", label: "Banque" }`.
  const missing = required.find((column) => !columns.includes(column));
  if (missing !== undefined) throw new Error(`Column ${missing} is missing.`);
  return rows.map((row) =>
    Object.fromEntries(columns.map((column, index) => [column, row[index]])),
  );
}

/** A short list; unless it may change, it is read until it has rows and then no more. */
function createList<Row>(read: () => Promise<Row[]>, { changes = false } = {}) {
  const [rows, setRows] = createSignal<readonly Row[]>([]);
  const [loading, setLoading] = createSignal(false);

  async function load(): Promise<void> {
    // Untracked, so that an effect which calls this doesn't run again when the rows or the flag
    // change. A call during a read returns at once: its promise doesn't wait for the rows.
    if (untrack(() => loading() || (!changes && rows().length > 0))) return;
    setLoading(true);
    // A failure, also a missing column, counts as no rows. The flag is thus cleared in either
    // case, and a list that doesn't change is still empty and gets read again by the next load.
    const list = await read().catch(() => []);
    setRows(() => list);
    setLoading(false);
  }
  return [rows, loading, load] as const;
}

/** Lists to choose from. */
function createReferenceLists(books: Books) {
  // Asks for a single page of at most 1000 rows; no further page is fetched.
  const byCode = { offset: "0", limit: "1000", sort: "code", order: "asc" };

  const [accounts, accountsLoading, loadAccounts] = createList(async () => {
    const read = await readTableRows(books.road, "ref_account", byCode);
    // `sens_calc` isn't among the demanded columns, so a table without it still gives its
    // accounts.
    return recordsOf(read, "code", "label").map(
      ({ code, label, sens_calc }): AccountRow => ({
        code: textOf(code),
        label: textOf(label),
        sens_calc: textOf(sens_calc),
      }),
    );
  });

  const [journals, journalsLoading, loadJournals] = createList(async () => {
    const read = await readTableRows(books.road, "ref_journal", byCode);
    return recordsOf(read, "code", "label").map(
      ({ code, label }): JournalRow => ({ code: textOf(code), label: textOf(label) }),
    );
  });

  const [bankAccounts, bankAccountsLoading, loadBankAccounts] = createList(
    async () => {
      const all = { offset: "0", limit: "1000" };
      const read = await readTableRows(books.road, "bank_account", all);
      // The account comes from the column `fec_account`, which may be missing without failing the
      // list.
      return recordsOf(read, "id", "label").map(
        ({ id, label, fec_account }): BankAccountRow => ({
          id: textOf(id),
          label: textOf(label),
          account_code: textOf(fec_account),
        }),
      );
    },
    { changes: true },
  );

  // Read from a saved view, whose rows are records already; `recordsOf` and its check of the
  // columns aren't needed.
  const [fiscalForms, fiscalFormsLoading, loadFiscalForms] = createList(async () => {
    const { rows } = await readView(books, "formulaires");
    return rows.map(
      (row): FiscalFormRow => ({
        code: textOf(row.code),
        label: textOf(row.label),
        form_type: textOf(row.form_type),
        frequency: textOf(row.frequency),
        cerfa: textOf(row.cerfa),
        display_order: Number(row.display_order) || 0,
        regime: textOf(row.regime),
      }),
    );
  });

  return {
    accounts,
    accountsLoading,
    loadAccounts,
    journals,
    journalsLoading,
    loadJournals,
    bankAccounts,
    bankAccountsLoading,
    loadBankAccounts,
    fiscalForms,
    fiscalFormsLoading,
    loadFiscalForms,
  };
}

interface ViewRows {
  readonly columns: readonly string[];
  /** How each column is written. */
  readonly kinds: ColumnKinds;
  /** Values in the order of the columns. */
  readonly rows: readonly (readonly unknown[])[];
  readonly total: number;
}

interface ViewResult extends ViewRows {
  readonly loading: boolean;
  readonly error?: string;
}

/**
 * Fills the fields of a result that has no rows yet, so that a screen can read them while loading
 * or after a failure.
 */
const nothing: ViewRows = { columns: [], kinds: {}, rows: [], total: 0 };

/** The same text for records with the same fields, in whatever order. */
function stableText(value: unknown): string {
  // `JSON.stringify` gives no text for undefined. Written out, it also keeps `{ a: undefined }`
  // apart from `{}`.
  if (value === undefined) return "undefined";
  if (Array.isArray(value)) return `[${value.map(stableText).join(",")}]`;
  if (!isRecord(value)) return JSON.stringify(value);
  // Sorting by name makes `{ b: 1, a: [2] }` and `{ a: [2], b: 1 }` both `{"a":[2],"b":1}`. Arrays
  // keep their order, since there it carries meaning.
  const fields = Object.entries(value)
    .sort(([left], [right]) => left.localeCompare(right))
    .map(([name, field]) => `${JSON.stringify(name)}:${stableText(field)}`);
  return `{${fields.join(",")}}`;
}

/**
 * A key given by the caller wins over the parameters. Otherwise "x" with `{ b: 1, a: 2 }` gives
 * `x::{"a":2,"b":1}`, and missing or empty parameters give the bare name.
 */
function viewKey(name: string, params?: Fields, stableKey?: string): string {
  if (stableKey !== undefined) return stableKey;
  if (!params || Object.keys(params).length === 0) return name;
  return `${name}::${stableText(params)}`;
}

/** Saved views with any parameters, each kept under its key. */
function createViews(books: Books) {
  // What to read for each key: the store hands `read` only the key, and name and parameters can't
  // be had back from its text.
  const asked = new Map<string, { readonly name: string; readonly params?: Fields | undefined }>();
  const audience = createAudience();

  async function read(key: string): Promise<ViewRows> {
    // A key that was never loaded through `loadView` is taken for the name of a view without
    // parameters, which is just the key that `viewKey` gives such a view.
    const { name, params } = asked.get(key) ?? { name: key };
    const { columns, column_kinds: kinds, rows, total } = await readView(books, name, params);
    // Records become arrays in the order of the columns. A field that a row lacks stays as
    // undefined in its place, so the later values don't shift.
    return { columns, kinds, rows: rows.map((row) => columns.map((one) => row[one])), total };
  }
  const viewOf = books.queries.createKind("view", read, {
    isShown: (key) => !audience.hasLeft(key),
  });

  return {
    viewData(key: string): ViewResult | undefined {
      // Joined before the status is read, also for a view without an answer: `isShown` decides by
      // this audience whether the key still counts as shown.
      audience.join(key);
      const view = viewOf(key);
      const { isReading: loading, failure } = view.status();
      const rows = view.value();
      // Undefined means that nothing is held, running or failed; a view that answered with no rows
      // gives an empty result instead.
      if (!rows && !loading && !failure) return undefined;
      // A new read hides the failure of the last one until it ends.
      const error = failure && !loading && { error: errorText(failure.reason) };
      return { ...nothing, ...rows, loading, ...error };
    },
    async loadView(name: string, params?: Fields, stableKey?: string): Promise<void> {
      const key = viewKey(name, params, stableKey);
      // Must come before the read, which looks the key up. Under the same `stableKey`, later
      // parameters replace the earlier ones.
      asked.set(key, { name, params });
      await viewOf(key).read();
    },
  };
}

/** All tables by their names. */
function createTableList({ road }: Books) {
  const [tables, setTables] = createSignal<readonly unknown[]>([]);
  const [tablesLoading, setTablesLoading] = createSignal(false);
  return {
    tables,
    tablesLoading,
    async loadTables(): Promise<void> {
      // Guards against a second read at the same time only; unlike the reference lists, the tables
      // are read again by each later call.
      if (untrack(tablesLoading)) return;
      setTablesLoading(true);
      setTables(listOf(await readTables(road).catch(() => [])));
      setTablesLoading(false);
    },
  };
}

/**
 * The parts are told apart by position alone, so their order is shared by `toSnapshot` and both
 * setters below.
 */
type SnapshotParts = [
  checklist?: WorkflowSnapshot["checklist"] | null,
  inventory?: WorkflowSnapshot["inventory"] | null,
  actionPlan?: WorkflowSnapshot["actionPlan"] | null,
  planProjection?: WorkflowSnapshot["planProjection"],
  periodStatus?: WorkflowSnapshot["periodStatus"],
];

/**
 * Always makes a whole snapshot: a part left out is reset to its empty value and not kept from the
 * snapshot before. Null does the same for the first three, while the last two are null when empty.
 */
function toSnapshot(...parts: SnapshotParts): WorkflowSnapshot {
  const [checklist, inventory, actionPlan, planProjection = null, periodStatus = null] = parts;
  return {
    checklist: checklist ?? emptyWorkflowSnapshot.checklist,
    inventory: inventory ?? emptyWorkflowSnapshot.inventory,
    actionPlan: actionPlan ?? emptyWorkflowSnapshot.actionPlan,
    planProjection,
    periodStatus,
  };
}

interface Rooms {
  readonly documents: ReturnType<typeof createDocuments>;
  readonly workflow: ReturnType<typeof createWorkflowSnapshots>;
  readonly runner: ReturnType<typeof createMutationRunner>;
  readonly workflowInvalidationKey: (periodId?: string | null) => QueryKey;
}

export function createUnused(books: Books, rooms: Rooms) {
  const { documents, workflow, runner, workflowInvalidationKey } = rooms;
  return {
    ...createReferenceLists(books),
    ...createViews(books),
    ...createTableList(books),
    registerQuery: books.queries.registerQuery,

    /** Shows a detail that came another way, until the load brings its own. */
    primeDocument(docId: string, payload: unknown): void {
      const document = isRecord(payload) ? payload.document : undefined;
      // The id is compared as text, so 12 matches "12". A payload of another document is dropped
      // without a word.
      if (!isRecord(document) || String(document.id) !== docId) return;
      const piece = documents.pieceOf(docId);
      // A detail that is held and hasn't failed stays; only an empty or failed piece is filled.
      // Untracked, as the caller shouldn't run again when the piece changes.
      if (untrack(() => piece.value() && !piece.status().failure)) return;
      try {
        piece.show(normalizeDocumentDetailPayload(payload));
      } catch {
        // The load tells what is wrong with it.
      }
    },
    setWorkflowForPeriod: (periodId: string, ...parts: SnapshotParts) =>
      workflow.workOn(periodId).show(toSnapshot(...parts)),
    setGlobalWorkflowSummary: (...parts: SnapshotParts) =>
      workflow.workOn(GLOBAL_WORKFLOW_ID).show(toSnapshot(...parts)),

    // Closing touches the workflow of the period and the lists of periods, so both are
    // invalidated. The period is part of the mutation's key, which keeps the closings of two
    // periods apart.
    periodClose: (periodId: string) =>
      runner.runMutation({
        key: ["mutation", "period", periodId, "close"],
        invalidate: [workflowInvalidationKey(periodId), ["work-contexts"]],
        run: () => books.calls.callAction("period_action", "CLOSE", { period_id: periodId }),
      }),
    anyPending: runner.anyPending,
    workflowInvalidationKey,
    workflowInvalidationKeys: (periodId?: string | null) => [workflowInvalidationKey(periodId)],
  };
}
