import { createHash, randomUUID } from "node:crypto";
import { cpSync, existsSync, readFileSync } from "node:fs";
import { mkdtemp, readFile, rename, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Cluster, type DatabaseLink } from "../../main/companies/postgres/cluster";
import { PostgresTools } from "../../main/companies/postgres/tools";
import { postgresHome } from "../../scripts/postgres.mjs";

export interface TestDatabase {
  /** Connection URI of the database `tolvo`, as the application hands it out. */
  readonly address: string;
  readonly port: number;
  /** Runs a file of SQL and fails with the server's error. */
  run(file: string): Promise<void>;
  stop(): Promise<void>;
}

export const testTools = new PostgresTools([process.env.TOLVO_POSTGRES_HOME ?? "", postgresHome]);

/**
 * Starts a server of its own on a fresh cluster, set up as the application sets it up, in which the
 * files of SQL have run. They run once: later starts copy the result.
 */
export async function startPostgres(...files: string[]): Promise<TestDatabase> {
  const home = await mkdtemp(join(tmpdir(), "tolvo-test-postgres-"));
  const cluster = new Cluster(testTools, join(home, "cluster"));
  await copyCluster(cluster.folder, ...files);
  const database = await startAnywhere(cluster);
  const removeWhenKilled = () => killServer(cluster.folder);
  process.once("exit", removeWhenKilled);
  return {
    address: database.dsn,
    port: database.port,
    run: (file) => runFile(database, file),
    async stop() {
      process.off("exit", removeWhenKilled);
      killServer(cluster.folder);
      await rm(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
    },
  };
}

/** Puts a stopped cluster in place, as its first start leaves it. */
export async function copyCluster(folder: string, ...files: string[]): Promise<void> {
  // Five times as quick as the asynchronous copy.
  cpSync(await prepareTemplate(files), folder, { recursive: true });
}

async function prepareTemplate(files: readonly string[]): Promise<string> {
  const setUp = join(import.meta.dirname, "../../main/companies/postgres/cluster.ts");
  const state = createHash("sha256");
  for (const file of [setUp, ...files]) state.update(await readFile(file));
  const user = process.getuid?.() ?? "";
  const template = join(tmpdir(), `tolvo-template-${user}-${state.digest("hex").slice(0, 16)}`);
  if (existsSync(template)) return template;

  const draft = new Cluster(testTools, `${template}-${randomUUID()}`);
  await draft.create();
  const database = await startAnywhere(draft);
  await database.createDatabase();
  for (const file of files) await runFile(database, file);
  await draft.stop();
  // Another test may have been quicker.
  await rename(draft.folder, template).catch(() => rm(draft.folder, { recursive: true }));
  return template;
}

/** Away from the ports of the application, and of other tests. */
function startAnywhere(cluster: Cluster): Promise<DatabaseLink> {
  const first = 20_000 + Math.floor(Math.random() * 10_000);
  return cluster.start({ first, last: first + 100 }, "-F");
}

async function runFile(database: DatabaseLink, file: string): Promise<void> {
  await database.psql(["-q", "-v", "ON_ERROR_STOP=1", "-f", file], { timeLimit: 120_000 });
}

/** Nothing of the cluster is kept, so its server need not end in order. */
function killServer(folder: string): void {
  try {
    const [pid = ""] = readFileSync(join(folder, "postmaster.pid"), "utf8").split("\n");
    process.kill(Number(pid), "SIGQUIT");
  } catch {
    // It ended already.
  }
}
