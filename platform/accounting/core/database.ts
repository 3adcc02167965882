import pg from "pg";
import { unknownOutcome } from "../records/refusals";
import type { ColumnKind } from "../records/table-page";
import { Connections } from "./connections";
import { Refusal } from "./refusal";
import {
  kindOf,
  type PackedSelection,
  type Selection,
  toPackedSelection,
  toSelection,
} from "./selection";

/** Tables whose rows the tools write; names that are built into SQL come from here only. */
type Table =
  | "bank_account"
  | "bank_transaction"
  | "commitment"
  | "commitment_schedule"
  | "company"
  | "depreciation_schedule"
  | "document"
  | "document_link"
  | "fiscal_declaration"
  | "fiscal_input"
  | "fiscal_obligation"
  | "fiscal_settings"
  | "fixed_asset"
  | "journal_entry_header"
  | "journal_entry_line"
  | "lettering_group"
  | "lettering_item"
  | "period"
  | "qualification_pattern"
  | "qualification_rule"
  | "reconciliation_group"
  | "reconciliation_item"
  | "ref_account"
  | "sales_source"
  | "source_file"
  | "third_party";

/** Values by column name. Lists for a jsonb column go through `json`. */
export type Columns = Readonly<Record<string, unknown>>;

export interface Reader {
  all<Row extends object>(sql: string, values?: readonly unknown[]): Promise<Row[]>;
  first<Row extends object>(sql: string, values?: readonly unknown[]): Promise<Row | undefined>;
  /** With the names of the columns, for answers that show a table. */
  select(sql: string, values?: readonly unknown[]): Promise<Selection>;
  selectPacked(sql: string, values?: readonly unknown[]): Promise<PackedSelection>;
  /** The columns of a statement, without its rows. */
  describe(sql: string, values?: readonly unknown[]): Promise<Column[]>;
  /**
   * The same for statements whose text never changes: the connection keeps their plans. Long ones take longer to plan
   * than to answer.
   */
  readonly kept: Reader;
}

export interface Column {
  readonly name: string;
  readonly kind: ColumnKind;
}

export interface Transaction extends Reader {
  /** The number of rows touched. */
  run(sql: string, values?: readonly unknown[]): Promise<number>;
  /** The new row's id. */
  insert(table: Table, columns: Columns): Promise<string>;
  /** Of rows that have the same columns, lists among them as they are; their ids are in this order. */
  insertAll(table: Table, rows: readonly Columns[]): Promise<string[]>;
  /** False when there is no such row. */
  update(table: Table, id: string, columns: Columns): Promise<boolean>;
}

/** As the database gives it back: without members that have no value. */
export function asStored<Value extends object>(value: Value): Value {
  return JSON.parse(JSON.stringify(value));
}

/** The driver writes lists as PostgreSQL arrays; this one goes into a jsonb column. */
export function json(value: unknown): string {
  return JSON.stringify(value);
}

class Session implements Transaction {
  constructor(
    private readonly client: pg.PoolClient,
    private readonly keepsStatements: boolean,
  ) {}

  async all<Row extends object>(sql: string, values?: readonly unknown[]): Promise<Row[]> {
    return (await this.query<Row>(sql, values)).rows;
  }

  get kept(): Reader {
    return this.keepsStatements ? this : new Session(this.client, true);
  }

  private query<Row extends object>(text: string, values: readonly unknown[] = []) {
    const name = this.keepsStatements ? keptName(text) : undefined;
    return this.client.query<Row>({ name, text, values: [...values] });
  }

  async first<Row extends object>(sql: string, values?: readonly unknown[]) {
    return (await this.all<Row>(sql, values))[0];
  }

  async select(sql: string, values?: readonly unknown[]): Promise<Selection> {
    return toSelection(await this.lists(sql, values));
  }

  async selectPacked(sql: string, values?: readonly unknown[]): Promise<PackedSelection> {
    return toPackedSelection(await this.lists(sql, values));
  }

  private lists(sql: string, values: readonly unknown[] = []): Promise<pg.QueryArrayResult> {
    return this.client.query({ text: sql, values: [...values], rowMode: "array" });
  }

  async describe(sql: string, values: readonly unknown[] = []): Promise<Column[]> {
    const text = `SELECT * FROM (${sql}) AS described LIMIT 0`;
    const { fields } = await this.client.query({ text, values: [...values], rowMode: "array" });
    return fields.map((field) => ({ name: field.name, kind: kindOf(field) }));
  }

  async run(sql: string, values?: readonly unknown[]): Promise<number> {
    return (await this.query(sql, values)).rowCount ?? 0;
  }

  async insert(table: Table, columns: Columns): Promise<string> {
    const names = present(columns);
    const places = names.map((_, index) => `$${index + 1}`);
    const row = await this.first<{ id: string }>(
      `INSERT INTO ${table} (${names.map(quote).join(", ")}) VALUES (${places.join(", ")})
       RETURNING ${table}.id`,
      names.map((name) => columns[name]),
    );
    return String(row?.id);
  }

  async insertAll(table: Table, rows: readonly Columns[]): Promise<string[]> {
    const [first] = rows;
    if (!first) return [];
    const names = present(first).map(quote).join(", ");
    const added = await this.all<{ id: string }>(
      `INSERT INTO ${table} (${names}) SELECT ${names} FROM jsonb_populate_recordset(NULL::${table}, $1)
       RETURNING ${table}.id`,
      [json(rows)],
    );
    return added.map(({ id }) => id);
  }

  async update(table: Table, id: string, columns: Columns): Promise<boolean> {
    const names = present(columns);
    const sets = names.map((name, index) => `${quote(name)} = $${index + 2}`);
    const touched = await this.run(
      names.length > 0
        ? `UPDATE ${table} SET ${sets.join(", ")} WHERE id = $1`
        : `SELECT 1 FROM ${table} WHERE id = $1`,
      [id, ...names.map((name) => columns[name])],
    );
    return touched > 0;
  }
}

/**
 * In SQL: a list of ids that the server doesn't look into. Where it does, it plans a long statement anew for each list,
 * which takes ten times as long as to answer it.
 */
export const anyOf = (ids: string) => `ANY (ARRAY(SELECT unnest(${ids}::text[])))`;

/** For what ships with the application and no tool changes: each transaction reads it once, however often it is asked. */
export function readOnce<Result>(
  read: (tx: Reader) => Promise<Result>,
): (tx: Reader) => Promise<Result> {
  const known = new WeakMap<Reader, Promise<Result>>();
  return (tx) => {
    const result = known.get(tx) ?? read(tx);
    known.set(tx, result);
    return result;
  };
}

const keptNames = new Map<string, string>();

/** Connections keep a statement that has a name, but not several in one text. */
function keptName(sql: string): string | undefined {
  if (sql.includes(";")) return undefined;
  const name = keptNames.get(sql) ?? `kept ${keptNames.size}`;
  keptNames.set(sql, name);
  return name;
}

function present(columns: Columns): string[] {
  return Object.keys(columns).filter((name) => columns[name] !== undefined);
}

export const quote = pg.escapeIdentifier;

const unreachable = () =>
  new Refusal("La base de données n’est pas joignable pour le moment. Réessayez dans un instant.", {
    retryable: true,
  });

class UnknownOutcome extends Refusal {
  constructor() {
    super(unknownOutcome, { code: "unknown_outcome" });
  }
}

export function isOutcomeUnknown(error: unknown): boolean {
  return error instanceof UnknownOutcome;
}

/**
 * Failures after which nobody answers on this connection any more. 08P01 is a statement with a
 * parameter that nobody gave.
 */
export function isConnectionLost(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  const code = "code" in error ? String(error.code) : "";
  return (
    /^(08(?!P01)|57P0[1-3])|^(ECONN|EPIPE|ETIMEDOUT|EHOSTUNREACH|ENOTFOUND)/.test(code) ||
    /^(Connection terminated|timeout exceeded when trying to connect|Client has encountered|cached plan must not change)/.test(
      error.message,
    )
  );
}

/** Whoever changes the books of a company, with its files, holds this advisory lock. */
export const booksLock = 7_304_118;

const openConnections = (address: string) =>
  new Connections({ connectionString: address, application_name: "vor-evovuz" });

/** The books' own connections. No transaction outlives the call that opened it. */
export class Database {
  private readonly readers: Connections;
  /** Pages that read large books again after each change don't hold up the next. */
  private readonly writers: Connections;
  private lastTurn: Promise<unknown> = Promise.resolve();

  constructor(address: string) {
    this.readers = openConnections(address);
    this.writers = openConnections(address);
  }

  async close(): Promise<void> {
    await Promise.all([this.readers.close(), this.writers.close()]);
  }

  /** One consistent picture of the books; repeated once when the connection gives way. */
  async read<Result>(work: (tx: Reader) => Promise<Result>): Promise<Result> {
    const begin = "BEGIN ISOLATION LEVEL REPEATABLE READ READ ONLY";
    const once = () => within(this.readers, begin, work);
    try {
      return await once();
    } catch (error) {
      if (!isRetryable(error)) throw error;
      return once();
    }
  }

  /**
   * Each change asks the same hundred questions, which took the server longer to read and plan than to
   * answer. Reads may be about a day or all years, and are planned for what they are about, unless they ask for `kept`.
   */
  async write<Result>(work: (tx: Transaction) => Promise<Result>): Promise<Result> {
    return within(this.writers, "BEGIN", work, true);
  }

  /** Runs work during which nobody else changes the company, from whichever program. */
  alone<Result>(work: () => Promise<Result>): Promise<Result> {
    // Who waits for a turn in this program takes no connection from those who read.
    const turn = this.lastTurn.then(() => this.locked(work));
    this.lastTurn = turn.catch(() => undefined);
    return turn;
  }

  private async locked<Result>(work: () => Promise<Result>): Promise<Result> {
    const client = await this.writers.take().catch(() => {
      throw unreachable();
    });
    const ignore = () => undefined;
    client.on("error", ignore);
    try {
      await client.query("SELECT pg_advisory_lock($1)", [booksLock]).catch(() => {
        throw unreachable();
      });
      return await work();
    } finally {
      const unlocked = client.query("SELECT pg_advisory_unlock($1)", [booksLock]);
      const isBroken = await unlocked.then(
        () => false,
        () => true,
      );
      client.off("error", ignore);
      client.release(isBroken);
    }
  }
}

async function within<Result>(
  connections: Connections,
  begin: string,
  work: (tx: Transaction) => Promise<Result>,
  keepsStatements = false,
): Promise<Result> {
  const client = await connections.take().catch(() => {
    throw unreachable();
  });
  // Without a listener a connection lost between two statements would end the program.
  const ignore = () => undefined;
  client.on("error", ignore);
  let committing = false;
  let broken = false;
  try {
    await client.query(begin);
    const result = await work(new Session(client, keepsStatements));
    committing = true;
    await client.query("COMMIT");
    return result;
  } catch (error) {
    broken = isConnectionLost(error);
    if (broken) throw committing ? new UnknownOutcome() : unreachable();
    await client.query("ROLLBACK").catch(() => {
      broken = true;
    });
    throw error;
  } finally {
    client.off("error", ignore);
    client.release(broken);
  }
}

function isRetryable(error: unknown): boolean {
  return error instanceof Refusal && error.details.retryable === true;
}
