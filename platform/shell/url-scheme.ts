import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { startCommand } from "./lifecycle";
import { runProgram } from "./programs";
import { userEnvironment } from "./user-environment";

/** Makes this application the user's handler for links of a scheme; they come as start arguments. */
export async function registerUrlScheme(scheme: string, name: string): Promise<void> {
  const command = startCommand();
  if (process.platform === "linux") await registerDesktopEntry(scheme, name, command);
  if (process.platform === "win32") await registerInRegistry(scheme, name, command);
}

async function registerDesktopEntry(scheme: string, name: string, command: string[]) {
  const folder = join(
    userEnvironment().XDG_DATA_HOME || join(homedir(), ".local", "share"),
    "applications",
  );
  const starter = process.env.TOLVO_STARTER;
  // Installed, it is found in the menu of applications too.
  const file = starter
    ? `${name.toLowerCase().replaceAll(" ", "-")}.desktop`
    : `${scheme}-url-handler.desktop`;
  const place = starter
    ? [
        `Icon=${join(dirname(starter), "tolvo.svg")}`,
        `StartupWMClass=${name}`,
        "Categories=Office;Finance;",
      ]
    : ["NoDisplay=true"];
  const entry = [
    "[Desktop Entry]",
    "Type=Application",
    `Name=${name}`,
    `Exec=${command.map(desktopArgument).join(" ")} %u`,
    ...place,
    `MimeType=x-scheme-handler/${scheme};`,
    "",
  ].join("\n");
  if (readText(join(folder, file)) === entry) return;
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, file), entry);
  await runProgram("xdg-mime", ["default", file, `x-scheme-handler/${scheme}`]);
}

/** Quoting rules of desktop entries: the entry's own escapes lie over those of the command line. */
export function desktopArgument(text: string): string {
  // Where no desktop runs, links are opened by a script that knows no quotes.
  if (/^[\w./-]+$/.test(text)) return text;
  const quoted = text.replaceAll(/["`$\\]/g, "\\$&").replaceAll("%", "%%");
  return `"${quoted.replaceAll("\\", "\\\\")}"`;
}

function readText(path: string): string | null {
  try {
    return readFileSync(path, "utf8");
  } catch {
    return null;
  }
}

async function registerInRegistry(scheme: string, name: string, command: string[]) {
  const key = `HKCU\\Software\\Classes\\${scheme}`;
  const line = `${command.map((part) => `"${part}"`).join(" ")} "%1"`;
  const add = (...args: string[]) => runProgram("reg", ["add", ...args, "/f"]);
  await add(key, "/ve", "/d", `URL:${name}`);
  await add(key, "/v", "URL Protocol", "/d", "");
  await add(`${key}\\shell\\open\\command`, "/ve", "/d", line);
}
