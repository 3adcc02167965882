import { spawn } from "node:child_process";
import { accessSync, constants, statSync } from "node:fs";
import { delimiter, isAbsolute, join } from "node:path";
import { userEnvironment } from "./user-environment";

interface ProgramResult {
  /** Null when the program could not be started or was ended by a signal. */
  readonly code: number | null;
  readonly output: string;
  readonly errors: string;
}

/** Runs a program with its arguments as they are: no shell ever reads them. */
export function runProgram(
  program: string,
  args: readonly string[],
  options: { input?: string; timeout?: number; signal?: AbortSignal } = {},
): Promise<ProgramResult> {
  return new Promise((resolve) => {
    const { timeout, signal } = options;
    const env = userEnvironment();
    const child = spawn(program, args, { env, timeout, signal, windowsHide: true });
    const output: Buffer[] = [];
    const errors: Buffer[] = [];
    child.stdout.on("data", (chunk: Buffer) => output.push(chunk));
    child.stderr.on("data", (chunk: Buffer) => errors.push(chunk));
    // A program may end without reading its input.
    child.stdin.on("error", () => {});
    child.stdin.end(options.input);
    const finish = (code: number | null, failure = "") =>
      resolve({
        code,
        output: Buffer.concat(output).toString("utf8"),
        errors: failure || Buffer.concat(errors).toString("utf8"),
      });
    child.on("error", (error) => finish(null, error.message));
    child.on("close", (code) => finish(code));
  });
}

/** Starts a program that outlives this one; what becomes of it is not followed. */
export function startProgram(program: string, args: readonly string[]): void {
  const env = userEnvironment();
  const child = spawn(program, args, { env, detached: true, stdio: "ignore", windowsHide: true });
  child.on("error", () => {});
  child.unref();
}

/** The first of the programs that is there, by absolute path or by name in `PATH`. */
export function findProgram(candidates: readonly string[]): string | undefined {
  const folders = (process.env.PATH ?? "").split(delimiter).filter(Boolean);
  for (const candidate of candidates) {
    const paths = isAbsolute(candidate) ? [candidate] : folders.map((dir) => join(dir, candidate));
    const found = paths.find(isProgram);
    if (found) return found;
  }
  return undefined;
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
