import { execFile } from "node:child_process";
import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { chmod, readdir, readFile, rm, rmdir, statfs, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { setInterval, setTimeout as wait } from "node:timers/promises";
import { promisify } from "node:util";
import { keepNames, makeFolder, renameWhenFree, writeWhole } from "../../../platform/files";
import { administrator, clientRules } from "./access";
import type { DatabaseLink } from "./database-link";
import { findFreePort, type PortRange } from "./port";
import { type PostgresTools, postgresVersion } from "./tools";

/** The administrator's, which only this application reads. The same name in every release channel. */
export const passwordFile = "tolvo-password";

// After a power cut the server first reads its log again, which a slow disk takes its time for.
const startLimit = 120_000;
const orderlyLimit = 10_000;

/** What the server says of files on which it will never start. */
const damage =
  /pg_control.*(No such file|read \d+ of)|WAL directory|checkpoint record|status of transaction/;

/** Without an address there is no port to try either. */
const unknownName = /could not translate host name/;
/** The lines that tell why it doesn't start. */
const signs = /(FATAL|PANIC): .*|[^:]*: No space left on device|could not translate host name.*/g;

/** The database files of one company, and the server that runs on them. */
export class Cluster {
  constructor(
    private readonly tools: PostgresTools,
    readonly folder: string,
  ) {}

  get exists(): boolean {
    return existsSync(join(this.folder, "PG_VERSION"));
  }

  /** A server runs on the files, or ended without a word. */
  get inUse(): boolean {
    return existsSync(this.lockFile);
  }

  private get lockFile(): string {
    return join(this.folder, "postmaster.pid");
  }

  /** An empty folder may stand in its place; anything more is somebody's data. */
  async refuseRemains(): Promise<void> {
    await rmdir(this.folder).catch((error: NodeJS.ErrnoException) => {
      if (error.code === "ENOENT") return;
      throw this.beyondRepair("incomplète");
    });
  }

  /** The files come to their place only when they are complete. */
  async create(): Promise<void> {
    const parent = dirname(this.folder);
    await makeFolder(parent);
    const prefix = `.init-${basename(this.folder)}-`;
    for (const name of (await readdir(parent)).filter((name) => name.startsWith(prefix))) {
      await rm(join(parent, name), { recursive: true, force: true }).catch(() => undefined);
    }
    await this.refuseRemains();
    const draft = join(parent, prefix + randomUUID());
    const password = randomUUID();
    // Begins as the draft does, so that the next attempt removes it too.
    const secret = `${draft}-password`;
    try {
      await writeWhole(secret, password, 0o600);
      await this.tools.run(
        "initdb",
        [
          ["--auth", "scram-sha-256"],
          ["--pgdata", draft],
          ["--encoding", "UTF8"],
          ["--pwfile", secret],
          ["--username", administrator],
        ].flat(),
        // Books that depend on a language of the system cannot be opened where it is missing, and
        // their indexes break when an update of the system sorts in another way.
        { timeLimit: startLimit, env: { LC_ALL: "C" } },
      );
      await writeWhole(join(draft, passwordFile), password, 0o600);
      await renameWhenFree(draft, this.folder);
      await keepNames(parent);
    } finally {
      await rm(secret, { force: true });
      await rm(draft, { recursive: true, force: true });
    }
  }

  /** Starts the server on the first port that it gets. */
  async start(
    ports: PortRange,
    options = "",
    first = ports.first,
    deadline = Date.now() + startLimit,
  ): Promise<DatabaseLink> {
    // Loaded while the server starts: at the application's start it would hold up the first window.
    const linking = import("./database-link");
    await this.checkVersion();
    // The server refuses a folder that others may read, as copies to a new computer often are.
    await chmod(this.folder, 0o700);
    const rules = join(this.folder, "pg_hba.conf");
    if ((await readFile(rules, "utf8")) !== clientRules)
      await writeWhole(rules, clientRules, 0o600);
    const port = await findFreePort(ports, first);
    // A log of its own for each start: `pg_ctl` only says that the reason stands there.
    const name = "start.log";
    const log = join(this.folder, name);
    await rm(log, { force: true });
    const watch = new AbortController();
    const former = await this.readLock();
    try {
      // It hands these paths to a shell, for which the user's folders may hold signs of its own.
      const paths = ["-D", basename(this.folder), "-l", join(basename(this.folder), name)];
      const started = this.tools.run(
        "pg_ctl",
        [...paths, "-o", `${options} -p ${port}`.trim(), "-w", "start"],
        {
          cwd: dirname(this.folder),
          timeLimit: startLimit,
          env: { PGCTLTIMEOUT: String(startLimit / 1000) },
        },
      );
      await Promise.race([started, this.becomeReady(former, watch.signal)]);
    } catch (error) {
      const told = await readFile(log, "utf8").catch(() => "");
      const reasons = told.match(signs) ?? [];
      // Another program was quicker to take the port.
      if (/PGSQL|TCP\/IP/.test(reasons.join()) && !unknownName.test(told)) {
        return this.start(ports, options, port + 1, deadline);
      }
      // Connections outlive a server that was killed, until their work is done.
      if (/pre-existing shared memory/.test(reasons.join()) && Date.now() < deadline) {
        await wait(200);
        return this.start(ports, options, port, deadline);
      }
      const reason = reasons.join("\n") || String(error);
      if (damage.test(reason)) throw this.beyondRepair("endommagée", reason);
      if (reasons.length > 0) throw new Error(reason);
      // On a full disk there is no log either.
      const { bavail, bsize } = await statfs(this.folder);
      throw bavail * bsize < 1_000_000 ? new Error("No space left on device") : error;
    } finally {
      watch.abort();
    }
    const password = await readFile(join(this.folder, passwordFile), "utf8");
    const { DatabaseLink } = await linking;
    const link = new DatabaseLink(this.tools, port, password.trim());
    await link.openAccess();
    return link;
  }

  /** `pg_ctl` looks ten times a second, and a company that opens waits for it. */
  private async becomeReady(formerLock: string | undefined, signal: AbortSignal): Promise<void> {
    for await (const _ of setInterval(5, undefined, { signal })) {
      const lock = await this.readLock();
      if (lock !== formerLock && lock?.split("\n")[7]?.trim() === "ready") return;
    }
  }

  private readLock(): Promise<string | undefined> {
    return readFile(this.lockFile, "utf8").catch(() => undefined);
  }

  private beyondRepair(state: string, reason = ""): Error {
    const advice = `La base de données de cette société est ${state}\u00a0: déplacez le dossier ${this.folder}, rouvrez la société, puis restaurez une sauvegarde.`;
    return new Error([advice, reason].filter(Boolean).join("\n"));
  }

  async stop(): Promise<void> {
    const lock = await this.readLock();
    if (lock === undefined) return;
    if (process.platform !== "win32" && !(await this.isServer(Number.parseInt(lock, 10)))) {
      // The number may be any other program's by now, which must not be ended. The rest of the lock
      // stays: by it a new server sees whether processes of the old one still write.
      return lock ? writeFile(this.lockFile, lock.replace(/^-?\d+/, noProcess)) : rm(this.lockFile);
    }
    const stop = (mode: "fast" | "immediate", timeLimit?: number) =>
      this.tools.run("pg_ctl", ["-D", this.folder, "-m", mode, "-w", "stop"], { timeLimit });
    // A server that is getting over the death of one of its processes never ends in order. Ending at once
    // loses nothing either: the next start reads its log.
    await stop("fast", orderlyLimit).catch(() => stop("immediate"));
  }

  /** Whether the server that was started last still runs. */
  async isServed(): Promise<boolean> {
    const pid = Number.parseInt((await this.readLock()) ?? "", 10);
    return process.platform === "win32" ? isRunning(pid) : this.isServer(pid);
  }

  private async isServer(pid: number): Promise<boolean> {
    const command = await commandOf(pid).catch(() => "");
    return command.includes("postgres") && command.includes(basename(this.folder));
  }

  private async checkVersion(): Promise<void> {
    const made = (await readFile(join(this.folder, "PG_VERSION"), "utf8")).trim();
    const [ours] = postgresVersion.split(".");
    if (made === ours) return;
    throw new Error(
      `La comptabilité de cette société est au format PostgreSQL ${made}, et cette version de Tolvo lit le format ${ours}. Ouvrez-la avec la version de Tolvo qui l’a créée, enregistrez une sauvegarde, puis restaurez-la ici.`,
    );
  }
}

/** Above every number that a system gives. */
const noProcess = "2147483647";

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

/** The program of a process with its arguments. */
async function commandOf(pid: number): Promise<string> {
  if (process.platform === "linux") return readFile(`/proc/${pid}/cmdline`, "utf8");
  const { stdout } = await promisify(execFile)("ps", ["-o", "command=", "-p", String(pid)]);
  return stdout;
}
