/*
 * Launches the agent server in a distribution through a bash that reads its start script from
 * standard input. The launch then races three outcomes: the server answers its health probe, the
 * process ends, or time runs out. Only the first yields a handle; the other two kill the process
 * and throw. The address, the password and the process belong together, as each call makes its own
 * set.
 */
import { spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { createInterface } from "node:readline";
import { setTimeout as pause } from "node:timers/promises";
import { probeServerHealth, serverUsername } from "../agent-server/health";
import { choosePort } from "../network/port";
import { inDistro, quote } from "./commands";
import { findFerrolin } from "./ferrolin";

export interface WslServerHandle {
  readonly listener: {
    stop(): void;
    /**
     * Calls the listener even when the process has already ended, since the exit is kept as a
     * promise.
     */
    onExit(listener: (code: number | null, signal: string | null) => void): void;
  };
  readonly url: string;
  readonly username: string;
  readonly password: string;
}

interface WslServerOptions {
  readonly packaged: boolean;
  readonly onLine?: (stream: "stdout" | "stderr", text: string) => void;
  /** Milliseconds until the server must answer. */
  readonly healthLimit?: number;
}

/**
 * How many of the latest output lines go into the error when the server ends early.
 */
const keptLines = 12;

/** Starts the agent server of a distribution and waits until it answers. */
export async function spawnWslServer(
  distro: string,
  { packaged, onLine, healthLimit = 30_000 }: WslServerOptions,
): Promise<WslServerHandle> {
  const program = await findFerrolin(distro);
  if (!program) throw new Error(`Ferrolin is not installed in ${distro}`);
  const port = await choosePort("");
  const password = randomUUID();
  const url = `http://127.0.0.1:${port}`;

  // With -s bash takes its commands from standard input, which lets the script stay out of the
  // argument list.
  const child = spawn("wsl", inDistro(distro, "bash", "-se"), { windowsHide: true });
  const lines: string[] = [];
  for (const stream of ["stdout", "stderr"] as const) {
    createInterface({ input: child[stream] }).on("line", (line) => {
      if (!line.trim()) return;
      lines.push(`[${stream}] ${line}`);
      // Drops the oldest lines: at 13 lines one is removed, and below 12 the negative count
      // removes none.
      lines.splice(0, lines.length - keptLines);
      onLine?.(stream, line);
    });
  }
  const exit = new Promise<{ code: number | null; signal: string | null }>((resolve, reject) => {
    child.once("error", reject);
    // The close event comes after the output streams have ended, unlike exit, so late output is
    // not cut off.
    child.once("close", (code, signal) => resolve({ code, signal }));
  });
  exit.catch(() => undefined);
  // Writing to a process that has died raises an error event, which would be thrown if nobody
  // listened; the exit promise reports the real cause.
  child.stdin.on("error", () => undefined);
  // The password travels here only, never on a command line.
  child.stdin.end(startScript({ program, port, password, packaged }));

  // Ends the polling and the time limit once the race is decided, as the losing promises would
  // otherwise run on.
  const waiting = new AbortController();
  try {
    await Promise.race([
      healthy(url, password, waiting.signal),
      exit.then(({ code, signal }) => {
        const reason = `WSL server exited before becoming healthy (code=${code} signal=${signal})`;
        throw new Error([reason, ...lines].join("\n"));
      }),
      pause(healthLimit, undefined, { signal: waiting.signal }).then(() => {
        throw new Error(`Sidecar for ${distro} health check timed out after ${healthLimit}ms`);
      }),
    ]);
  } catch (error) {
    child.kill();
    throw error;
  } finally {
    waiting.abort();
  }
  return {
    listener: {
      stop: () => void child.kill(),
      onExit: (listener) => void exit.then(({ code, signal }) => listener(code, signal)),
    },
    url,
    username: serverUsername,
    password,
  };
}

async function healthy(url: string, password: string, signal: AbortSignal): Promise<void> {
  // The signal takes effect in the pause, so a probe under way finishes first.
  while (!(await probeServerHealth(url, password))) await pause(100, undefined, { signal });
}

interface StartScript {
  readonly program: string;
  readonly port: number;
  readonly password: string;
  readonly packaged: boolean;
}

function startScript({ program, port, password, packaged }: StartScript): string {
  const level = packaged ? "WARN" : "INFO";
  // Filtering turns "/usr/bin:/mnt/c/Windows:/bin" into "/usr/bin:/bin"; sed removes the colon
  // left at the end. The final exec puts the server in the place of bash, so no shell remains
  // between it and WSL.
  return [
    "set -euo pipefail",
    'cd "$HOME" || cd /',
    // Programs of Windows must not be taken for those of the distribution.
    "PATH=$(printf '%s' \"$PATH\" | tr ':' '\\n' | grep -v '^/mnt/' | tr '\\n' ':' | sed 's/:$//')",
    "export PATH",
    "export WSLENV=",
    "export FERROLIN_EXPERIMENTAL_DISABLE_FILEWATCHER=true",
    "export FERROLIN_CLIENT=desktop",
    `export FERROLIN_SERVER_USERNAME=${quote(serverUsername)}`,
    `export FERROLIN_SERVER_PASSWORD=${quote(password)}`,
    'export XDG_STATE_HOME="$HOME/.local/state"',
    `exec ${quote(program)} --print-logs --log-level ${level} serve --hostname 0.0.0.0 --port ${port}`,
    "",
  ].join("\n");
}
