import { randomBytes } from "node:crypto";
import type { Socket } from "node:net";
import type pg from "pg";
import { Connections } from "./connections";
import { type Database, isConnectionLost } from "./database";
import { Refusal } from "./refusal";
import { type PackedSelection, type Selection, toPackedSelection, toSelection } from "./selection";

interface QueryResult extends Selection {
  /** Rows that the query has in all, when they were asked for. */
  readonly total?: number;
}

interface SelectionOptions {
  /** No more rows than this; absent = all. */
  readonly limit?: number;
  /** Megabytes that the rows may have. */
  readonly size?: number;
  readonly countAll?: boolean;
}

const role = "tolvo_reader";
const timeLimit = 30_000;
/** Every line of the largest books has its place in it. */
const sizeLimit = 128;

/**
 * Queries are written by pages, by view files and by the agent, so nothing in their text is
 * trusted. They run under a role that may only read, once they were taken as the query of a cursor:
 * its grammar admits one reading statement and nothing else.
 */
export class ReadingRole {
  private readonly connections: Connections;

  constructor(
    private readonly owner: Database,
    address: string,
    password: string,
    private readonly limit: number,
  ) {
    const login = new URL(address);
    login.username = role;
    login.password = password;
    this.connections = new Connections({
      connectionString: login.href,
      application_name: "vor-evovuz-query",
      options: `-c statement_timeout=${limit} -c standard_conforming_strings=on -c cursor_tuple_fraction=1`,
    });
  }

  async close(): Promise<void> {
    await this.connections.close();
  }

  async select(sql: string, options: SelectionOptions = {}): Promise<QueryResult> {
    const { result, total } = await this.fetch(sql, options);
    return { ...toSelection(result), ...(total !== undefined && { total }) };
  }

  async selectPacked(sql: string): Promise<PackedSelection> {
    return toPackedSelection((await this.fetch(sql, {})).result);
  }

  private async fetch(sql: string, options: SelectionOptions) {
    const client = await this.connections.take().catch(() => {
      throw new Refusal("La base de données n’est pas joignable pour le moment.", {
        retryable: true,
      });
    });
    const ignore = () => undefined;
    client.on("error", ignore);
    let broken = false;
    let late = false;
    const { size = sizeLimit } = options;
    const flow = watchSize(client, size * 1024 * 1024);
    // The text can lift the session's own limit with set_config, but not this one.
    const watch = setTimeout(() => {
      late = true;
      void this.terminate(client);
    }, this.limit + 500);
    try {
      await client.query("BEGIN ISOLATION LEVEL REPEATABLE READ READ ONLY");
      const cursor = `DECLARE selection NO SCROLL CURSOR FOR ${sql}`;
      // The extended protocol takes a single statement.
      if (options.limit === undefined) await understand(client, cursor);
      else await client.query({ text: cursor, queryMode: "extended" } as pg.QueryConfig);
      // A cursor gathers its rows before it gives the first: all of them come sooner without it.
      const result: pg.QueryArrayResult = await client.query({
        text: options.limit === undefined ? sql : `FETCH FORWARD ${options.limit} FROM selection`,
        queryMode: "extended",
        rowMode: "array",
      } as pg.QueryArrayConfig);
      const rest = options.countAll ? await client.query("MOVE FORWARD ALL FROM selection") : null;
      return { result, total: rest ? result.rows.length + (rest.rowCount ?? 0) : undefined };
    } catch (error) {
      broken = isConnectionLost(error);
      if (flow.exceeded) {
        throw new Refusal(
          `La réponse dépasse ${size} Mo\u00a0: demandez moins de lignes ou de colonnes.`,
        );
      }
      if (late || isCancelled(error)) {
        throw new Refusal("La requête a dépassé la durée permise de 30 secondes.");
      }
      if (broken) {
        throw new Refusal("La connexion à la base de données a été perdue.", { retryable: true });
      }
      throw new Refusal(
        error instanceof Error && error.message ? error.message : "Requête refusée.",
      );
    } finally {
      clearTimeout(watch);
      flow.end();
      // No answer waits for the next query's clean session.
      void (broken ? Promise.resolve(true) : forget(client)).then((isLost) => {
        client.off("error", ignore);
        client.release(isLost);
      });
    }
  }

  private async terminate(client: pg.PoolClient): Promise<void> {
    const { processID } = client as unknown as { processID: number };
    await this.owner
      .read((tx) => tx.all("SELECT pg_terminate_backend($1)", [processID]))
      .catch(() => undefined);
  }
}

/** Has the server read a statement that it needn't run: planning it would take as long as its query does. */
const understand = (client: pg.PoolClient, text: string) =>
  new Promise<void>((resolve, reject) => {
    client.query({
      submit(connection: pg.Connection) {
        connection.parse({ name: "", text, types: [] }, false);
        connection.sync();
      },
      handleError: reject,
      handleReadyForQuery: () => resolve(),
    });
  });

/** A single value may be larger than this program's memory: what comes is counted as it comes. */
function watchSize(client: pg.PoolClient, limit: number) {
  const { stream } = (client as unknown as { connection: { stream: Socket } }).connection;
  const flow = { exceeded: false, end: () => stream.off("data", count) };
  const most = stream.bytesRead + limit;
  function count() {
    if (stream.bytesRead <= most) return;
    flow.exceeded = true;
    stream.destroy();
  }
  stream.on("data", count);
  return flow;
}

function isCancelled(error: unknown): boolean {
  return error instanceof Error && "code" in error && error.code === "57014";
}

/** Settings and locks that a query's functions left behind; true when the session is lost. */
async function forget(client: pg.PoolClient): Promise<boolean> {
  try {
    await client.query("ROLLBACK");
    await client.query("DISCARD ALL");
    return false;
  } catch {
    return true;
  }
}

/** Gives the role a fresh password that never leaves this program. */
export async function openReadingRole(
  database: Database,
  address: string,
  limit = timeLimit,
): Promise<ReadingRole> {
  const password = randomBytes(24).toString("hex");
  await database.write(async (tx) => {
    // Of two windows that open at once the server refuses one its change of the role.
    await tx.run("SELECT pg_advisory_xact_lock(hashtext($1))", [role]);
    const exists = await tx.first("SELECT 1 FROM pg_roles WHERE rolname = $1", [role]);
    // The next start does this again: an opening company waits for no disk.
    await tx.run(`SET LOCAL synchronous_commit = off;
      ${exists ? "ALTER" : "CREATE"} ROLE ${role} LOGIN PASSWORD '${password}';
      -- Earlier versions let it read the passwords of the database too.
      REVOKE pg_read_all_data FROM ${role};
      GRANT SELECT ON ALL TABLES IN SCHEMA public TO ${role}`);
  });
  return new ReadingRole(database, address, password, limit);
}
