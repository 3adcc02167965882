/*
 * Runs the WSL command line to learn what this machine has and to install more, turning printed
 * text into typed results. The two probes report a failed or missing program as a value, while the
 * list functions throw, so callers handle them differently. Commands go through the runners of the
 * commands module, which pass the caller's cancel signal on to the child process.
 */
import type { DistroProbe, InstalledDistro, OnlineDistro, WslRuntime } from "../../bridge/wsl";
import {
  type CommandOptions,
  type CommandResult,
  checkDistro,
  cleanText,
  failureOf,
  inDistro,
  installLimit,
  linesOf,
  printedValue,
  runShell,
  runWithTimeout,
  runWsl,
  wslProgram,
} from "./commands";

export async function probeWslRuntime(options: CommandOptions): Promise<WslRuntime> {
  // A program that cannot start, or runs out of time, becomes a result with code 1 here, so its
  // message ends up in the error field instead of rejecting.
  const result = await runWsl(["--version"], options).catch(notStarted(options));
  return result.code === 0
    ? { available: true, version: printedValue(result), error: null }
    : { available: false, version: null, error: failureOf(result, "WSL is unavailable") };
}

export async function listInstalledDistros(options: CommandOptions): Promise<InstalledDistro[]> {
  const result = await runWsl(["--list", "--verbose"], options);
  if (result.code !== 0) {
    throw new Error(failureOf(result, "Failed to list installed WSL distros"));
  }
  return parseInstalled(result.stdout);
}

export async function listOnlineDistros(options: CommandOptions): Promise<OnlineDistro[]> {
  const result = await runWsl(["--list", "--online"], options);
  if (result.code !== 0) throw new Error(failureOf(result, "Failed to list online WSL distros"));
  return parseOnline(result.stdout);
}

/** Headings and states come in the user's language; the shape of the lines is always the same. */
export function parseInstalled(output: string): InstalledDistro[] {
  return linesOf(output).flatMap((line) => {
    // A heading does not end in digits, so it fails the match and is dropped. "* Ubuntu Running 2"
    // gives the mark "*", the name "Ubuntu", the state "Running" and version 2; the lazy state
    // group also allows states of several words.
    const [, mark, name, state, version] = /^(\*?)\s*(\S+)\s+(.+?)\s+(\d+)$/.exec(line) ?? [];
    if (!name || !state) return [];
    return [{ name, state, version: Number(version), isDefault: mark === "*" }];
  });
}

export function parseOnline(output: string): OnlineDistro[] {
  const rows = linesOf(output).flatMap((line) => {
    // Two spaces or more must follow the first word, which leaves out sentences of introduction.
    const [, name, label] = /^\*?\s*(\S+)\s{2,}(\S.*)$/.exec(line) ?? [];
    return name && label ? [{ name, label }] : [];
  });
  // The column headings have the same shape as a row and come first, so the first match is
  // dropped. With no matches the result stays empty.
  return rows.slice(1);
}

/** Windows asks the user for the rights that this needs. */
export function installWslRuntime(options: CommandOptions): Promise<CommandResult> {
  // Start-Process returns at once and hides the exit code by default; waiting for the process and
  // passing its code on lets the caller tell success from failure.
  const command = `$process = Start-Process -FilePath '${wslProgram()}' -Verb RunAs -Wait -PassThru \
-ArgumentList '--install', '--no-distribution'; exit $process.ExitCode`;
  const args = ["-NoProfile", "-NonInteractive", "-ExecutionPolicy", "Bypass", "-Command", command];
  // The longer limit comes after the spread, so it wins over a limit in the options.
  return runWithTimeout("powershell.exe", args, { ...options, timeLimit: installLimit });
}

export function installDistroCommand(
  distro: string,
  options: CommandOptions,
): Promise<CommandResult> {
  const args = ["--install", "-d", checkDistro(distro), "--web-download", "--no-launch"];
  return runWithTimeout(wslProgram(), args, { ...options, timeLimit: installLimit });
}

export async function probeDistro(name: string, options: CommandOptions): Promise<DistroProbe> {
  const result = await runWsl(inDistro(name, "/bin/true"), options).catch(notStarted(options));
  if (result.code !== 0) {
    const error = failureOf(result, "Cannot execute commands in distro");
    return { name, canExecute: false, hasBash: false, hasCurl: false, error };
  }
  const has = async (program: string) => {
    // Both branches print a word, so a missing program is an answer and not a failed command.
    const script = `command -v ${program} >/dev/null && printf yes || printf no`;
    const { code, stdout } = await runShell(name, script, options);
    return code === 0 && cleanText(stdout) === "yes";
  };
  const [hasBash, hasCurl] = await Promise.all([has("bash"), has("curl")]);
  return { name, canExecute: true, hasBash, hasCurl, error: null };
}

/** A program that is missing counts as one that failed, but a cancelled one as cancelled. */
function notStarted({ signal }: CommandOptions) {
  return (error: Error): CommandResult => {
    // Rethrowing the abort reason keeps a cancelled probe from being reported as a broken
    // distribution.
    signal?.throwIfAborted();
    return { code: 1, signal: null, stdout: "", stderr: error.message };
  };
}
