import { startPostgres } from "../../../../tests/support/postgres";
import { Database, json, type Transaction } from "../../core/database";

/** Account, amount (debit positive), and what the line tells about VAT. */
export type Line = readonly [
  account: string,
  amount: number,
  vat?: Readonly<Record<string, unknown>>,
];

export interface Entry {
  readonly day: string;
  readonly lines: readonly Line[];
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
  const postgres = await startPostgres("resources/database/init.sql");
  const database = new Database(postgres.address);
  return {
    address: postgres.address,
    rows: (sql, values) => database.read((tx) => tx.all(sql, values)),
    write: (work) => database.write(work),
    run: (...statements) =>
      database.write(async (tx) => {
        for (const statement of statements) await tx.run(statement);
      }),
    close: async () => {
      await database.close();
      await postgres.stop();
    },
  };
}

/** Enters lines that wait for approval, as they stand: the database has to judge them. */
export async function enter(tx: Transaction, entry: Entry): Promise<string> {
  const side = (sign: number) =>
    entry.lines.reduce((sum, [, amount]) => sum + Math.max(sign * amount, 0), 0);
  const id = await tx.insert("journal_entry_header", {
    exercise_id: entry.exercise ?? "per_2025",
    journal_code: entry.journal ?? "OD",
    entry_date: entry.day,
    label: "Essai",
    source_doc_id: entry.document,
    total_debit: side(1),
    total_credit: side(-1),
  });
  for (const [index, [account, amount, vat]] of entry.lines.entries()) {
    await tx.insert("journal_entry_line", {
      header_id: id,
      line_no: index + 1,
      account_code: account,
      debit: Math.max(amount, 0),
      credit: Math.max(-amount, 0),
      fiscal_metadata: vat && json(vat),
    });
  }
  return id;
}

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
