/*
 * Runs both type checks and the linter even if one fails, then the project's own two checks if all
 * passed, and exits with 0 or 1.
 */
import { arrowsPointDown } from "./arrows.mjs";
import { ensurePackages } from "./lib/packages.mjs";
import { run } from "./lib/project.mjs";
import { statementsAreTested } from "./statements.mjs";

await ensurePackages();

const results = [
  run("npx", ["tsc", "-p", "tsconfig.json"]),
  run("npx", ["tsc", "-p", "renderer/tsconfig.json"]),
  run("npx", ["biome", "check", "--error-on-warnings"]),
];
process.exit(
  results.every((code) => code === 0) && arrowsPointDown() && statementsAreTested() ? 0 : 1,
);
