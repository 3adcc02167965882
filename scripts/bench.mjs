import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { answers } from "./bench/answers.mjs";
import { growth } from "./bench/growth.mjs";
import { liveSync } from "./bench/live-sync.mjs";
import { fail, findProgram, out } from "./lib/project.mjs";
import { freePort, lookAtPage, userFolders } from "./lib/running.mjs";
import { startScreen } from "./lib/screen.mjs";
import { browsers, ensureReady } from "./lib/setup.mjs";

/** Every benchmark by its name; it prints its figures and tells whether they are within bounds. */
const benchmarks = { start, "live-sync": liveSync, answers, growth };

const RUNS = 7;

/** @param {number[]} values */
const median = (values) => [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;

/** From the application's start to what it shows first, against an empty page in the same browser. */
async function start() {
  const limit = 2;
  const folder = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
  const screen = await startScreen();
  const env = {
    ...process.env,
    ...(screen ? { DISPLAY: screen.display, WAYLAND_DISPLAY: "" } : {}),
  };

  const emptyPage = (/** @type {number} */ port) => ({
    program: process.env.TOLVO_BROWSER ?? browsers.find(findProgram) ?? fail("Aucun navigateur."),
    args: [
      `--user-data-dir=${join(folder, "empty")}`,
      `--remote-debugging-port=${port}`,
      "--no-first-run",
      "--no-default-browser-check",
      ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
      "--app=data:text/html,<p>x",
    ],
    env,
    url: "data:",
  });
  const application = (/** @type {number} */ port) => ({
    program: process.execPath,
    args: [join(out, "main/index.js")],
    env: { ...env, ...userFolders(join(folder, "home")), TOLVO_DEBUGGING_PORT: String(port) },
    url: "https://renderer.fe/index.html",
  });

  const times = { empty: noTimes(), application: noTimes() };
  try {
    // The first of each sets its folders up.
    for (let run = 0; run <= RUNS; run += 1) {
      const [empty, ours] = [await firstContent(emptyPage), await firstContent(application)];
      if (run === 0) continue;
      for (const name of shown) {
        times.empty[name].push(empty[name]);
        times.application[name].push(ours[name]);
      }
    }
  } finally {
    screen?.stop();
    rmSync(folder, { recursive: true, force: true, maxRetries: 20 });
  }
  const ratio = median(times.application.mark) / median(times.empty.mark);
  print("empty page", `${median(times.empty.mark).toFixed(0)} ms`);
  print("application", `${median(times.application.mark).toFixed(0)} ms`);
  print("first text", `${median(times.application.text).toFixed(0)} ms`);
  print("ratio", `${ratio.toFixed(2)} (at most ${limit})`);
  return ratio <= limit;
}

/** The mark that the application shows while it connects, and the first text that can be read. */
const shown = /** @type {const} */ (["mark", "text"]);

/** @returns {Record<typeof shown[number], number[]>} */
const noTimes = () => ({ mark: [], text: [] });

/**
 * Milliseconds from a program's start to what its page shows first.
 * @param {(port: number) => { program: string, args: string[], env: NodeJS.ProcessEnv, url: string }} describe
 */
async function firstContent(describe) {
  const port = await freePort();
  const { program, args, env, url } = describe(port);
  const started = Date.now();
  const child = spawn(program, args, { env, stdio: "ignore" });
  const ended = once(child, "exit");
  try {
    const { page } = await lookAtPage(port, url, child, 1_000);
    // The page's own clock: how often we look does not count. Drawn marks are no "largest content".
    const times = await page.evaluate(async () => {
      const text = await new Promise((/** @type {(time: number) => void} */ resolve) => {
        const tell = (/** @type {PerformanceObserverEntryList} */ list) =>
          resolve(list.getEntries()[0]?.startTime ?? 0);
        new PerformanceObserver(tell).observe({ type: "largest-contentful-paint", buffered: true });
      });
      const [paint] = performance.getEntriesByName("first-paint");
      const { timeOrigin } = performance;
      return { mark: timeOrigin + (paint?.startTime ?? 0), text: timeOrigin + text };
    });
    return { mark: times.mark - started, text: times.text - started };
  } finally {
    child.kill("SIGTERM");
    await ended;
  }
}

/** @param {string} label @param {string} value */
function print(label, value) {
  process.stdout.write(`  ${label.padEnd(14)}${value}\n`);
}

await ensureReady();
const wanted = process.argv.slice(2);
for (const [name, benchmark] of Object.entries(benchmarks)) {
  if (wanted.length > 0 && !wanted.includes(name)) continue;
  process.stdout.write(`${name}\n`);
  if (!(await benchmark())) process.exitCode = 1;
}
