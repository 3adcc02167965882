import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fail, findProgram, out } from "../lib/project.mjs";
import { freePort, lookAtPage, userFolders } from "../lib/running.mjs";
import { startScreen } from "../lib/screen.mjs";
import { browsers } from "../lib/setup.mjs";

const RUNS = 7;
/** How long the page shows its mark, whatever is ready before. */
const MARK_SHOWN = 1_200;

/** @typedef {import("playwright").Page} Page */

/**
 * A program that shows a page, on a debugging port.
 * @typedef {(port: number) => { program: string, args: string[], env: NodeJS.ProcessEnv, url: string }} Program
 */

/** What the application shows first, on a day with a company: its mark, text to read, a prompt to type. */
export async function start() {
  const limits = { ratio: 2, wait: 500 };
  const folder = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
  const screen = await startScreen();
  const env = {
    ...process.env,
    ...(screen ? { DISPLAY: screen.display, WAYLAND_DISPLAY: "" } : {}),
  };

  /** @type {Program} */
  const emptyPage = (port) => ({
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
  /** @type {Program} */
  const application = (port) => ({
    program: process.execPath,
    args: [join(out, "main/index.js")],
    env: { ...env, ...userFolders(join(folder, "home")), TOLVO_DEBUGGING_PORT: String(port) },
    url: "https://renderer.fe/index.html",
  });

  /** @type {Record<"empty" | "mark" | "text" | "prompt", number[]>} */
  const times = { empty: [], mark: [], text: [], prompt: [] };
  try {
    // The first of each sets its folders up.
    await withPage(emptyPage, firstPaint);
    await withPage(application, createCompany);
    for (let run = 0; run < RUNS; run += 1) {
      times.empty.push(await withPage(emptyPage, firstPaint));
      await withPage(application, async (page, started) => {
        times.mark.push(await firstPaint(page, started));
        times.prompt.push(await firstPrompt(page, started));
        times.text.push(await firstText(page, started));
      });
    }
  } finally {
    screen?.stop();
    rmSync(folder, { recursive: true, force: true, maxRetries: 20 });
  }
  const ratio = median(times.mark) / median(times.empty);
  print("empty page", `${median(times.empty).toFixed(0)} ms`);
  print("application", `${median(times.mark).toFixed(0)} ms`);
  print("first text", `${median(times.text).toFixed(0)} ms`);
  print("first prompt", `${median(times.prompt).toFixed(0)} ms`);
  const wait = median(times.prompt) - median(times.mark) - MARK_SHOWN;
  print("ratio", `${ratio.toFixed(2)} (at most ${limits.ratio})`);
  print("prompt's wait", `${wait.toFixed(0)} ms after the mark (at most ${limits.wait})`);
  return ratio <= limits.ratio && wait <= limits.wait;
}

/**
 * Runs a program for the length of the work on its page.
 * @template Result
 * @param {Program} describe
 * @param {(page: Page, started: number) => Promise<Result>} work
 */
async function withPage(describe, work) {
  const port = await freePort();
  const { program, args, env, url } = describe(port);
  const started = Date.now();
  const child = spawn(program, args, { env, stdio: "ignore" });
  const ended = once(child, "exit");
  try {
    const { page } = await lookAtPage(port, url, child, 1_000);
    return await work(page, started);
  } finally {
    child.kill("SIGTERM");
    await ended;
  }
}

// All times are the page's own: how often we look does not count.

/** @param {Page} page @param {number} started */
async function firstPaint(page, started) {
  const painted = await page.waitForFunction(() => {
    const [paint] = performance.getEntriesByName("first-paint");
    return paint && performance.timeOrigin + paint.startTime;
  });
  return Number(await painted.jsonValue()) - started;
}

/** Drawn marks are no "largest content", texts are. @param {Page} page @param {number} started */
async function firstText(page, started) {
  const shown = await page.evaluate(
    () =>
      new Promise((/** @type {(time: number) => void} */ resolve) => {
        const tell = (/** @type {PerformanceObserverEntryList} */ list) =>
          resolve(performance.timeOrigin + (list.getEntries()[0]?.startTime ?? 0));
        new PerformanceObserver(tell).observe({ type: "largest-contentful-paint", buffered: true });
      }),
  );
  return shown - started;
}

/** @param {Page} page @param {number} started */
async function firstPrompt(page, started) {
  const ready = await page.waitForFunction(
    () => document.querySelector("[contenteditable]") && Date.now(),
  );
  return Number(await ready.jsonValue()) - started;
}

/** @param {Page} page */
async function createCompany(page) {
  await page.getByRole("button", { name: "Créer ma première société" }).waitFor();
  await page.evaluate(async () => {
    await window.api.createCompany("552100554", "Atelier");
    await window.api.startPostgresServer("552100554");
  });
}

/** @param {number[]} values */
const median = (values) => [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;

/** @param {string} label @param {string} value */
function print(label, value) {
  process.stdout.write(`  ${label.padEnd(15)}${value}\n`);
}
