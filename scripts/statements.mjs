import { readFileSync } from "node:fs";
import { join } from "node:path";
import { globSync } from "tinyglobby";
import { root } from "./lib/project.mjs";

/** Whether the pages' SQL stands where the database test finds it; says which doesn't. */
export function statementsAreTested() {
  const others = globSync("renderer/**/*.{ts,tsx}", {
    cwd: root,
    ignore: ["**/*-sql.ts", "**/*.test.*", "**/testing/**"],
  });
  const wrong = others.filter((path) => /\bSELECT\s/.test(readFileSync(join(root, path), "utf8")));
  for (const path of wrong) {
    process.stderr.write(`${path} holds SQL: export it from a file named *-sql.ts\n`);
  }
  return wrong.length === 0;
}
