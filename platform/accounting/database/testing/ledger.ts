/*
 * Starts a Postgres server for tests and hands out a few functions over it, so that tests can read
 * rows and write books without the accounting tools. The functions for entries take the caller's
 * transaction: book calls enter, which inserts a header and then its lines, and passes the new id
 * to approve, which marks that header. Whoever opens a ledger has to close it, since that is what
 * stops the server.
 */
import { startPostgres } from "../../../../tests/support/postgres";
import { Database, type Transaction } from "../../core/database";

export interface Entry {
  readonly day: string;
  /** "411 120, 706 -100, 44571 -20": debits count up, credits down. */
  readonly lines: string;
  /** What the lines of an account tell about VAT. */
  readonly vat?: Readonly<Record<string, object>>;
  readonly journal?: string;
  readonly document?: string;
  readonly exercise?: string;
}

/** Books on the real schema, written with SQL alone. */
export interface Ledger {
  readonly address: string;
  rows<Row extends object>(sql: string, values?: readonly unknown[]): Promise<Row[]>;
  write<Result>(work: (tx: Transaction) => Promise<Result>): Promise<Result>;
  run(...statements: readonly string[]): Promise<void>;
  close(): Promise<void>;
}

export async function openLedger(): Promise<Ledger> {
  const postgres = await startPostgres();
  const database = new Database(postgres.address);
  return {
    address: postgres.address,
    rows: (sql, values) => database.read((tx) => tx.all(sql, values)),
    write: (work) => database.write(work),
    // One write takes all statements in their order, so they share a transaction.
    run: (...statements) =>
      database.write(async (tx) => {
        for (const statement of statements) await tx.run(statement);
      }),
    // The connections go first, while the server is still there to end them.
    close: async () => {
      await database.close();
      await postgres.stop();
    },
  };
}

/** Settings of a company under corporate tax, with its last day as "month, day". */
export const settings = (taxes: "RN" | "RSI", vat: "MENSUEL" | "TRIMESTRIEL", end = "12, 31") =>
  `INSERT INTO fiscal_settings (regime_imposition, regime_fiscal, categorie_activite,
     assujetti_tva, regime_tva, closing_month, closing_day)
   VALUES ('IS', '${taxes}', 'BIC', true, '${vat}', ${end})`;

/** Enters lines that wait for approval, as they stand: the database has to judge them. */
export async function enter(tx: Transaction, entry: Entry): Promise<string> {
  // "706 -100" gives account 706 with debit 0 and credit 100. A part that doesn't fit the pattern
  // is dropped without an error.
  const lines = [...entry.lines.matchAll(/(\w+) (\S+?)(?:,|$)/g)].map(([, account = "", text]) => {
    const amount = Number(text);
    return { account, debit: Math.max(amount, 0), credit: Math.max(-amount, 0) };
  });
  // Both totals are summed from the lines, so an unbalanced entry arrives with unequal totals.
  const id = await tx.insert("journal_entry_header", {
    exercise_id: entry.exercise ?? "per_2025",
    journal_code: entry.journal ?? "OD",
    entry_date: entry.day,
    label: "Essai",
    source_doc_id: entry.document,
    total_debit: lines.reduce((sum, { debit }) => sum + debit, 0),
    total_credit: lines.reduce((sum, { credit }) => sum + credit, 0),
  });
  // VAT metadata is looked up by account, so two lines of one account get the same.
  for (const [index, { account, debit, credit }] of lines.entries()) {
    await tx.insert("journal_entry_line", {
      header_id: id,
      line_no: index + 1,
      account_code: account,
      debit,
      credit,
      fiscal_metadata: entry.vat?.[account],
    });
  }
  return id;
}

/**
 * The id also serves as the entry's number, so no counter has to be kept.
 */
export async function approve(tx: Transaction, id: string): Promise<string> {
  await tx.run(
    `UPDATE journal_entry_header
     SET decision = 'APPROVED', ecriture_num = id, approved_at = now() WHERE id = $1`,
    [id],
  );
  return id;
}

export async function book(tx: Transaction, entry: Entry): Promise<string> {
  return approve(tx, await enter(tx, entry));
}
