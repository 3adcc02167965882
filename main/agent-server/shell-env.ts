import { spawn } from "node:child_process";
import { userInfo } from "node:os";
import { log } from "../logs/logger";

type ProbeResult =
  | { readonly kind: "loaded"; readonly env: Record<string, string> }
  | { readonly kind: "timeout" }
  | { readonly kind: "unavailable" };

const timeLimit = 5_000;

export function userShell(): string {
  if (process.env.SHELL) return process.env.SHELL;
  try {
    const { shell } = userInfo();
    if (shell && shell !== "unknown") return shell;
  } catch {
    // Containers run programs under numbers that have no account.
  }
  return "/bin/sh";
}

/**
 * The variables that the user's login shell sets, where provider keys and program folders often
 * stand; an application started from the desktop has none of them.
 */
export async function loadShellEnv(
  shell: string,
  limit = timeLimit,
): Promise<Record<string, string> | undefined> {
  if (/(^|[/\\])nu(\.exe)?$/i.test(shell)) {
    log.info(`[server] Skipping shell env probe for nushell: ${shell}`);
    return undefined;
  }
  for (const flags of ["-il", "-l"]) {
    const result = await probeShellEnv(shell, flags, limit);
    if (result.kind === "loaded") {
      const count = Object.keys(result.env).length;
      log.info(`[server] Loaded shell environment with ${flags} (${count} vars)`);
      return result.env;
    }
    if (result.kind === "timeout" && flags === "-il") {
      log.info(`[server] Interactive shell env probe timed out: ${shell}`);
      return undefined;
    }
  }
  log.info(`[server] Falling back to app environment: ${shell}`);
  return undefined;
}

function probeShellEnv(shell: string, flags: string, limit: number): Promise<ProbeResult> {
  return new Promise((resolve) => {
    const child = spawn(shell, [flags, "-c", "env -0"], {
      stdio: ["ignore", "pipe", "ignore"],
      windowsHide: true,
      // An interactive shell without a terminal of its own may stop the one that we run in.
      detached: true,
    });
    const chunks: Buffer[] = [];
    const settle = (result: ProbeResult) => {
      clearTimeout(timer);
      child.stdout.destroy();
      resolve(result);
    };
    const finish = (code: number | null) => {
      if (code !== 0) {
        log.warn(`[server] Shell env probe exited with non-zero status for ${shell} ${flags}`);
        return settle({ kind: "unavailable" });
      }
      const env = parseEnv(Buffer.concat(chunks).toString("utf8"));
      if (Object.keys(env).length > 0) return settle({ kind: "loaded", env });
      log.warn(`[server] Shell env probe returned empty env for ${shell} ${flags}`);
      settle({ kind: "unavailable" });
    };
    const timer = setTimeout(() => {
      // A program that the profile left behind may hold the output open: all was said before.
      const { exitCode, signalCode } = child;
      if (exitCode !== null || signalCode !== null) return finish(exitCode);
      // Its group: what the profile started would live on.
      if (child.pid) process.kill(-child.pid, "SIGKILL");
      settle({ kind: "timeout" });
    }, limit);
    child.stdout.on("data", (chunk: Buffer) => chunks.push(chunk));
    child.on("error", (error) => {
      child.removeAllListeners("close");
      log.warn(`[server] Shell env probe failed for ${shell} ${flags}: ${error.message}`);
      settle({ kind: "unavailable" });
    });
    child.on("close", finish);
  });
}

function parseEnv(output: string): Record<string, string> {
  const env: Record<string, string> = {};
  for (const item of output.split("\0")) {
    const equals = item.indexOf("=");
    if (equals > 0) env[item.slice(0, equals)] = item.slice(equals + 1);
  }
  return env;
}
