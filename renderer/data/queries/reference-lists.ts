/*
 * Loads the short lists of accounts, journals, bank accounts and fiscal forms, each held in
 * signals of its own. A load passes through the guard in `createList`, reads a table or a view,
 * turns the rows into typed records and then publishes them. Nothing is read until a caller asks
 * for it. A failed read ends as an empty list, not as an error.
 */
import { createSignal, untrack } from "solid-js";
import { type Fields, textOf } from "../../foundation/values";
import type { Books } from "../books";
import { readTableRows, type TableRows } from "./tables";
import { readView } from "./views";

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
  /**
   * Filled from the column `fec_account`, which may be absent: just `id` and `label` are required
   * of that table.
   */
  readonly account_code: string;
}

interface FiscalFormRow {
  readonly code: string;
  readonly label: string;
  readonly form_type: string;
  readonly frequency: string;
  readonly cerfa: string;
  readonly display_order: number;
  readonly regime: string;
}

/** The rows as records; a table that lacks one of the columns is not the one that was meant. */
function recordsOf({ columns, rows }: TableRows, ...required: string[]): Fields[] {
  // The throw ends in the catch of `createList`. The list then stays empty and can be asked for
  // again, instead of being filled with blank codes that would count as loaded.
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
    // Untracked, so that an effect which calls `load` does not run again when these signals
    // change. A call during a running load returns at once and does not wait for its rows.
    if (untrack(() => loading() || (!changes && rows().length > 0))) return;
    setLoading(true);
    // A failure counts as no rows, so the guard above lets the next call try again.
    const list = await read().catch(() => []);
    setRows(() => list);
    // Comes after the rows, so that nobody sees an idle list that is still without them.
    setLoading(false);
  }
  return [rows, loading, load] as const;
}

/** Lists that forms and filters choose from. */
export function createReferenceLists(books: Books) {
  // Values are text because they go into the address of the request. Rows beyond the first 1000
  // are not in the list.
  const byCode = { offset: "0", limit: "1000", sort: "code", order: "asc" };

  const [accounts, accountsLoading, loadAccounts] = createList(async () => {
    const read = await readTableRows(books.road, "ref_account", byCode);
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
      // Bank accounts are read afresh at each load, even when rows are shown, because of `changes`
      // below.
      const all = { offset: "0", limit: "1000" };
      const read = await readTableRows(books.road, "bank_account", all);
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

  const [fiscalForms, fiscalFormsLoading, loadFiscalForms] = createList(async () => {
    // A view gives its rows as records already, so there are no columns to match. An order that is
    // no number becomes 0.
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
