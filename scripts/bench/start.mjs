import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fail } from "../lib/project.mjs";
import { browserProgram } from "../lib/setup.mjs";
import { applicationIn, createCompany, median, openScreen, print, withPage } from "./pages.mjs";
import { isWithin } from "./within.mjs";

const RUNS = 7;
/** How long the page shows its mark, whatever is ready before. */
const MARK_SHOWN = 1_200;

/** @typedef {import("playwright").Page} Page */
/** @typedef {import("./pages.mjs").Program} Program */

/** What the application shows first, on a day with a company: its mark, text to read, a prompt to type. */
export async function start() {
  const limits = { beyond: 250, wait: 500 };
  const folder = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
  const { env, close } = await openScreen();

  /** @type {Program} */
  const emptyPage = (port) => ({
    program: browserProgram() ?? fail("Aucun navigateur."),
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
  const application = applicationIn(join(folder, "home"), env);

  /** @type {Record<"empty" | "mark" | "text" | "prompt", number[]>} */
  const times = { empty: [], mark: [], text: [], prompt: [] };
  try {
    // The first of each sets its folders up.
    await withPage(emptyPage, firstPaint);
    await withPage(application, (page) => createCompany(page, "552100554"));
    for (let run = 0; run < RUNS; run += 1) {
      times.empty.push(await withPage(emptyPage, firstPaint));
      await withPage(application, async (page, started) => {
        times.mark.push(await firstPaint(page, started));
        times.prompt.push(await firstPrompt(page, started));
        times.text.push(await firstText(page, started));
      });
    }
  } finally {
    close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 20 });
  }
  print("empty page", `${median(times.empty).toFixed(0)} ms`);
  print("application", `${median(times.mark).toFixed(0)} ms`);
  print("first text", `${median(times.text).toFixed(0)} ms`);
  print("first prompt", `${median(times.prompt).toFixed(0)} ms`);
  const beyond = median(times.mark) - median(times.empty);
  const wait = median(times.prompt) - median(times.mark) - MARK_SHOWN;
  return [
    isWithin("beyond it", beyond, limits.beyond, { digits: 0, unit: " ms" }),
    isWithin("prompt's wait", wait, limits.wait, { digits: 0, unit: " ms after the mark" }),
  ].every(Boolean);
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
  const ready = await page.waitForFunction(() => {
    const prompt = document.querySelector("[contenteditable]");
    const { left = 0, top = 0, width = 0, height = 0 } = prompt?.getBoundingClientRect() ?? {};
    const hit = document.elementFromPoint(left + width / 2, top + height / 2);
    // One that lies below something else can't be typed into.
    return prompt?.contains(hit) && Date.now();
  });
  return Number(await ready.jsonValue()) - started;
}
