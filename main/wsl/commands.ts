import { spawn } from "node:child_process";
import { join } from "node:path";

export interface CommandResult {
  readonly code: number | null;
  readonly signal: string | null;
  readonly stdout: string;
  readonly stderr: string;
}

export interface CommandOptions {
  /** Ends the program when it is cancelled. */
  readonly signal?: AbortSignal;
  /** Milliseconds. */
  readonly timeLimit?: number;
}

const defaultLimit = 20_000;
/** Distributions are large, and the network may be slow. */
export const installLimit = 30 * 60_000;

export function runWithTimeout(
  program: string,
  args: readonly string[],
  { signal, timeLimit = defaultLimit }: CommandOptions = {},
): Promise<CommandResult> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      windowsHide: true,
      stdio: ["ignore", "pipe", "pipe"],
      signal,
    });
    const output = { stdout: [] as Buffer[], stderr: [] as Buffer[] };
    child.stdout.on("data", (chunk) => output.stdout.push(chunk));
    child.stderr.on("data", (chunk) => output.stderr.push(chunk));
    const timer = setTimeout(() => {
      child.kill("SIGKILL");
      reject(new Error(`${[program, ...args].join(" ")} timed out after ${timeLimit}ms`));
    }, timeLimit);
    child.once("error", (error) => {
      clearTimeout(timer);
      reject(error);
    });
    child.once("close", (code, signal) => {
      clearTimeout(timer);
      resolve({ code, signal, stdout: decode(output.stdout), stderr: decode(output.stderr) });
    });
  });
}

/** WSL speaks UTF-16, the programs inside a distribution UTF-8. */
function decode(chunks: readonly Buffer[]): string {
  const bytes = Buffer.concat(chunks);
  return bytes.toString(bytes.includes(0) ? "utf16le" : "utf8").replace(/^\uFEFF/, "");
}

export function runWsl(args: readonly string[], options?: CommandOptions): Promise<CommandResult> {
  return runWithTimeout("wsl", args, options);
}

/** The name reaches command interpreters, so it is held to what WSL itself accepts. */
export function checkDistro(name: unknown): string {
  if (typeof name === "string" && /^[A-Za-z0-9._][A-Za-z0-9._-]*$/.test(name)) return name;
  throw new Error("Invalid distro");
}

/** Arguments that run a command in a distribution, without a shell that would read it again. */
export function inDistro(distro: string, ...command: string[]): string[] {
  return ["-d", checkDistro(distro), "--exec", ...command];
}

export function runShell(
  distro: string,
  script: string,
  options?: CommandOptions,
): Promise<CommandResult> {
  return runWsl(inDistro(distro, "sh", "-lc", script), options);
}

export function quote(text: string): string {
  return `'${text.replaceAll("'", "'\\''")}'`;
}

/** What a failed command says of itself. */
export function failureOf({ stdout, stderr }: CommandResult, otherwise: string): string {
  return cleanText(stderr) || cleanText(stdout) || otherwise;
}

export function cleanText(text: string): string {
  return linesOf(text).join("\n");
}

/** The one value that a command prints; null when it prints none. */
export function printedValue({ stdout }: CommandResult): string | null {
  return linesOf(stdout)[0] ?? null;
}

export function linesOf(text: string): string[] {
  return text
    .split(/[\r\n]+/)
    .map((line) => line.trim())
    .filter(Boolean);
}

/** The full path: an installation must not run another program of that name. */
export function wslProgram(): string {
  return join(process.env.SystemRoot ?? "C:\\Windows", "System32", "wsl.exe");
}
