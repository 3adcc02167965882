import { readdir } from "node:fs/promises";
import type {
  PostgresConnectionTest,
  PostgresDsn,
  PostgresHealthEvent,
  RunningDatabase,
} from "../../../bridge/companies";
import { discardFolder, removeDiscarded } from "../files";
import type { CompanyFolders } from "../folders";
import { Queue } from "../queue";
import { checkListed, writeWorkSession } from "../registry";
import { checkSiren } from "../siren";
import { Cluster } from "./cluster";
import type { DatabaseLink } from "./database-link";
import { HealthWatch, type healthTimes } from "./health";
import { prepareSchema } from "./schema";
import type { PostgresTools } from "./tools";

const ports = { first: 5433, last: 5452 };

interface DatabasesOptions {
  readonly folders: CompanyFolders;
  readonly tools: PostgresTools;
  /** Where the folder `database` is looked for, in order. */
  readonly resourceFolders: readonly string[];
  readonly onHealth: (event: PostgresHealthEvent) => void;
  /** The company has no database any more, until somebody opens it again; another one may open instead. */
  readonly onClosed: (siren: string, next?: string) => Promise<void>;
  readonly healthTimes?: typeof healthTimes;
}

interface Running {
  readonly siren: string;
  readonly cluster: Cluster;
  readonly link: DatabaseLink;
  readonly health: HealthWatch;
}

/** The databases of the companies, of which one runs at a time. */
export class CompanyDatabases {
  private running: Running | undefined;
  /** Two windows that open companies at once must not leave a server that nobody knows. */
  private readonly changes = new Queue();
  private abandonedStopped = false;
  private closed = false;

  constructor(private readonly options: DatabasesOptions) {}

  async start(siren: string): Promise<PostgresDsn> {
    checkSiren(siren);
    return this.changes.run(async () => {
      if (this.closed) throw new Error("Tolvo se ferme.");
      // Another window may have deleted it since this one last saw it.
      await checkListed(this.options.folders, siren);
      if (this.running?.siren === siren && (await isAlive(this.running))) {
        return this.running.link.dsn;
      }
      // Another company's server ends while this one starts.
      const left = this.running?.siren;
      const leaving = this.stopRunning(siren);
      if (left === siren) await leaving;
      await this.stopAbandoned();
      const [started] = await Promise.allSettled([this.startStopped(siren), leaving]);
      if (started.status === "rejected") throw started.reason;
      return started.value;
    });
  }

  has(siren: string): boolean {
    return this.cluster(siren).exists;
  }

  /** Fails where damaged books lie in the place of new ones. */
  refuseRemains(siren: string): Promise<void> {
    return this.cluster(siren).refuseRemains();
  }

  stop(): Promise<void> {
    return this.changes.run(() => this.stopRunning());
  }

  /** Stops for good: a page that asks on while the application ends must leave no server behind. */
  close(): Promise<void> {
    this.closed = true;
    return this.stop();
  }

  status(): RunningDatabase | null {
    return this.running ? { siren: this.running.siren, port: this.running.link.port } : null;
  }

  /** The running database, which must be this company's when one is named. */
  current(siren?: string): Readonly<Running> {
    if (!this.running) throw new Error("PostgreSQL n'est pas démarré");
    if (siren !== undefined && siren !== this.running.siren) {
      throw new Error(`PostgreSQL est démarré pour ${this.running.siren}, pas pour ${siren}`);
    }
    return this.running;
  }

  async test(): Promise<PostgresConnectionTest> {
    if (!this.running) throw new Error("PostgreSQL embedded not running");
    const { link } = this.running;
    const { version = "" } = (await link.query<{ version: string }>("SELECT version()")) ?? {};
    return { success: true, version, error: null, dsn: link.dsn };
  }

  /** Brings books that came from elsewhere to the schema of this application. */
  async renew(link: DatabaseLink): Promise<void> {
    await link.openAccess();
    await prepareSchema(link, this.options.resourceFolders);
  }

  /** The same, or closes them. */
  async migrate(link: DatabaseLink): Promise<void> {
    try {
      await this.renew(link);
    } catch (error) {
      // Nobody works on books of another schema; the next opening tries again.
      await this.changes.run(async () => {
        if (this.running?.link === link) await this.stopRunning();
      });
      throw error;
    }
  }

  /** Runs the database of another release channel for the length of the work. */
  visit(folder: string, work: (link: DatabaseLink) => Promise<void>): Promise<void> {
    return this.changes.run(async () => {
      const cluster = new Cluster(this.options.tools, folder);
      if (!cluster.exists) throw new Error("Base source introuvable");
      if (cluster.inUse) {
        throw new Error("Fermez l'autre version de Tolvo avant d'importer ses données.");
      }
      try {
        await work(await cluster.start(ports));
      } finally {
        await cluster.stop().catch(() => undefined);
      }
    });
  }

  remove(siren: string): Promise<void> {
    return this.changes.run(async () => {
      if (this.running?.siren === siren) await this.stopRunning();
      else await this.options.onClosed(siren);
      const cluster = this.cluster(siren);
      await cluster.stop().catch(() => undefined);
      await discardFolder(cluster.folder);
    });
  }

  private async startStopped(siren: string): Promise<PostgresDsn> {
    const { folders, resourceFolders, onHealth } = this.options;
    const cluster = this.cluster(siren);
    if (!cluster.exists) await cluster.create();
    try {
      // A slow disk may have kept the last stop from ending.
      await cluster.stop().catch(() => undefined);
      const link = await cluster.start(ports);
      const { port } = link;
      await prepareSchema(link, resourceFolders);
      await writeWorkSession(folders, siren, port);
      const health = new HealthWatch(link, { siren, port }, onHealth, this.options.healthTimes);
      this.running = { siren, cluster, link, health };
      return link.dsn;
    } catch (error) {
      await cluster.stop().catch(() => undefined);
      throw error;
    }
  }

  private async stopRunning(next?: string): Promise<void> {
    const { running } = this;
    if (!running) return;
    // From now on nothing begins on it.
    this.running = undefined;
    running.health.stop();
    await running.cluster.stop().catch(() => undefined);
    const { siren, link } = running;
    if (siren === next || this.closed) return;
    this.options.onHealth({ status: "closed", siren, port: link.port });
    await this.options.onClosed(siren, next);
  }

  /** Servers outlive an application that was killed. */
  private async stopAbandoned(): Promise<void> {
    if (this.abandonedStopped) return;
    const names = await readdir(this.options.folders.clusters).catch(() => []);
    const sirens = names.filter((name) => /^\d{9}$/.test(name));
    await Promise.all(
      sirens.map((siren) =>
        this.cluster(siren)
          .stop()
          .catch(() => undefined),
      ),
    );
    await removeDiscarded(this.options.folders.clusters);
    await removeDiscarded(this.options.folders.workingFolders);
    this.abandonedStopped = true;
  }

  private cluster(siren: string): Cluster {
    return new Cluster(this.options.tools, this.options.folders.cluster(siren));
  }
}

/** A server that was just killed can still be seen, and a slow one isn't restarted for one late answer. */
async function isAlive({ cluster, health }: Running): Promise<boolean> {
  if (!(await cluster.isServed())) return false;
  const { failing } = health;
  return (await health.probe()) || (!failing && (await cluster.isServed()));
}
