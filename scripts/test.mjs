import { readFileSync } from "node:fs";
import { join } from "node:path";
import { out, run } from "./lib/project.mjs";
import { ensureReady } from "./lib/setup.mjs";

await ensureReady();

const report = join(out, "test-report.json");
const code = run("npx", [
  "vitest",
  "run",
  "--reporter=default",
  "--reporter=json",
  `--outputFile.json=${report}`,
  ...process.argv.slice(2),
]);
const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, "utf8"));
process.stdout.write(`\n${numPassedTests} passed, ${numFailedTests} failed\n`);
process.exit(code);
