/*
 * Tries resolveWindowsAppPath on made-up machines, so the search runs the same on systems other
 * than Windows.
 */
import { win32 } from "node:path";
import { expect, test } from "vitest";
import { resolveWindowsAppPath } from "./windows-apps";

/** A machine with these files, on which the system's command finds these lines. */
function machine(found: string[], files: Record<string, string>) {
  return {
    where: async () => {
      // Rejects as the real command does when it finds nothing.
      if (found.length === 0) throw new Error("not found");
      return found.join("\r\n");
    },
    read(path: string) {
      // A path outside `files` throws, which shows when the search reads a file it should have
      // left alone.
      const text = files[path];
      if (text === undefined) throw new Error(`cannot read ${path}`);
      return text;
    },
    exists: (path: string) => path in files,
    list: (folder: string) =>
      Object.keys(files)
        .filter((path) => win32.dirname(path) === folder)
        .map((path) => win32.basename(path)),
  };
}

const editor = "C:\\Editor\\bin\\Editor.exe";

// Each row gives the case, the name, the lines found, the files and the expected path. In the
// first, the .exe wins although a .cmd precedes it; that .cmd is not among the files, so reading
// it would fail. "Ed-Itor" matches Editor.exe because only letters and digits count.
test.each<[string, string, string[], Record<string, string>, string | null]>([
  ["is on the path", "editor", ["C:\\x\\editor.cmd", editor], {}, editor],
  [
    "is started by a command file",
    "editor",
    ["C:\\Editor\\tools\\editor.cmd"],
    { "C:\\Editor\\tools\\editor.cmd": '@"%~DP0../bin/Editor.exe" %*', [editor]: "" },
    editor,
  ],
  [
    "is started by the command file beside the line",
    "editor",
    ["C:\\Editor\\tools\\editor"],
    { "C:\\Editor\\tools\\editor.cmd": `start "" "${editor}"`, [editor]: "" },
    editor,
  ],
  [
    "has a similar name in a folder above",
    "Ed-Itor",
    ["C:\\Editor\\bin\\tools\\run"],
    { [editor]: "" },
    editor,
  ],
  ["is nothing but the line", "run", ["C:\\tools\\run"], {}, "C:\\tools\\run"],
  ["is unknown", "run", [], {}, null],
])("a program that %s", async (_name, name, found, files, expected) => {
  expect(await resolveWindowsAppPath(name, machine(found, files))).toBe(expected);
});

// Only a failing `where` counts as nothing found; a failing read reaches the caller.
test("a command file that cannot be read is reported", async () => {
  const files = machine(["C:\\tools\\run.cmd"], {});
  await expect(resolveWindowsAppPath("run", files)).rejects.toThrow("cannot read");
});
