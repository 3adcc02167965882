/*
 * Starts the agent server as a utility process, waits until it says that it listens, and returns a
 * handle to stop it, follow its health and send it variables. The exit code is kept in one shared
 * object, which the other steps read to learn whether the process still runs. Health is asked for
 * in the background after the start, so a caller holds the handle before the server has answered a
 * check.
 */
import { setTimeout as wait } from "node:timers/promises";
import type { ShellApp, UtilityProcess } from "../../platform/shell/shell";
import { isFromSidecar, type ToSidecar } from "../sidecar/messages";
import { probeServerHealth } from "./health";

const serviceName = "Tolvo sidecar";

export interface SidecarTimes {
  /** Begins anew with each report of progress. */
  readonly ready: number;
  /**
   * Milliseconds that the process has to end by itself before it is killed.
   */
  readonly stopGrace: number;
  readonly healthInterval: number;
}

const usualTimes: SidecarTimes = { ready: 60_000, stopGrace: 6_000, healthInterval: 100 };

export interface SidecarOptions {
  readonly script: string;
  readonly hostname: string;
  readonly port: number;
  readonly password: string;
  readonly userDataPath: string;
  readonly needsMigration: boolean;
  readonly env: Record<string, string>;
  /**
   * Called only while the start is pending, since listening for messages ends with it.
   */
  readonly onSqliteProgress: (progress: unknown) => void;
  readonly onStdout: (text: string) => void;
  /**
   * Also hears of process errors and of exits with a code other than 0.
   */
  readonly onStderr: (text: string) => void;
  readonly onExit: (code: number) => void;
  readonly times?: SidecarTimes;
}

/** The running agent server. */
export interface SidecarHandle {
  readonly listener: { stop(): Promise<void> };
  /** Settles when the server first answers its health check, or has gone before. */
  readonly health: { readonly wait: Promise<void> };
  /** Settles when its process has ended, whatever ended it. */
  readonly exit: Promise<number>;
  /** Adds variables to its environment. */
  tell(variables: Readonly<Record<string, string>>): void;
}

/** Starts the agent server in a process of its own; resolves once it listens. */
export async function spawnSidecar(
  app: Pick<ShellApp, "spawnUtility">,
  options: SidecarOptions,
): Promise<SidecarHandle> {
  const { script, hostname, port, password, userDataPath, needsMigration, env } = options;
  const times = options.times ?? usualTimes;
  const sidecar = app.spawnUtility(script, { serviceName, cwd: userDataPath, env });
  const exit = watch(sidecar, options);
  const post = (message: ToSidecar) => sidecar.post(message);

  // Listens before the start message is posted, so that no answer can come too early.
  const ready = waitUntilReady(sidecar, exit, options, times.ready);
  post({ type: "start", hostname, port, password, userDataPath, needsMigration });
  try {
    await ready;
  } catch (error) {
    // After a reported error or a passed limit the process still runs and would be left behind;
    // after an early exit there is nothing to kill.
    if (exit.code === undefined) sidecar.kill();
    throw error;
  }

  let stopping: Promise<void> | undefined;
  const stop = async () => {
    if (exit.code !== undefined) return;
    post({ type: "stop" });
    const grace = new AbortController();
    await Promise.race([
      exit.promise,
      wait(times.stopGrace, undefined, { signal: grace.signal }).catch(() => {}),
    ]);
    // Ends the timer of a process that was quicker than its grace; left running, it would hold up
    // the end of this one. The catch above takes the rejection that this causes.
    grace.abort();
    if (exit.code === undefined) sidecar.kill();
  };

  const healthy = untilHealthy(`http://${hostname}:${port}`, password, exit, times.healthInterval);
  // Whoever asks for the health hears of a failure; nobody has to ask.
  healthy.catch(() => {});
  return {
    listener: {
      stop: () => {
        // Later calls get the first promise, so "stop" is posted once and the grace does not begin
        // anew.
        stopping ??= stop();
        return stopping;
      },
    },
    health: { wait: healthy },
    exit: exit.promise,
    tell: (variables) => post({ type: "environment", variables }),
  };
}

interface Exit {
  readonly promise: Promise<number>;
  /** Undefined while the process runs. */
  code: number | undefined;
}

function watch(sidecar: UtilityProcess, options: SidecarOptions): Exit {
  sidecar.onOutput((stream, text) => {
    (stream === "stdout" ? options.onStdout : options.onStderr)(text.trimEnd());
  });
  sidecar.onError((error) => options.onStderr(`utility process error: ${error.message}`));
  const exit: Exit = {
    code: undefined,
    promise: new Promise((resolve) => {
      sidecar.onExit((code, reason) => {
        // Set before anybody is told, so that whoever reacts to the exit finds the code.
        exit.code = code;
        if (code !== 0) {
          options.onStderr(`utility process gone reason=${reason} exitCode=${code}`);
        }
        options.onExit(code);
        resolve(code);
      });
    }),
  };
  return exit;
}

function waitUntilReady(
  sidecar: UtilityProcess,
  exit: Exit,
  { script, onSqliteProgress }: SidecarOptions,
  limit: number,
): Promise<void> {
  return new Promise((resolve, reject) => {
    // May be called again, as when the process exits long after it was ready: the promise keeps
    // its first outcome.
    const settle = (error?: Error) => {
      clearTimeout(timer);
      stopListening();
      if (error) reject(error);
      else resolve();
    };
    const timer = setTimeout(() => {
      settle(new Error(`Sidecar did not become ready within ${limit}ms: ${script}`));
    }, limit);
    const stopListening = sidecar.onMessage((message) => {
      if (!isFromSidecar(message)) return;
      if (message.type === "ready") settle();
      if (message.type === "error") {
        // The reported fields replace those of the new error, so a stack sent along tells where
        // the server failed.
        settle(Object.assign(new Error(message.error.message), message.error));
      }
      if (message.type === "sqlite") {
        timer.refresh();
        onSqliteProgress(message.progress);
      }
    });
    void exit.promise.then((code) => {
      settle(new Error(`Sidecar exited before ready with code ${code}`));
    });
  });
}

async function untilHealthy(
  url: string,
  password: string,
  exit: Exit,
  interval: number,
): Promise<void> {
  while (exit.code === undefined) {
    if (await probeServerHealth(url, password)) return;
    // An exit cuts the pause short, and the loop then ends with the error below.
    await Promise.race([exit.promise, wait(interval, undefined, { ref: false })]);
  }
  throw new Error(`Sidecar exited before health check passed with code ${exit.code}`);
}
