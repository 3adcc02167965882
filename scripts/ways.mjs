/*
 * Opens a company of one trade and either takes the single way given with --way, printing the
 * entries that it leaves, or walks ways from a seed until the minutes are up. A way that breaks a
 * rule is printed with the options that take it again.
 */
import { parseArgs } from "node:util";
import { ensurePackages } from "./lib/packages.mjs";
import { importTypeScript } from "./lib/typescript.mjs";
import { ensurePostgres } from "./postgres.mjs";

await ensurePackages();
await ensurePostgres();

const { values } = parseArgs({
  options: {
    trade: { type: "string", default: "craftsman" },
    minutes: { type: "string", default: "10" },
    seed: { type: "string", default: "1" },
    way: { type: "string" },
    again: { type: "boolean", default: false },
  },
});

const { openCompany, readWay } = await importTypeScript("scripts/ways/walk.ts");
const company = await openCompany(values.trade, values.again);
/**
 * --again is repeated because openCompany gets it too; the seed isn't needed once the way itself
 * is given.
 */
const options = `--trade ${values.trade}${values.again ? " --again" : ""}`;
const tell = (/** @type {{ name: string, way: string, story: string }} */ { name, way, story }) =>
  process.stdout.write(`\n${name}: ${options} --way "${way}"\n${story}\n`);

if (values.way) {
  const broken = await company.take(readWay(values.way));
  for (const { entry } of await company.entries()) process.stdout.write(`${entry}\n`);
  if (broken) tell({ ...broken, way: values.way });
} else {
  let [ways, steps, finds] = [0, 0, 0];
  await company.walk({
    seed: Number(values.seed),
    until: Date.now() + Number(values.minutes) * 60_000,
    report: (/** @type {{ name: string, way: string, story: string }} */ find) => {
      finds += 1;
      tell(find);
    },
    count: (/** @type {number} */ taken) => {
      ways += 1;
      steps += taken;
    },
  });
  process.stdout.write(`\n${ways} ways, ${steps} steps, ${finds} broke a rule.\n`);
}
// Ends the process even if something still open would keep Node running.
process.exit();
