import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "./lib/project.mjs";

/** @param {string} path */
const isPageSource = (path) =>
  /\.tsx?$/.test(path) && !/-sql\.ts$|\.test\.|(^|[\\/])testing[\\/]/.test(path);

/** Whether the pages' SQL stands where the database test finds it; says which doesn't. */
export function statementsAreTested() {
  const folder = join(root, "renderer");
  const wrong = readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter(isPageSource)
    .filter((path) => /\bSELECT\s/.test(readFileSync(join(folder, path), "utf8")));
  for (const path of wrong) {
    process.stderr.write(`renderer/${path} holds SQL: export it from a file named *-sql.ts\n`);
  }
  return wrong.length === 0;
}
