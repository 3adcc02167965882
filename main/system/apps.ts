import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { Platform, SystemServices } from "../../platform/shell/shell";

/** Only macOS can tell beforehand; elsewhere opening shows it. */
export async function checkAppExists(name: string, platform: Platform): Promise<boolean> {
  if (platform !== "macos") return true;
  const folders = ["/Applications", "/System/Applications"];
  if (process.env.HOME) folders.push(join(process.env.HOME, "Applications"));
  if (folders.some((folder) => existsSync(join(folder, `${name}.app`)))) return true;
  return run("which", [name]).then(
    () => true,
    () => false,
  );
}

/** Opens a path as the system would, or with a program; the program's end is awaited. */
export async function openPath(
  path: string,
  application: string | undefined,
  platform: Platform,
  system: SystemServices,
): Promise<string | undefined> {
  if (!application) return system.openPath(path);
  if (platform === "macos") await run("open", ["-a", application, path]);
  else await run(application, [path]);
  return undefined;
}

/** Resolves when the program has ended well. */
function run(program: string, args: string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: "ignore", windowsHide: true });
    child.on("error", reject);
    child.on("exit", (code, signal) => {
      if (code === 0) resolve();
      else reject(new Error(`${program} ended with ${signal ?? `code ${code}`}`));
    });
  });
}
