import { cpSync, existsSync, readFileSync, rmSync } from "node:fs";
import { mkdir, mkdtemp, readdir, rename, rm, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Cluster } from "../../main/companies/postgres/cluster";
import type { DatabaseLink } from "../../main/companies/postgres/database-link";
import { prepareSchema } from "../../main/companies/postgres/schema";
import { PostgresTools } from "../../main/companies/postgres/tools";
import { fingerprint, root } from "../../scripts/lib/project.mjs";
import { postgresHome } from "../../scripts/postgres.mjs";

interface TestDatabase {
  /** Connection URI of the database `tolvo`, as the application hands it out. */
  readonly address: string;
  readonly port: number;
  stop(): Promise<void>;
}

export const testTools = new PostgresTools([process.env.TOLVO_POSTGRES_HOME ?? "", postgresHome]);

const prefix = "tolvo-test-postgres-";

/** Starts a server of its own on the empty books of a company, as the application makes them. */
export async function startPostgres(): Promise<TestDatabase> {
  await removeForgotten();
  const home = await makeHome();
  const cluster = new Cluster(testTools, join(home, "cluster"));
  await copyCluster(cluster.folder, "books");
  const database = await startAnywhere(cluster);
  const removeWhenKilled = () => {
    killServer(cluster.folder);
    rmSync(home, { recursive: true, force: true, maxRetries: 10, retryDelay: 20 });
  };
  process.once("exit", removeWhenKilled);
  return {
    address: database.dsn,
    port: database.port,
    async stop() {
      process.off("exit", removeWhenKilled);
      killServer(cluster.folder);
      await rm(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
    },
  };
}

/** A folder that tells whose it is. */
function makeHome(): Promise<string> {
  return mkdtemp(join(tmpdir(), `${prefix}${process.pid}-`));
}

/** Tests that were killed leave their servers running. */
async function removeForgotten(): Promise<void> {
  for (const name of await readdir(tmpdir())) {
    const [, owner] = new RegExp(`^${prefix}(\\d+)-`).exec(name) ?? [];
    if (!owner || isRunning(Number(owner))) continue;
    const home = join(tmpdir(), name);
    await new Cluster(testTools, join(home, "cluster")).stop().catch(() => undefined);
    await rm(home, { recursive: true, force: true }).catch(() => undefined);
  }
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

/** Puts a stopped cluster in place. It is made once: later calls copy the result. */
export async function copyCluster(folder: string, content: Content = "nothing"): Promise<void> {
  // Five times as quick as the asynchronous copy.
  cpSync(await prepareTemplate(content), folder, { recursive: true });
}

const templates = join(tmpdir(), `tolvo-templates-${process.getuid?.() ?? "user"}`);

async function prepareTemplate(content: Content): Promise<string> {
  const makers = ["access.ts", "cluster.ts", "schema.ts", "schema-steps.ts"];
  const sources = makers.map((name) => `main/companies/postgres/${name}`);
  const state = fingerprint(["resources/database", ...sources], content);
  const template = join(templates, state.slice(0, 16));
  await mkdir(templates, { recursive: true });
  if (existsSync(template)) return template;
  await removeOldTemplates();
  // Tests that start together each make it, and the first one's stays.
  const draft = await makeHome();
  try {
    const cluster = new Cluster(testTools, join(draft, "cluster"));
    await makeTemplate(cluster, content);
    await rename(cluster.folder, template).catch((error) => {
      if (!existsSync(template)) throw error;
    });
  } finally {
    await rm(draft, { recursive: true, force: true });
  }
  return template;
}

async function makeTemplate(cluster: Cluster, content: Content): Promise<void> {
  await cluster.create();
  const database = await startAnywhere(cluster);
  try {
    if (content === "books") await prepareSchema(database, [join(root, "resources")]);
  } finally {
    await cluster.stop();
  }
}

/** Each change of the schema leaves one behind. */
async function removeOldTemplates(): Promise<void> {
  for (const name of await readdir(templates)) {
    const path = join(templates, name);
    const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: Date.now() }));
    if (mtimeMs < Date.now() - 86_400_000) await rm(path, { recursive: true, force: true });
  }
}

/** Away from the ports of the application, and of other tests. */
function startAnywhere(cluster: Cluster): Promise<DatabaseLink> {
  const first = 20_000 + Math.floor(Math.random() * 10_000);
  return cluster.start({ first, last: first + 100 }, "-F");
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
