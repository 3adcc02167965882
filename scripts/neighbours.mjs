import { fork } from "node:child_process";
import { availableParallelism } from "node:os";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { makeMemoryFolder } from "./lib/memory-folder.mjs";
import { ensurePackages } from "./lib/packages.mjs";
import { remove, root } from "./lib/project.mjs";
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
/** @type {number[]} */
const waiting = pairs.flatMap(
  (/** @type {{ kind: string, name: string }} */ { kind, name }, /** @type {number} */ at) =>
    chosen.test(`${kind}: ${name}`) ? [at] : [],
);
const folder = process.env.TMPDIR ? undefined : makeMemoryFolder();
const env = { ...process.env, ...(folder && { TMPDIR: folder }) };
/** @type {object[]} */
const results = [];
/** @type {string[]} */
const failures = [];

/** Each pair goes to the first process that has nothing to do. */
const work = () =>
  new Promise((resolve) => {
    const player = fork(join(root, "scripts/neighbours/player.mjs"), { env });
    player.on("message", (/** @type {any} */ { results: played = [], name, failure }) => {
      results.push(...played);
      if (failure) failures.push(`${name}: ${failure}`);
      const next = waiting.shift();
      if (next === undefined) player.kill();
      else player.send(next);
    });
    player.once("close", resolve);
  });
await Promise.all(Array.from({ length: Math.min(Number(values.workers), waiting.length) }, work));
if (folder) remove(folder);

const order = new Map(
  pairs.map((/** @type {{ name: string }} */ { name }, /** @type {number} */ at) => [name, at]),
);
results.sort(
  (/** @type {any} */ one, /** @type {any} */ other) => order.get(one.name) - order.get(other.name),
);
const told = [tablesOf(results), ...(values.list ? [listOf(results)] : []), ...failures];
process.stdout.write(`${told.join("\n\n")}\n`);
process.exitCode = failures.length > 0 ? 1 : 0;
