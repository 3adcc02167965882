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
    only: { type: "string", default: "" },
    list: { type: "boolean", default: false },
    workers: { type: "string", default: `${availableParallelism()}` },
  },
});

const { pairs, tablesOf, listOf } = await importTypeScript("scripts/neighbours/table.ts");
/** "till|wages" plays two kinds. */
const chosen = new RegExp(values.only, "i");
/** @type {string[]} */
const names = pairs
  .filter((/** @type {any} */ { kind, name }) => chosen.test(`${kind}: ${name}`))
  .map((/** @type {any} */ { name }) => name);
const player = "scripts/neighbours/player.mjs";
const { results, failures } = await shareOut(player, names, Number(values.workers));
const played = results
  .toSorted(([one], [other]) => names.indexOf(one.name) - names.indexOf(other.name))
  .flat();
const told = [...(values.list ? [listOf(played)] : []), ...tablesOf(played), ...failures];
process.stdout.write(`${told.join("\n\n")}\n`);
process.exitCode = failures.length > 0 ? 1 : 0;
