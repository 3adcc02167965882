/*
 * Keeps one state object for WSL and sends it whole to subscribers after each change. Work that a
 * user asks for runs as a job that a newer job cancels, and its result is merged into the state
 * when it ends. Servers live beside the jobs: each start takes a new generation number, and a
 * start that finds its number outdated stops what it launched. The list of servers is also kept in
 * the settings, from which initialize restores it, while runtimes and handles exist in memory
 * only.
 */
import type {
  WslJob,
  WslServer,
  WslServerEvent,
  WslServerRuntime,
  WslServerState,
} from "../../bridge/wsl";
import type { Logger } from "../logs/logger";
import type { SettingsStore } from "../settings/stores";
import { type CommandOptions, failureOf } from "./commands";
import {
  installDistroCommand,
  installWslRuntime,
  listInstalledDistros,
  listOnlineDistros,
  probeDistro,
  probeWslRuntime,
} from "./distros";
import { checkFerrolin, installFerrolinCommand } from "./ferrolin";
import type { WslServerHandle } from "./server";
import { readServers, storeServers } from "./stored-servers";

interface WslManagerOptions {
  /** The application's version, which the agent servers should have too. */
  readonly expectedVersion: string;
  /**
   * Resolves once the server is ready for use, and rejects when it could not be started.
   */
  readonly startServer: (distro: string) => Promise<WslServerHandle>;
  readonly settings: () => SettingsStore;
  readonly log: Logger;
}

/**
 * The conditional type applies Omit to each member of the union in turn. A plain Omit over the
 * union would keep only the fields that all jobs share and lose distro.
 */
type JobName = WslJob extends infer Job
  ? Job extends WslJob
    ? Omit<Job, "startedAt">
    : never
  : never;

export const emptyState: WslServerState = {
  runtime: null,
  installed: [],
  online: [],
  distroProbes: {},
  ferrolinChecks: {},
  pendingRestart: false,
  servers: [],
  job: null,
};

/** The agent servers that the user runs inside WSL distributions. */
export class WslServerManager {
  /**
   * Replaced and not changed in place, so a state already handed out stays as it was.
   */
  private state = emptyState;
  private readonly listeners = new Set<(event: WslServerEvent) => void>();
  /**
   * Holds servers that became ready, by server id. An entry leaves the map before its process is
   * stopped, which is how the exit listener tells a wanted stop from a crash.
   */
  private readonly handles = new Map<string, WslServerHandle>();
  /** Only the newest start of a server counts. */
  private readonly generations = new Map<string, number>();
  /**
   * The controller of the newest job; its identity shows whether a job that ends is still the
   * current one.
   */
  private job: AbortController | undefined;

  constructor(private readonly options: WslManagerOptions) {}

  getState(): WslServerState {
    return this.state;
  }

  /**
   * Sends later changes only; a caller that needs the present state reads it with getState.
   */
  subscribe(listener: (event: WslServerEvent) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /** Starts the servers of earlier runs, without waiting for them. */
  initialize(): void {
    const stored = readServers(this.options.settings());
    // Runtimes already known are carried over by id, so reading the settings again does not reset
    // them.
    const known = new Map(this.state.servers.map(({ config, runtime }) => [config.id, runtime]));
    this.update({
      servers: stored.map((config) => ({
        config,
        runtime: known.get(config.id) ?? { kind: "stopped" },
      })),
    });
    // Neither promise needs a handler: both methods catch failures of their work, one logging them
    // and the other also putting them in the state.
    for (const { id, distro } of stored) {
      void this.checkInBackground(distro);
      void this.startServer(id);
    }
  }

  probeRuntime(): Promise<void> {
    return this.run({ kind: "runtime" }, async (options) => {
      const runtime = await probeWslRuntime(options);
      // A restart stays pending only until WSL answers: true with an available runtime becomes
      // false, and false never becomes true here.
      return { runtime, pendingRestart: this.state.pendingRestart && !runtime.available };
    });
  }

  refreshDistros(): Promise<void> {
    return this.run({ kind: "distros" }, readLists);
  }

  installWsl(): Promise<void> {
    return this.run({ kind: "install-wsl" }, async (options) => {
      const result = await installWslRuntime(options);
      if (result.code !== 0) throw new Error(failureOf(result, "WSL installation failed"));
      const runtime = await probeWslRuntime(options);
      // What has just been installed and still does not answer waits for Windows.
      return { runtime, pendingRestart: !runtime.available };
    });
  }

  installDistro(distro: string): Promise<void> {
    return this.run({ kind: "install-distro", distro }, async (options) => {
      const result = await installDistroCommand(distro, options);
      if (result.code !== 0) {
        throw new Error(failureOf(result, `Failed to install distro: ${distro}`));
      }
      // Both the lists and the probe are read anew, since the installation changes each of them.
      // The other probes are spread in after the wait, so entries changed meanwhile are kept.
      const [lists, probe] = await Promise.all([readLists(options), probeDistro(distro, options)]);
      return { ...lists, distroProbes: { ...this.state.distroProbes, [distro]: probe } };
    });
  }

  probeDistro(distro: string): Promise<void> {
    return this.run({ kind: "probe-distro", distro }, async (options) => {
      const probe = await probeDistro(distro, options);
      return { distroProbes: { ...this.state.distroProbes, [distro]: probe } };
    });
  }

  probeFerrolin(distro: string): Promise<void> {
    return this.run({ kind: "probe-ferrolin", distro }, (options) => this.check(distro, options));
  }

  installFerrolin(distro: string): Promise<void> {
    return this.run({ kind: "install-ferrolin", distro }, async (options) => {
      const { expectedVersion, log } = this.options;
      const result = await installFerrolinCommand(expectedVersion, distro, options);
      if (result.code !== 0) throw new Error(failureOf(result, "Ferrolin installation failed"));
      const checked = await this.check(distro, options);
      // Published before the restart below, so that pages see the new version while the server is
      // still starting.
      this.update(checked);
      const { version } = checked.ferrolinChecks[distro] ?? {};
      // A different version is logged but does not fail the job.
      if (version !== expectedVersion) {
        log.warn("wsl ferrolin version differs", { distro, version, expectedVersion });
      }
      const server = this.state.servers.find(({ config }) => config.distro === distro);
      // startServer stops the running process first, so the server comes back on the newly
      // installed program.
      if (server) await this.startServer(server.config.id);
      // The check was merged above already, so nothing is left for run to merge.
      return {};
    });
  }

  addServer(distro: string): WslServer {
    // The id follows from the name, as in "wsl:Ubuntu", which makes a second server for the same
    // distribution a duplicate.
    const config = { id: `wsl:${distro}`, distro };
    if (this.find(config.id)) throw new Error(`${distro} is already added`);
    const settings = this.options.settings();
    storeServers(settings, [...readServers(settings), config]);
    // The entry must be in the state before startServer is called, because that looks the
    // distribution up there and returns quietly when it finds none.
    this.update({ servers: [...this.state.servers, { config, runtime: { kind: "starting" } }] });
    void this.startServer(config.id);
    return config;
  }

  removeServer(id: string): void {
    // Read first, since the entry is gone from the state by the time the probes are cleared.
    const distro = this.find(id)?.config.distro;
    // Outdates a start still in progress; when its handle arrives, startServer stops it.
    this.nextGeneration(id);
    this.stop(id);
    const settings = this.options.settings();
    storeServers(
      settings,
      readServers(settings).filter((server) => server.id !== id),
    );
    this.update({
      servers: this.state.servers.filter(({ config }) => config.id !== id),
      distroProbes: without(this.state.distroProbes, distro),
      ferrolinChecks: without(this.state.ferrolinChecks, distro),
    });
  }

  /** Ends when the server answers or has failed, which its state tells. */
  async startServer(id: string): Promise<void> {
    const distro = this.find(id)?.config.distro;
    if (!distro) return;
    const { log } = this.options;
    // Taken before the old process is stopped and before any wait. If start 1 is still waiting
    // when start 2 begins, the number goes from 1 to 2, and start 1 no longer counts.
    const generation = this.nextGeneration(id);
    const isCurrent = () => this.generations.get(id) === generation && !!this.find(id);
    this.stop(id);
    this.setRuntime(id, { kind: "starting" });
    log.info("wsl sidecar starting", { distro });
    try {
      const handle = await this.options.startServer(distro);
      // Started too late: newer work owns this id, or the server was removed. The process has to
      // be stopped here because no map entry refers to it.
      if (!isCurrent()) return handle.listener.stop();
      const { url, username, password } = handle;
      this.handles.set(id, handle);
      this.setRuntime(id, { kind: "ready", url, username, password });
      handle.listener.onExit((code, signal) => {
        // A stopped or replaced server is no longer in the map under this handle, so its exit must
        // not mark the current one as failed.
        if (this.handles.get(id) !== handle) return;
        this.handles.delete(id);
        const message = `WSL server exited after startup (code=${code} signal=${signal})`;
        this.setRuntime(id, { kind: "failed", message });
        log.warn("wsl sidecar exited", { distro, code, signal });
      });
      // Checked again because the server's start shows that the program can run, and an earlier
      // check may be out of date.
      void this.checkInBackground(distro);
      log.info("wsl sidecar ready", { distro, url });
    } catch (error) {
      // The failure of an outdated start is dropped, or it would overwrite the state of the newer
      // one.
      if (!isCurrent()) return;
      const message = error instanceof Error ? error.message : String(error);
      this.setRuntime(id, { kind: "failed", message });
      log.error("wsl sidecar failed to start", { distro, error });
    }
  }

  stopAll(): void {
    // Done for listed servers without a handle too, so that starts still in progress stop their
    // process on arrival.
    for (const { config } of this.state.servers) this.nextGeneration(config.id);
    // The keys are copied first because stop deletes from the map.
    for (const id of [...this.handles.keys()]) this.stop(id);
  }

  /** One job at a time; a new one cancels what still runs. */
  private async run(
    name: JobName,
    work: (options: CommandOptions) => Promise<Partial<WslServerState>>,
  ): Promise<void> {
    this.job?.abort();
    const job = new AbortController();
    this.job = job;
    this.update({ job: { ...name, startedAt: Date.now() } });
    try {
      const change = await work({ signal: job.signal });
      if (!job.signal.aborted) this.update(change);
    } catch (error) {
      // A cancelled job ends quietly whatever it threw, so its caller sees a normal return; only
      // the current job's errors reach the caller.
      if (!job.signal.aborted) throw error;
    } finally {
      // When job B has replaced job A, A still passes through here, and must not clear B from the
      // state.
      if (this.job === job) {
        this.job = undefined;
        this.update({ job: null });
      }
    }
  }

  private async check(distro: string, options?: CommandOptions) {
    const check = await checkFerrolin(distro, this.options.expectedVersion, options);
    return { ferrolinChecks: { ...this.state.ferrolinChecks, [distro]: check } };
  }

  private async checkInBackground(distro: string): Promise<void> {
    try {
      const change = await this.check(distro);
      // The server may have been removed during the check, and its result would then bring back an
      // entry that removeServer cleared.
      const isListed = this.state.servers.some(({ config }) => config.distro === distro);
      if (isListed) this.update(change);
    } catch (error) {
      this.options.log.warn("wsl ferrolin check failed", { distro, error });
    }
  }

  private find(id: string) {
    return this.state.servers.find(({ config }) => config.id === id);
  }

  private nextGeneration(id: string): number {
    const next = (this.generations.get(id) ?? 0) + 1;
    this.generations.set(id, next);
    return next;
  }

  /**
   * Does nothing for an id without a handle, so callers need not check first.
   */
  private stop(id: string): void {
    const handle = this.handles.get(id);
    this.handles.delete(id);
    handle?.listener.stop();
  }

  private setRuntime(id: string, runtime: WslServerRuntime): void {
    this.update({
      servers: this.state.servers.map((server) =>
        server.config.id === id ? { ...server, runtime } : server,
      ),
    });
  }

  private update(change: Partial<WslServerState>): void {
    // The merge is shallow: a change to a nested record must carry the entries that should remain.
    this.state = { ...this.state, ...change };
    for (const listener of this.listeners) listener({ type: "state", state: this.state });
  }
}

async function readLists(options: CommandOptions) {
  const [installed, online] = await Promise.all([
    listInstalledDistros(options),
    listOnlineDistros(options),
  ]);
  return { installed, online };
}

function without<Value>(
  entries: Readonly<Record<string, Value>>,
  name: string | undefined,
): Readonly<Record<string, Value>> {
  // An undefined name matches no key, so the copy then keeps all entries.
  return Object.fromEntries(Object.entries(entries).filter(([key]) => key !== name));
}
