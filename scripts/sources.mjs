import { availableParallelism } from "node:os";
import { parseArgs } from "node:util";
import { ensurePackages } from "./lib/packages.mjs";
import { shareOut } from "./lib/share-out.mjs";
import { importTypeScript } from "./lib/typescript.mjs";
import { ensurePostgres } from "./postgres.mjs";

await ensurePackages();
await ensurePostgres();

const { values } = parseArgs({
  options: {
    seed: { type: "string", default: "1" },
    companies: { type: "string", default: "30" },
    company: { type: "string" },
    list: { type: "boolean", default: false },
    workers: { type: "string", default: `${availableParallelism()}` },
  },
});

const first = Number(values.seed) * 1000;
const companies = values.company
  ? [Number(values.company)]
  : Array.from({ length: Number(values.companies) }, (_, index) => first + index);
const keeper = "scripts/sources/keeper.mjs";
const { results, failures } = await shareOut(keeper, companies, Number(values.workers));
const { listOf, tableOf } = await importTypeScript("scripts/sources/table.ts");
const told = [...(values.list ? [listOf(results)] : []), tableOf(results), ...failures];
process.stdout.write(`${told.join("\n\n")}\n`);
process.exitCode = failures.length > 0 ? 1 : 0;
