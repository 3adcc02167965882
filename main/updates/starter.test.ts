/*
 * Copies the start files into a temporary installation and runs the starter twice per case, with
 * shell scripts as the versions' runtimes. What the scripts print shows which version ran, in what
 * role and with which argument.
 */
import { spawnSync } from "node:child_process";
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";

/** An installation whose versions say how they were started, and then end as told. */
function install(versions: Record<string, string>): string {
  // Spaces, an accent and a curly apostrophe in the path show whether the starter quotes it
  // properly.
  const home = join(mkdtempSync(join(tmpdir(), "tolvo-starter-")), "Logiciels d’été");
  onTestFinished(() => rmSync(dirname(home), { recursive: true }));
  cpSync(join(import.meta.dirname, "../../resources/start"), home, { recursive: true });
  for (const [version, end] of Object.entries(versions)) {
    const runtime = join(home, "versions", version, "runtime");
    mkdirSync(runtime, { recursive: true });
    // The escaped parts are left to the shell: a word appears if its variable is set and not
    // empty. `$2` is where the user's `a b` is expected.
    const says = `echo "${version}\${TOLVO_TRIED:+ tried}\${TOLVO_RETURNED:+ returned}: $2"`;
    const script = `#!/bin/sh\n${says}\ncd "$(dirname "$TOLVO_STARTER")"\n${end}\n`;
    writeFileSync(join(runtime, "node"), script, { mode: 0o755 });
  }
  return home;
}

/**
 * Leaves the notes as an accepted version does: `current` names it, and `tried` is gone.
 */
const accept = "echo 2.0.0 >current; rm -f tried";

test.skipIf(process.platform === "win32").each([
  ["that works", accept, ["2.0.0 tried: a b"], "2.0.0: a b"],
  ["that works, and fails later", `${accept}; exit 1`, ["2.0.0 tried: a b"], "2.0.0: a b"],
  ["that fails", "exit 1", ["2.0.0 tried: a b", "1.0.0 returned: a b"], "1.0.0: a b"],
  ["that crashes", "kill -SEGV $$", ["2.0.0 tried: a b", "1.0.0 returned: a b"], "1.0.0: a b"],
  ["that misses something here", "exit 3", ["2.0.0 tried: a b"], "1.0.0 returned: a b"],
])("a new version %s", (_case, end, first, second) => {
  const home = install({ "1.0.0": "rm -f tried", "2.0.0": end });
  writeFileSync(join(home, "current"), "1.0.0");
  writeFileSync(join(home, "next"), "2.0.0");
  const start = () => {
    const { stdout } = spawnSync(join(home, "tolvo"), ["a b"], { encoding: "utf8" });
    return stdout.trim().split("\n");
  };
  expect(start()).toEqual(first);
  expect(start()).toEqual([second]);
  const hasFailed = first.length > 1;
  const failed = hasFailed ? readFileSync(join(home, "failed"), "utf8") : "";
  expect(failed).toBe(hasFailed ? "2.0.0\n" : "");
});
