import { availableParallelism } from "node:os";
import { parseArgs } from "node:util";
import { ensurePostgres } from "../postgres.mjs";
import { ensurePackages } from "./packages.mjs";
import { shareOut } from "./share-out.mjs";
import { importTypeScript } from "./typescript.mjs";

/**
 * Has made-up companies kept, as asked for on the command line, and tells what came of it.
 * @param {string} folder with `keeper.mjs`, which keeps one of them, and `table.ts`
 * @param {number} usually how many of them
 * @param {readonly number[]} starts from which numbers on they are counted, in equal shares
 * @param {Readonly<Record<string, string>>} others the folders of other measures of them, by what `--measure` calls these
 */
export async function keepCompanies(folder, usually, starts = [0], others = {}) {
  await ensurePackages();
  await ensurePostgres();
  const { values } = parseArgs({
    options: {
      seed: { type: "string", default: "1" },
      companies: { type: "string", default: `${usually}` },
      company: { type: "string" },
      list: { type: "boolean", default: false },
      workers: { type: "string", default: `${availableParallelism()}` },
      measure: { type: "string", default: "" },
    },
  });
  const own = others[values.measure] ?? folder;
  const first = Number(values.seed) * 1000;
  const companies = values.company
    ? [Number(values.company)]
    : Array.from({ length: Number(values.companies) }, (_, index) => {
        const start = starts[index % starts.length] ?? 0;
        return first + start + Math.floor(index / starts.length);
      });
  const keeper = `${own}/keeper.mjs`;
  const { results, failures } = await shareOut(keeper, companies, Number(values.workers));
  const { listOf, tableOf } = await importTypeScript(`${own}/table.ts`);
  const kept = results.flat();
  const told = [...(values.list ? [listOf(kept)] : []), tableOf(kept), ...failures];
  process.stdout.write(`${told.join("\n\n")}\n`);
  process.exitCode = failures.length > 0 ? 1 : 0;
}
