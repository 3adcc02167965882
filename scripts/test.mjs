import { existsSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { makeMemoryFolder } from "./lib/memory-folder.mjs";
import { out, remove, root, run } from "./lib/project.mjs";
import { browserProgram, ensurePrograms } from "./lib/setup.mjs";
import { summaryOf } from "./lib/test-summary.mjs";

const named = process.argv.slice(2);
// Nobody sits before a whole run, and whatever else is at work then must not make it fail.
if (!named.some((word) => !word.startsWith("-"))) process.env.CI ??= "true";

await ensurePrograms();

// The tests in pages use the browser that the application would.
const browser = browserProgram();
if (browser) process.env.TOLVO_BROWSER = browser;

// Node gives memory back and asks for it again all the time, a page at a time: in larger portions the
// tests of programs take a tenth less. Systems without this C library don't look at it.
process.env.GLIBC_TUNABLES ??= "glibc.malloc.hugetlb=1:glibc.malloc.top_pad=8388608";

const folder = process.env.TMPDIR ? undefined : makeMemoryFolder();
if (folder) process.env.TMPDIR = folder;

const report = join(out, "test-report.json");
rmSync(report, { force: true });
const code = run(process.execPath, [
  join(root, "node_modules/vitest/vitest.mjs"),
  "run",
  "--reporter=default",
  "--reporter=json",
  `--outputFile.json=${report}`,
  ...named,
]);
if (folder) remove(folder);
// Vitest writes none when it could not begin, and has then said why.
if (existsSync(report)) {
  process.stdout.write(`\n${summaryOf(JSON.parse(readFileSync(report, "utf8")), code)}\n`);
}
process.exit(code);
