/*
 * Plays the pairs and groups of papers whose kind and name match `--only`, spread over several
 * workers, and prints what came out as tables. Packages and Postgres are made ready first, then
 * the cases are loaded; failures are printed last and make the exit code 1.
 */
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

const { pairs, groups, tablesOf, tableOfGroups, listOf } = await importTypeScript(
  "scripts/neighbours/index.ts",
);
/** "till|wages" plays two kinds. */
const chosen = new RegExp(values.only, "i");
/** @param {readonly any[]} all @returns {string[]} */
const namesOf = (all) =>
  all.filter(({ kind, name }) => chosen.test(`${kind}: ${name}`)).map(({ name }) => name);
const [ofPairs, ofGroups] = [namesOf(pairs), namesOf(groups)];
const player = "scripts/neighbours/player.mjs";
const { results, failures } = await shareOut(
  player,
  // What takes longest comes first.
  [...ofGroups, ...ofPairs],
  Number(values.workers),
);
/** @param {readonly string[]} names */
const played = (names) => names.flatMap((name) => results.find(([one]) => one.name === name) ?? []);
/**
 * Each result is itself a list whose first entry bears the name, and `flatMap` lays these lists
 * end to end in the order of the names. A name without a result drops out; a name used twice would
 * get the first result twice.
 */
const [paired, grouped] = [played(ofPairs), played(ofGroups)];
const told = [
  ...(values.list ? [listOf([...paired, ...grouped])] : []),
  ...tablesOf(paired),
  ...(grouped.length > 0
    ? [`three and four papers, answered truthfully\n${tableOfGroups(grouped)}`]
    : []),
  ...failures,
];
process.stdout.write(`${told.join("\n\n")}\n`);
process.exitCode = failures.length > 0 ? 1 : 0;
