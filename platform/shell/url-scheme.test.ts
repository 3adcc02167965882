import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { standIn } from "./fixtures/stand-in";
import { desktopArgument, registerUrlScheme } from "./url-scheme";
import { noteUserFolders } from "./user-environment";

test("links of the scheme start this program, and a second registration changes nothing", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-scheme-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const calls = standIn("xdg-mime");
  vi.stubEnv("XDG_DATA_HOME", folder);
  await registerUrlScheme("tolvo", "Essai");
  await registerUrlScheme("tolvo", "Essai");
  // The second registration finds the same text in the file and returns before `xdg-mime`, hence a
  // single call.
  expect(calls().map(({ args }) => args)).toEqual([
    ["default", "tolvo-url-handler.desktop", "x-scheme-handler/tolvo"],
  ]);
  const entry = readFileSync(join(folder, "applications/tolvo-url-handler.desktop"), "utf8");
  expect(entry).toContain(`\nExec=${process.execPath} `);
  expect(entry).toContain(" %u\n");
});

test("an installed application stands in the menu, and starts by the file that knows its version", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-scheme-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  standIn("xdg-mime");
  vi.stubEnv("XDG_DATA_HOME", folder);
  // Must come before the next stub moves `XDG_DATA_HOME`: the entry is expected in the folder
  // noted here.
  noteUserFolders();
  // As test versions do, which have folders of their own.
  vi.stubEnv("XDG_DATA_HOME", join(folder, "moved"));
  vi.stubEnv("TOLVO_STARTER", "/home/zoé/Mes logiciels/tolvo/tolvo");
  await registerUrlScheme("tolvo", "Tolvo Beta");
  // With a starter set, the file is named after the application, "Tolvo Beta" giving "tolvo-beta",
  // instead of after the scheme.
  const entry = readFileSync(join(folder, "applications/tolvo-beta.desktop"), "utf8");
  expect(entry).toContain('\nExec="/home/zoé/Mes logiciels/tolvo/tolvo" %u\n');
  expect(entry).not.toContain("NoDisplay");
});

// Escaping happens twice: the backslash of `C\d` is doubled for the command line, then both are
// doubled for the entry, which makes four. A percent sign is doubled once, since a single one
// would begin a field code such as %u.
test.each([
  ["/opt/a_b-1.0/x", "/opt/a_b-1.0/x"],
  ["/opt/a b/x", '"/opt/a b/x"'],
  ["/100%/x", '"/100%%/x"'],
  ['/a"b', '"/a\\\\"b"'],
  ["/$HOME", '"/\\\\$HOME"'],
  ["C\\d", '"C\\\\\\\\d"'],
])("%s is written as one argument", (path, written) => {
  expect(desktopArgument(path)).toBe(written);
});
