/*
 * Opens terminals in a distribution and translates paths between Windows and Linux.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { checkDistro, runWsl } from "./commands";

/** Opens a console window in a distribution, which outlives the application. */
export async function openWslTerminal(distro: string): Promise<void> {
  const args = ["/c", "start", "", "wsl.exe", "-d", checkDistro(distro)];
  const child = spawn("cmd.exe", args, { detached: true, stdio: "ignore" });
  // Waits for the launch itself, so a cmd.exe that cannot start rejects here.
  await once(child, "spawn");
  // Lets the application exit without waiting for this child.
  child.unref();
}

export async function convertWslPath(
  path: string,
  target: "windows" | "linux" | null,
): Promise<string> {
  if (process.platform !== "win32" || target === null) return path;
  const { stdout } = await runWsl(["wslpath", target === "windows" ? "-w" : "-u", path]);
  // With no output, the path comes back unchanged.
  return stdout.trim() || path;
}
