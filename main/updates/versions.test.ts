/*
 * Checks how a version on its first try is accepted or gives way, and how the one that takes over
 * reports the failure. The notes are real files in a temporary installation, while the environment
 * and the clock are set by the tests.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Shell } from "../../platform/shell/shell";
import { settleVersion, WindowSigns } from "./versions";

let home: string;
const quit = vi.fn(async () => {});
const shell = { app: { packaged: true, version: "2.0.0", quit } } as unknown as Shell;

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "tolvo-versions-"));
  for (const name of ["1.0.0", "2.0.0"])
    mkdirSync(join(home, "versions", name), { recursive: true });
  // The state during a first try: 1.0.0 is still the accepted version, and 2.0.0 is being tried.
  writeFileSync(join(home, "current"), "1.0.0");
  writeFileSync(join(home, "tried"), "2.0.0");
  vi.stubEnv("TOLVO_STARTER", join(home, "tolvo"));
  // `WindowSigns` reads the environment when it is constructed, so this has to be set before.
  vi.stubEnv("TOLVO_TRIED", "1");
  // Just `setTimeout` is faked; the file operations go on as usual.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  quit.mockClear();
  rmSync(home, { recursive: true });
});

// 60 seconds is within the 90 that a first page has. After an error, a window that shows itself
// settles the promise first, and the error's timer then changes nothing.
test.each([
  ["shows its window late", (signs: WindowSigns) => setTimeout(() => signs.shown(), 60_000), true],
  [
    "shows it after a harmless error",
    (signs: WindowSigns) => {
      signs.erred();
      signs.shown();
    },
    true,
  ],
  ["shows nothing", () => {}, false],
  ["shows an error in its place", (signs: WindowSigns) => signs.failed(), false],
])("at its first try a version that %s", async (_case, begin, works) => {
  const signs = new WindowSigns();
  const settled = settleVersion(shell, Promise.resolve({ credentials: Promise.resolve() }), signs);
  begin(signs);
  // Goes past the longest limit, so a version that gave no sign has been judged by now.
  await vi.advanceTimersByTimeAsync(100_000);
  await settled;
  expect(readFileSync(join(home, "current"), "utf8")).toBe(works ? "2.0.0" : "1.0.0");
  expect(quit.mock.calls).toEqual(works ? [] : [[1]]);
});

test("the version that takes over again tells once which one failed", () => {
  vi.stubEnv("TOLVO_TRIED", undefined);
  vi.stubEnv("TOLVO_RETURNED", "1");
  expect(new WindowSigns().shown()).toBeNull();
  // `tried` still names 2.0.0 from the setup. With this note it counts as failed, which a newly
  // constructed object picks up.
  writeFileSync(join(home, "failed"), "2.0.0\n");
  const signs = new WindowSigns();
  expect([signs.shown(), signs.shown()]).toEqual(["2.0.0", null]);
});
