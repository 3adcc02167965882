import { fork } from "node:child_process";
import { availableParallelism } from "node:os";
import { fileURLToPath } from "node:url";
import { parseArgs } from "node:util";
import { makeMemoryFolder } from "./lib/memory-folder.mjs";
import { ensurePackages } from "./lib/packages.mjs";
import { remove } from "./lib/project.mjs";
import { importTypeScript } from "./lib/typescript.mjs";
import { ensurePostgres } from "./postgres.mjs";

/** @typedef {import("./movements/judge").Judged} Judged */

const { values } = parseArgs({
  options: {
    seed: { type: "string", default: "1" },
    companies: { type: "string", default: "16" },
    company: { type: "string" },
    list: { type: "boolean", default: false },
  },
});

/** Each process keeps the books of one company after the other. @param {number[]} companies */
async function keepAll(companies) {
  const waiting = [...companies];
  /** @type {Judged[]} */
  const judged = [];
  const keepers = Array.from(
    { length: Math.min(availableParallelism(), companies.length) },
    () =>
      new Promise((resolve, reject) => {
        const keeper = fork(fileURLToPath(import.meta.url));
        const next = () => {
          const company = waiting.shift();
          if (company === undefined) keeper.disconnect();
          else keeper.send(company);
        };
        keeper.on("message", (/** @type {Judged[]} */ found) => {
          judged.push(...found);
          next();
        });
        keeper.on("exit", (code) =>
          code === 0 ? resolve(code) : reject(new Error("A company failed.")),
        );
        next();
      }),
  );
  await Promise.all(keepers);
  return judged;
}

if (process.send) {
  const { keepCompany } = await importTypeScript("scripts/movements/keep-books.ts");
  process.on("message", async (company) => process.send?.(await keepCompany(company)));
  process.on("disconnect", () => process.exit());
} else {
  await ensurePackages();
  await ensurePostgres();
  const folder = process.env.TMPDIR ? undefined : makeMemoryFolder();
  if (folder) process.env.TMPDIR = folder;
  const first = Number(values.seed) * 1000;
  const companies = values.company
    ? [Number(values.company)]
    : Array.from({ length: Number(values.companies) }, (_, index) => first + index);
  try {
    const judged = await keepAll(companies);
    const { listOf, tableOf } = await importTypeScript("scripts/movements/table.ts");
    if (values.list) process.stdout.write(`${listOf(judged)}\n\n`);
    process.stdout.write(`${tableOf(judged)}\n`);
  } finally {
    if (folder) remove(folder);
  }
}
