import { spawn } from "node:child_process";
import { cpSync, existsSync, readFileSync, utimesSync } from "node:fs";
import { appendFile, mkdir, mkdtemp, readdir, rename, rm, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import pg from "pg";
import {
  administrator as administratorName,
  databaseName,
  owner,
} from "../../main/companies/postgres/access";
import { Cluster, passwordFile } from "../../main/companies/postgres/cluster";
import type { DatabaseLink } from "../../main/companies/postgres/database-link";
import { prepareSchema } from "../../main/companies/postgres/schema";
import { PostgresTools } from "../../main/companies/postgres/tools";
import { fingerprint, root } from "../../scripts/lib/project.mjs";
import { inTurn } from "../../scripts/lib/turn.mjs";
import { postgresHome } from "../../scripts/postgres.mjs";

interface TestDatabase {
  /** Connection URI, as the application hands it out. */
  readonly address: string;
  /** Remembers the rows of the books, and gives what brings them back. Whoever is connected stays so. */
  keep(): Promise<() => Promise<void>>;
  stop(): Promise<void>;
}

interface Server {
  readonly address: string;
  readonly administrator: pg.Pool;
  /** Connects the administrator to the books, where he may write past the triggers. */
  enterBooks(): Promise<pg.Client>;
}

export const testTools = new PostgresTools([process.env.TOLVO_POSTGRES_HOME ?? "", postgresHome]);

const prefix = "tolvo-test-postgres-";

/** Servers of this process whose tests have ended: the next ones save a start. */
const idle: Server[] = [];

/** Opens the empty books of a company, as the application makes them, on a server that nobody else uses. */
export async function startPostgres(): Promise<TestDatabase> {
  const server = idle.pop() ?? (await startServer());
  const { address, administrator, enterBooks } = server;
  await administrator.query(
    `CREATE DATABASE books OWNER ${owner} TEMPLATE ${databaseName} STRATEGY file_copy`,
  );
  let books: pg.Client | undefined;
  let copies = 0;
  return {
    address: Object.assign(new URL(address), { pathname: "books" }).href,
    async keep() {
      const copy = `kept_${copies}`;
      copies += 1;
      const keeper = books ?? (await enterBooks());
      books = keeper;
      await keeper.query(copyRows(copy));
      return async () => {
        await keeper.query(bringBack(copy));
      };
    },
    async stop() {
      await books?.end();
      await administrator.query("DROP DATABASE books WITH (FORCE)");
      idle.push(server);
    },
  };
}

const inEachTable = (work: string) => `DO $$
DECLARE
  name text;
BEGIN
  FOR name IN SELECT relname FROM pg_class WHERE relnamespace = 'public'::regnamespace AND relkind = 'r' LOOP
    ${work}
  END LOOP;
END $$`;

const copyRows = (copy: string) => `CREATE SCHEMA ${copy};
${inEachTable(`EXECUTE format('CREATE TABLE ${copy}.%1$I AS TABLE public.%1$I', name);`)}`;

/** Most rows are still the same: they stay, with all that the server knows of them. */
const bringBack = (copy: string) => `SET session_replication_role = replica;
${inEachTable(`
    EXECUTE format('DELETE FROM public.%1$I AS one
      WHERE one::text NOT IN (SELECT kept::text FROM ${copy}.%1$I AS kept)', name);
    EXECUTE format('INSERT INTO public.%1$I OVERRIDING SYSTEM VALUE SELECT * FROM ${copy}.%1$I AS kept
      WHERE kept::text NOT IN (SELECT one::text FROM public.%1$I AS one)', name);`)}`;

/** Where the servers of this process have their files. */
const homes: string[] = [];

function endServers(): void {
  for (const home of homes) killServer(join(home, "cluster"));
  // This process may have no time left for it.
  spawn("rm", ["-rf", ...homes], { detached: true, stdio: "ignore" }).unref();
}

async function startServer(): Promise<Server> {
  await removeForgotten();
  const home = await makeHome();
  const cluster = new Cluster(testTools, join(home, "cluster"));
  await copyCluster(cluster.folder, "books");
  const { dsn: address, port } = await startAnywhere(cluster);
  if (homes.push(home) === 1) {
    process.once("exit", endServers);
    // The processes of tests are ended so, and killed half a second later.
    process.once("SIGTERM", () => {
      endServers();
      process.kill(process.pid, "SIGTERM");
    });
  }
  const access = {
    host: "localhost",
    port,
    user: administratorName,
    password: readFileSync(join(cluster.folder, passwordFile), "utf8"),
  };
  return {
    address,
    administrator: new pg.Pool({
      ...access,
      database: "postgres",
      max: 1,
      idleTimeoutMillis: 0,
      allowExitOnIdle: true,
    }),
    async enterBooks() {
      const client = new pg.Client({ ...access, database: "books" });
      await client.connect();
      return client;
    },
  };
}

/** A folder that tells whose it is. */
function makeHome(): Promise<string> {
  return mkdtemp(join(tmpdir(), `${prefix}${process.pid}-`));
}

/** Tests that were killed leave their servers running. */
async function removeForgotten(): Promise<void> {
  const names = await readdir(tmpdir());
  await Promise.all(
    names.map(async (name) => {
      const [, owner] = new RegExp(`^${prefix}(\\d+)-`).exec(name) ?? [];
      if (!owner || isRunning(Number(owner))) return;
      const home = join(tmpdir(), name);
      await new Cluster(testTools, join(home, "cluster")).stop().catch(() => undefined);
      await rm(home, { recursive: true, force: true }).catch(() => undefined);
    }),
  );
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return error instanceof Error && "code" in error && error.code === "EPERM";
  }
}

/** Whether the schema is there already. */
type Content = "nothing" | "books";

/** Nobody cuts the power of tests. A server that runs for one test starts with a third less besides. */
const settings: Readonly<Record<Content, string>> = {
  nothing: `
fsync = off
full_page_writes = off
io_method = sync
shared_buffers = 16MB
max_connections = 50
max_worker_processes = 0
autovacuum = off
`,
  books: `
fsync = off
shared_buffers = 32MB
`,
};

/** Puts a stopped cluster in place. */
export async function copyCluster(folder: string, content: Content = "nothing"): Promise<void> {
  const makers = ["access.ts", "cluster.ts", "schema.ts", "schema-steps.ts"];
  const sources = makers.map((name) => `main/companies/postgres/${name}`);
  const state = fingerprint(["resources/database", ...sources], content + settings[content]);
  await copyMade(folder, state, (draft) => makeCluster(new Cluster(testTools, draft), content));
}

/** They outlive a run of the tests, which its folder for temporary files need not. */
const templates = join(root, "node_modules/.cache/tolvo-templates");

/** Puts a folder in place that is made once for each state of its sources: later calls copy the result. */
export async function copyMade(
  folder: string,
  state: string,
  make: (draft: string) => Promise<void>,
): Promise<void> {
  const template = join(templates, state.slice(0, 16));
  if (!existsSync(template)) {
    await mkdir(templates, { recursive: true });
    // Tests that start together wait for the first of them.
    await inTurn(`${template}.claim`, () => makeTemplate(template, make));
  }
  // In use: the next removal spares it.
  utimesSync(template, new Date(), new Date());
  // Five times as quick as the asynchronous copy.
  cpSync(template, folder, { recursive: true });
}

async function makeTemplate(
  template: string,
  make: (draft: string) => Promise<void>,
): Promise<void> {
  // Another test may have made it meanwhile.
  if (existsSync(template)) return;
  await removeOldTemplates();
  const home = await makeHome();
  try {
    const draft = join(home, "cluster");
    await make(draft);
    // It may come from another disk.
    const copy = `${template}.${process.pid}`;
    await rm(copy, { recursive: true, force: true });
    cpSync(draft, copy, { recursive: true });
    await rename(copy, template).catch((error) => {
      if (!existsSync(template)) throw error;
    });
  } finally {
    await rm(home, { recursive: true, force: true });
  }
}

async function makeCluster(cluster: Cluster, content: Content): Promise<void> {
  await cluster.create();
  await appendFile(join(cluster.folder, "postgresql.conf"), settings[content]);
  const database = await startAnywhere(cluster);
  try {
    if (content === "books") {
      await prepareSchema(database, [join(root, "resources")]);
      // The server does so itself within a minute, which is long for a test.
      await database.query("ANALYZE");
    }
  } finally {
    await cluster.stop();
  }
}

/** Each change of the sources leaves one behind. */
async function removeOldTemplates(): Promise<void> {
  for (const name of await readdir(templates)) {
    const path = join(templates, name);
    const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: Date.now() }));
    if (mtimeMs < Date.now() - 3 * 3_600_000) await rm(path, { recursive: true, force: true });
  }
}

/** Away from the ports of the application, and of other tests. */
function startAnywhere(cluster: Cluster): Promise<DatabaseLink> {
  const first = 20_000 + Math.floor(Math.random() * 10_000);
  return cluster.start({ first, last: first + 100 });
}

/** For clusters of which nothing is kept: their server need not end in order. */
export function killServer(folder: string): void {
  try {
    const [pid = ""] = readFileSync(join(folder, "postmaster.pid"), "utf8").split("\n");
    process.kill(Number(pid), "SIGQUIT");
  } catch {
    // It ended already.
  }
}
