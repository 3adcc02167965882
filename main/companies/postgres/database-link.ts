import { randomUUID } from "node:crypto";
import type { Client, QueryResultRow } from "pg";
import type { PostgresDsn } from "../../../bridge/companies";
import { booksLock } from "../../../platform/accounting/core/database";
import { ProvenClient } from "../../../platform/accounting/core/proven-client";
import { administrator, databaseName, openAccess, owner, patience } from "./access";
import type { PostgresTools } from "./tools";

const questionLimit = 30_000;

/** A running company database. Its address ends with this run of the server. */
export class DatabaseLink {
  private readonly password = randomUUID();

  constructor(
    private readonly tools: PostgresTools,
    readonly port: number,
    private readonly administratorPassword: string,
  ) {}

  get dsn(): PostgresDsn {
    return `postgresql://${owner}:${this.password}@localhost:${this.port}/${databaseName}`;
  }

  /** Lets the owner of the books in, at each start and after SQL that came from elsewhere. */
  openAccess(): Promise<void> {
    const { port, administratorPassword: password } = this;
    const login = `postgresql://${administrator}:${password}@localhost:${port}/postgres`;
    return connected(login, (server) => openAccess(server, this.password));
  }

  /** A connection for the length of the work, which ends the transaction that is left open. */
  connect<Result>(work: (books: Client) => Promise<Result>): Promise<Result> {
    return connected(this.dsn, work);
  }

  /** Runs work during which nobody changes the company; screens and the agent read on. */
  alone<Result>(work: () => Promise<Result>): Promise<Result> {
    return this.connect(async (books) => {
      await books.query(`SET lock_timeout = '${patience}'`);
      await books.query("SELECT pg_advisory_lock($1)", [booksLock]);
      return work();
    });
  }

  /** The first row that the last statement gives. */
  query<Row extends QueryResultRow>(text: string, values?: unknown[]): Promise<Row | undefined> {
    const ask = async (books: Client) => {
      const answers = await books.query<Row>(text, values);
      return [answers].flat().at(-1)?.rows[0];
    };
    return connected(this.dsn, ask, questionLimit);
  }

  /** Runs work in a transaction: all of it happens, or nothing. */
  async change(timeLimit: number, work: (books: Client) => Promise<void>): Promise<void> {
    await this.connect(async (books) => {
      let timer: NodeJS.Timeout | undefined;
      const late = new Promise<never>((_, reject) => {
        const error = new Error("PostgreSQL\u00a0: délai dépassé");
        timer = setTimeout(() => reject(error), timeLimit);
      });
      const done = async () => {
        await books.query("BEGIN");
        await work(books);
        await books.query("COMMIT");
      };
      await Promise.race([done(), late]).finally(() => clearTimeout(timer));
    });
  }

  /** The books as a snapshot shows them that a connection exported, or as they are now. */
  async dump(file: string, timeLimit: number, snapshot?: string): Promise<void> {
    const moment = snapshot === undefined ? [] : ["--snapshot", snapshot];
    const target = ["-h", "localhost", "-p", String(this.port), "-U", owner, "-d", databaseName];
    const args = [...target, "--clean", "--if-exists", "--no-privileges", ...moment, "-f", file];
    await this.tools.run("pg_dump", args, { timeLimit, password: this.password });
  }
}

async function connected<Result>(
  connectionString: string,
  work: (client: Client) => Promise<Result>,
  query_timeout?: number,
): Promise<Result> {
  const client = new ProvenClient({
    connectionString,
    connectionTimeoutMillis: questionLimit,
    query_timeout,
  });
  // Whoever asks next is told of a lost connection; without a listener it would end the program.
  client.on("error", () => undefined);
  try {
    await client.connect();
    return await work(client);
  } finally {
    // Nobody needs to wait for the goodbye: an opening company would, at each question.
    void client.end();
  }
}
