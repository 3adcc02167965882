import { ensureReady } from "./lib/setup.mjs";

await ensureReady();
// They import packages, which a fresh clone has only now.
const { benchmarks } = await import("./bench/benchmarks.mjs");
const wanted = process.argv.slice(2);
for (const [name, benchmark] of Object.entries(benchmarks)) {
  if (wanted.length > 0 && !wanted.includes(name)) continue;
  process.stdout.write(`${name}\n`);
  if (!(await benchmark())) process.exitCode = 1;
}
