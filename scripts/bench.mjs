import { answers } from "./bench/answers.mjs";
import { growth } from "./bench/growth.mjs";
import { liveSync } from "./bench/live-sync.mjs";
import { long } from "./bench/long.mjs";
import { piece } from "./bench/piece.mjs";
import { start } from "./bench/start.mjs";
import { switching } from "./bench/switch.mjs";
import { ensureReady } from "./lib/setup.mjs";

/** Every benchmark by its name; it prints its figures and tells whether they are within bounds. */
const benchmarks = {
  start,
  switch: switching,
  "live-sync": liveSync,
  answers,
  long,
  piece,
  growth,
};

await ensureReady();
const wanted = process.argv.slice(2);
for (const [name, benchmark] of Object.entries(benchmarks)) {
  if (wanted.length > 0 && !wanted.includes(name)) continue;
  process.stdout.write(`${name}\n`);
  if (!(await benchmark())) process.exitCode = 1;
}
