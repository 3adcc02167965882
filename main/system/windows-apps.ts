/*
 * Finds the program behind a name, starting from the lines that `where` prints. The tries go from
 * the surest to the vaguest and the first result wins: a line that is an .exe, a program named in
 * a command file, an .exe with a similar name nearby, and at last the first line as it stands. The
 * machine is reached through ProgramFiles, so tests can bring their own.
 */
import { execFile } from "node:child_process";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { win32 } from "node:path";
import { promisify } from "node:util";

/** What the search asks of the machine. */
export interface ProgramFiles {
  /** Lines that the system's command finds for a name; rejects when it finds none. */
  where(name: string): Promise<string>;
  read(path: string): string;
  exists(path: string): boolean;
  list(folder: string): string[];
}

const machine: ProgramFiles = {
  where: async (name) => (await promisify(execFile)("where", [name], { windowsHide: true })).stdout,
  read: (path) => readFileSync(path, "utf8"),
  exists: existsSync,
  list: (folder) => readdirSync(folder),
};

/** The program behind an application's name, which is often only a command file that starts it. */
export async function resolveWindowsAppPath(
  name: string,
  files: ProgramFiles = machine,
): Promise<string | null> {
  // No match becomes empty output, which ends in null instead of a rejection.
  const output = await files.where(name).catch(() => "");
  const lines = output
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter((line) => line !== "");
  return (
    lines.find((line) => extension(line) === ".exe") ??
    lines.map((line) => throughCommandFile(line, files)).find((path) => path !== undefined) ??
    besideFoundFiles(name, lines, files) ??
    lines[0] ??
    null
  );
}

function throughCommandFile(line: string, files: ProgramFiles): string | undefined {
  const kind = extension(line);
  if (kind === ".cmd" || kind === ".bat") return programInCommandFile(line, files);
  // Only a line without an ending is tried with .cmd and then .bat; `C:\tools\run` leads to
  // `C:\tools\run.cmd`.
  if (kind !== "") return undefined;
  for (const ending of [".cmd", ".bat"]) {
    const path = line + ending;
    const program = files.exists(path) ? programInCommandFile(path, files) : undefined;
    if (program) return program;
  }
  return undefined;
}

/** Command files name their program in quotes, mostly by the way from their own folder. */
function programInCommandFile(path: string, files: ProgramFiles): string | undefined {
  const ownFolder = "%~dp0";
  // Splitting at quotes also yields the text between quoted parts; the test for .exe and the check
  // that the file exists sort that out.
  for (const piece of files.read(path).split('"')) {
    const text = piece.trim();
    if (!text.toLowerCase().includes(".exe")) continue;
    const start = text.toLowerCase().indexOf(ownFolder);
    const candidates = [text];
    if (start >= 0) {
      // For `C:\Editor\tools\editor.cmd`, the piece `%~dp0../bin/Editor.exe` gives
      // `C:\Editor\bin\Editor.exe`, tried before the raw text.
      candidates.unshift(win32.join(win32.dirname(path), text.slice(start + ownFolder.length)));
    }
    const found = candidates.find(files.exists);
    if (found) return found;
  }
  return undefined;
}

function besideFoundFiles(
  name: string,
  lines: readonly string[],
  files: ProgramFiles,
): string | undefined {
  const query = letters(name);
  // Every name contains an empty query, so the first .exe in reach would match.
  if (query === "") return undefined;
  for (const line of lines) {
    const folder = win32.dirname(line);
    // The nearest folder comes first, then up to two above it.
    for (const place of [folder, win32.join(folder, ".."), win32.join(folder, "..", "..")]) {
      const program = listed(place, files).find((entry) => {
        const candidate = letters(entry.slice(0, -".exe".length));
        return (
          extension(entry) === ".exe" && (candidate.includes(query) || query.includes(candidate))
        );
      });
      if (program) return win32.join(place, program);
    }
  }
  return undefined;
}

function listed(folder: string, files: ProgramFiles): string[] {
  try {
    return files.list(folder);
  } catch {
    // A folder that cannot be listed counts as empty, so the search goes on.
    return [];
  }
}

function extension(path: string): string {
  return win32.extname(path).toLowerCase();
}

function letters(text: string): string {
  return text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, "");
}
