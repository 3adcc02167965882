import { readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";

/** Parent of the per-user application folders, where each system has it. */
export function appDataFolder(): string {
  const { APPDATA, XDG_CONFIG_HOME } = process.env;
  if (process.platform === "win32") return APPDATA || join(homedir(), "AppData", "Roaming");
  if (process.platform === "darwin") return join(homedir(), "Library", "Application Support");
  return XDG_CONFIG_HOME || join(homedir(), ".config");
}

/** Linux desktops translate the folder's name and note it in a file of shell settings. */
export function downloadsFolder(): string {
  const usual = join(homedir(), "Downloads");
  if (process.platform !== "linux") return usual;
  try {
    const settings = readFileSync(
      join(process.env.XDG_CONFIG_HOME || join(homedir(), ".config"), "user-dirs.dirs"),
      "utf8",
    );
    const named = /^XDG_DOWNLOAD_DIR="(.+)"$/m.exec(settings)?.[1];
    return named?.replace(/^\$HOME/, homedir()) ?? usual;
  } catch {
    return usual;
  }
}
