import { appendFileSync, mkdirSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";

export interface Log {
  /** `details` are names and numbers, never what a user or a company wrote. */
  info(event: string, details?: Record<string, string | number | undefined>): void;
  failure(event: string, error: unknown): void;
}

const kept = 10;

/** One file for each start. The support archive takes them along. */
export function openLog(folder: string): Log {
  quietly(() => prepare(folder));
  const file = join(folder, `${new Date().toISOString().replace(/[:.]/g, "-")}.log`);
  const write = (line: string) =>
    quietly(() => appendFileSync(file, `${new Date().toISOString()} ${line}\n`));
  return {
    info: (event, details = {}) =>
      write(
        [event, ...Object.entries(details).map(([name, value]) => `${name}=${value}`)].join(" "),
      ),
    failure: (event, error) => write(`${event}: ${describe(error)}`),
  };
}

function prepare(folder: string): void {
  // Conversations lie beside it, which are nobody else's business on a shared machine.
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const old = readdirSync(folder).filter((name) => name.endsWith(".log"));
  for (const name of old.sort().slice(0, Math.max(0, old.length - kept + 1))) {
    rmSync(join(folder, name), { force: true });
  }
}

/** A full disk must not stop the work that was to be noted. */
function quietly(write: () => void): void {
  try {
    write();
  } catch {}
}

/** Without its message, which may hold an address, a key or part of a text. */
function describe(error: unknown): string {
  if (!(error instanceof Error)) return typeof error;
  const code = "code" in error ? ` ${error.code}` : "";
  const frames = error.stack?.split("\n").filter((line) => /^\s+at /.test(line)) ?? [];
  return [`${error.name}${code}`, ...frames].join("\n");
}
