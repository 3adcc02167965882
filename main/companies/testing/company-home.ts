import { cp, mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import pg from "pg";
import { root } from "../../../scripts/lib/project.mjs";
import { postgresHome } from "../../../scripts/postgres.mjs";
import { copyCluster, killServer } from "../../../tests/support/postgres";
import type { Application } from "../../application";
import { settingsStores } from "../../settings/stores";
import { CompanyServices } from "../services";

const tables = `
CREATE TABLE company (id smallint PRIMARY KEY DEFAULT 1, name text NOT NULL);
CREATE TABLE source_file (id text PRIMARY KEY, storage_url text UNIQUE);
CREATE TABLE document (id text PRIMARY KEY);`;

interface PushedEvent {
  readonly channel: string;
  readonly payload: unknown;
}

export interface CompanyHome {
  readonly folder: string;
  /** Files of SQL that the application ships: `migrations/1_name.sql`, `views/name.sql`. */
  ship(name: string, sql: string): Promise<void>;
  /** Ships the application's own schema in place of two small tables. */
  shipSchema(): Promise<void>;
  /** Saves a company the second that the making of its first cluster takes. */
  addCluster(siren: string, dataFolder?: string): Promise<void>;
  /** Everything that went to the pages. */
  readonly pushed: PushedEvent[];
  /** The services as the application makes them at each of its starts. */
  open(dataFolder?: string): CompanyServices;
  remove(): Promise<void>;
}

/** A data folder of its own, in which the real services run on the real database programs. */
export async function makeCompanyHome(): Promise<CompanyHome> {
  const folder = await mkdtemp(join(tmpdir(), "tolvo-companies-"));
  const opened: CompanyServices[] = [];
  const pushed: PushedEvent[] = [];
  const home: CompanyHome = {
    folder,
    pushed,
    async ship(name, sql) {
      const file = join(folder, "resources/database", name);
      await mkdir(dirname(file), { recursive: true });
      await writeFile(file, sql);
    },
    async shipSchema() {
      const shipped = join(folder, "resources/database");
      await rm(shipped, { recursive: true });
      await cp(join(root, "resources/database"), shipped, { recursive: true });
    },
    addCluster: (siren, dataFolder = "data") =>
      copyCluster(join(folder, dataFolder, "postgres-embedded", siren)),
    open(dataFolder) {
      const services = openServices(folder, pushed, dataFolder);
      opened.push(services);
      return services;
    },
    async remove() {
      for (const { pieces, databases, folders } of opened) {
        await pieces.stop();
        // Nothing of its books is kept, so the server need not end in order.
        const running = databases.status();
        if (running) killServer(folders.cluster(running.siren));
        await databases.stop();
      }
      await rm(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
  await home.ship("tables/1_books.sql", tables);
  return home;
}

export function openServices(
  folder: string,
  pushed: PushedEvent[] = [],
  dataFolder = "data",
): CompanyServices {
  process.env.TOLVO_DATA_DIR = join(folder, dataFolder);
  process.env.XDG_DATA_HOME = join(folder, "user");
  process.env.TOLVO_POSTGRES_HOME ??= postgresHome;
  const window = {
    push: (channel: string, payload: unknown) => pushed.push({ channel, payload }),
  };
  const shell = {
    app: {
      platform: "linux",
      packaged: false,
      version: "1.2.3",
      folders: { appData: folder, resources: join(folder, "resources") },
    },
    windows: { all: () => [window] },
  } as unknown as Application["shell"];
  const stores = settingsStores(join(folder, "settings"));
  const agentServer = {
    openBooks: async () => {},
    leaveBooks: async () => {},
    closeBooks: async () => {},
    forgetConversations: async () => {},
  };
  const application = { shell, channel: "beta", stores } as const;
  return new CompanyServices(application, join(folder, "program/main"), agentServer);
}

export async function query(
  address: string,
  sql: string,
  values: unknown[] = [],
): Promise<Record<string, unknown>[]> {
  const client = new pg.Client(address);
  // A server that ends between the answer and the goodbye is no failure.
  client.on("error", () => undefined);
  await client.connect();
  try {
    return (await client.query(sql, values)).rows;
  } finally {
    await client.end();
  }
}
