/*
 * Measures the payouts of invented businesses and prints the table; `ensurePackages` is awaited
 * before the TypeScript is imported, and numbers arrive as strings.
 */
import { parseArgs } from "node:util";
import { ensurePackages } from "./lib/packages.mjs";
import { importTypeScript } from "./lib/typescript.mjs";

await ensurePackages();

const { values } = parseArgs({
  options: {
    seed: { type: "string", default: "1" },
    businesses: { type: "string", default: "300" },
    story: { type: "string", default: "new" },
  },
});

const { measure, tableOf } = await importTypeScript("scripts/payouts/table.ts");
const measured = measure(Number(values.seed), Number(values.businesses), values.story);
process.stdout.write(`${tableOf(measured)}\n`);
