/*
 * Finds, checks and installs the agent server's program inside a distribution by running small
 * shell scripts there. A check first resolves the path, then asks that program for its version,
 * and folds both answers into one record. Installing is a separate step that reports only the
 * command's result, so the caller has to check again afterwards.
 */
import type { FerrolinCheck } from "../../bridge/wsl";
import { wslInstaller } from "../build-settings";
import {
  type CommandOptions,
  type CommandResult,
  inDistro,
  installLimit,
  printedValue,
  quote,
  runShell,
  runWithTimeout,
  wslProgram,
} from "./commands";

/**
 * The shell in the distribution expands $HOME, so this must stand in double quotes; quote() would
 * keep it literal.
 */
const program = "$HOME/.ferrolin/bin/ferrolin";

/** The agent server's program in a distribution; null when it is not installed. */
export async function findFerrolin(
  distro: string,
  options?: CommandOptions,
): Promise<string | null> {
  // Printing the path gives back its expanded form, which later commands can quote literally.
  // Nothing is printed when the file is missing or not executable, and that reads as null.
  const script = `if [ -x "${program}" ]; then printf '%s\\n' "${program}"; fi`;
  return printedValue(await runShell(distro, script, options));
}

async function readFerrolinVersion(
  path: string,
  distro: string,
  options?: CommandOptions,
): Promise<string | null> {
  // A program that fails still ends the script with success and usually no output, so the version
  // becomes null.
  return printedValue(
    await runShell(distro, `${quote(path)} --version 2>/dev/null || true`, options),
  );
}

export async function checkFerrolin(
  distro: string,
  expectedVersion: string,
  options?: CommandOptions,
): Promise<FerrolinCheck> {
  const resolvedPath = await findFerrolin(distro, options);
  const version = resolvedPath && (await readFerrolinVersion(resolvedPath, distro, options));
  const missing = resolvedPath
    ? "ferrolin is installed but could not run"
    : "ferrolin is not installed in this distro";
  // A null version leaves matchesDesktop null, meaning unknown, and not false. The comparison is
  // exact: "1.2.0" and "1.2.1" do not match.
  return {
    distro,
    resolvedPath,
    version,
    expectedVersion,
    matchesDesktop: version ? version === expectedVersion : null,
    error: version ? null : missing,
  };
}

/** Fetches the install script, runs it only when it is the known one, and removes it. */
export async function installFerrolinCommand(
  version: string,
  distro: string,
  options: CommandOptions,
): Promise<CommandResult> {
  const { address, sha256 } = wslInstaller;
  if (!address || !sha256) throw new Error("This build knows no agent server to install");
  // The order matters: with set -e a failed download or a checksum that differs ends the script
  // before the downloaded file is run, and the trap removes the file on either path.
  const script = [
    "set -euo pipefail",
    "script=$(mktemp)",
    `trap 'rm -f "$script"' EXIT`,
    `curl --fail --silent --show-error --location --proto '=https' --output "$script" ${quote(address)}`,
    `echo ${quote(sha256)}"  $script" | sha256sum --check --status`,
    `bash "$script" --version ${quote(version)}`,
  ].join("\n");
  const args = inDistro(distro, "bash", "-lc", script);
  return runWithTimeout(wslProgram(), args, { ...options, timeLimit: installLimit });
}
