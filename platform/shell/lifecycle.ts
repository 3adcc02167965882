import { spawn } from "node:child_process";
import { userEnvironment } from "./user-environment";

interface Lifecycle {
  readonly ending: boolean;
  onQuit(listener: () => Promise<void>): void;
  /** Closes the windows, runs all quit listeners, then ends the process; later calls join the first. */
  quit(code?: number): Promise<void>;
  /** Quits, then starts the application again, unless its user stays for what he hasn't saved. */
  relaunch(): Promise<void>;
}

/** Longer than any orderly stop of the services takes; after that an invisible process would stay. */
const QUIT_LIMIT = 60_000;

/** What starts this application: an installed one by the file that chooses among its versions. */
export function startCommand(): string[] {
  const starter = process.env.TOLVO_STARTER;
  if (starter) return [starter];
  return [process.execPath, ...process.execArgv, ...process.argv.slice(1, 2)];
}

interface LifecycleWindows {
  /** False when the user stays in one of them. */
  leave(): Promise<boolean>;
  /** Pages may save what was typed last: all that they need runs until then. */
  close(): Promise<void>;
}

/** One end for the application, whatever asks for it. */
export function createLifecycle(windows: LifecycleWindows): Lifecycle {
  const listeners: (() => Promise<void>)[] = [];
  let ending: Promise<void> | undefined;
  let restarts = false;

  const end = async (code: number) => {
    setTimeout(() => process.exit(code), QUIT_LIMIT).unref();
    await windows.close();
    await Promise.allSettled(listeners.map(async (listener) => listener()));
    process.exit(code);
  };
  const quit = (code = 0) => {
    ending ??= end(code);
    return ending;
  };

  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => quit());
  process.on("exit", () => {
    if (!restarts) return;
    // A link that opened this run has been followed.
    const own = process.argv.slice(2).filter((arg) => !/^[a-z]+:\/\//.test(arg));
    const [program = "", ...args] = [...startCommand(), ...own];
    spawn(program, args, { env: userEnvironment(), detached: true, stdio: "ignore" }).unref();
  });

  return {
    get ending() {
      return ending !== undefined;
    },
    onQuit: (listener) => {
      listeners.push(listener);
    },
    quit,
    async relaunch() {
      // Leaving the last window ends the application too.
      restarts = true;
      restarts = await windows.leave();
      if (restarts) await quit();
    },
  };
}
