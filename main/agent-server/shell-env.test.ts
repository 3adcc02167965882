import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { takeShellVariables } from "./environment";
import { loadShellEnv } from "./shell-env";

afterEach(() => vi.unstubAllEnvs());

/** A login shell of our own: the script gets the flags as `$1`, and runs the command with `run`. */
function shell(script: string, name = "shell") {
  const path = join(mkdtempSync(join(tmpdir(), "tolvo-shell-")), name);
  writeFileSync(path, `#!/bin/sh\nrun() { sh -c "$3"; }\n${script}\n`, { mode: 0o755 });
  return path;
}

test.skipIf(process.platform === "win32").each([
  ["sets variables", 'export KEY="a=b"; run "$@"', "a=b"],
  ["refuses to be interactive", '[ "$1" = -il ] && exit 1; export KEY=login; run "$@"', "login"],
  ["hangs when interactive", '[ "$1" = -il ] && sleep 60; export KEY=login; run "$@"', undefined],
  ["always fails", "exit 1", undefined],
  ["leaves a program behind", 'setsid sleep 20 & export KEY=told; run "$@"', "told"],
  ["dies beside a program left behind", "setsid sleep 20 & kill -9 $$", undefined],
])("a login shell that %s", async (_name, script, expected) => {
  expect((await loadShellEnv(shell(script), 2_000))?.KEY).toBe(expected);
});

test("a shell that speaks another language, or is missing, is no reason not to start", async () => {
  expect(await loadShellEnv(shell('run "$@"', "nu"))).toBeUndefined();
  expect(await loadShellEnv("/no/such/shell")).toBeUndefined();
});

test("the profile adds its keys, and moves neither folders nor connections of a running application", async () => {
  vi.stubEnv("XDG_DATA_HOME", "/own");
  vi.stubEnv("ADDED_KEY", undefined);
  const disturbing = "XDG_DATA_HOME=/profile PGSSLMODE=require NODE_OPTIONS=--unknown";
  vi.stubEnv("SHELL", shell(`export ADDED_KEY=secret ${disturbing}; run "$@"`));
  const taken = await takeShellVariables({ packaged: false, channel: "dev" });
  expect(taken).toEqual({ ADDED_KEY: "secret" });
  expect([process.env.XDG_DATA_HOME, process.env.ADDED_KEY]).toEqual(["/own", "secret"]);
});
