import { rmSync } from "node:fs";
import { join } from "node:path";
import { out, root } from "../lib/project.mjs";
import { importTypeScript } from "../lib/typescript.mjs";
import { configFile, withBrowser } from "./browser.mjs";
import { isWithin } from "./within.mjs";

/** @typedef {import("playwright").Page} Page */

const longestFrame = 50;
const longestBlock = 200;
/** How many times as long as a plain array a table may take to sort and filter. */
const mostOfArray = 1.5;
/** Of the column of names. */
const width = 38;

/** Long tables, texts and conversations: how long the page stands still when they open and scroll. */
export async function long() {
  const isLikeArray = await rowsAreLikeArray();
  const folder = join(out, "long");
  const input = ["gallery/index.html", "timeline/testing/long-conversation.html"].map((page) =>
    join(root, "renderer", page),
  );
  const { build, preview } = await import("vite");
  await build({
    configFile,
    build: { outDir: folder, target: "chrome120", rolldownOptions: { input } },
    logLevel: "error",
  });
  const pages = await preview({
    configFile,
    build: { outDir: folder },
    preview: { port: 0 },
    logLevel: "error",
  });
  /** @type {boolean[]} */
  const results = [];
  const tell = (
    /** @type {string} */ name,
    /** @type {number} */ time,
    /** @type {number} */ most,
  ) => {
    results.push(isWithin(name, time, most, { digits: 0, unit: " ms", width }));
  };

  try {
    await withBrowser(pages, async (browser, origin) => {
      const viewport = { width: 1440, height: 900 };
      for (const [name, section, button, place] of /** @type {const} */ ([
        ["table of 100,000 rows", "data-table", "Show them", "#long-table"],
        ["text of 50,000 lines", "files", "50,000 lines", "#long-file"],
        ["diff of 10,000 lines", "files", "A diff of 10,000", "#long-file"],
      ])) {
        const page = await browser.newPage({ viewport });
        await page.goto(`${origin}gallery/#${section}`);
        const block = await blockOf(page, () => page.getByRole("button", { name: button }).click());
        if (section === "files") tell(`${name} opens`, block, longestBlock);
        tell(`${name} scrolls`, await frameOf(page, place), longestFrame);
        await page.close();
      }
      const page = await browser.newPage({ viewport });
      await page.goto(`${origin}timeline/testing/long-conversation.html`);
      await page.waitForFunction("window.conversation");
      await page.evaluate("conversation.open()");
      await page.waitForTimeout(500);
      tell("5,000 messages scroll", await frameOf(page, "body", -600), longestFrame);
    });
    return isLikeArray && results.every(Boolean);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

async function rowsAreLikeArray() {
  const { measureRows } = await importTypeScript("scripts/bench/measure-rows.ts");
  /** @type {[string, number][]} */
  const ratios = Object.entries(measureRows());
  const unit = " times a plain array's time";
  return ratios
    .map(([name, ratio]) => isWithin(`100,000 rows ${name}`, ratio, mostOfArray, { unit, width }))
    .every(Boolean);
}

/**
 * The longest time in which the page answered nothing, from the work on until it has come to rest.
 * @param {Page} page @param {() => Promise<void>} work
 */
async function blockOf(page, work) {
  await page.waitForTimeout(1_000);
  await page.evaluate(() => {
    const blocks = [0];
    Object.assign(window, { blocks });
    new PerformanceObserver((list) => {
      blocks.push(...list.getEntries().map(({ duration }) => duration));
    }).observe({ type: "longtask" });
  });
  await work();
  await page.waitForTimeout(3_000);
  return Number(await page.evaluate("Math.max(...blocks)"));
}

/**
 * The longest frame while one scrolls through what is there.
 * @param {Page} page @param {string} place @param {number} [step] pixels a frame
 */
function frameOf(page, place, step = 1_000) {
  return page.evaluate(
    async ([place, step]) => {
      const frame = () => new Promise((done) => requestAnimationFrame(done));
      const panes = [...document.querySelectorAll(`${place}, ${place} *`)].filter(
        ({ scrollHeight, clientHeight }) => clientHeight > 0 && scrollHeight > clientHeight + 1_000,
      );
      const pane = panes.find((element) => /auto|scroll/.test(getComputedStyle(element).overflowY));
      if (!pane) throw new Error(`Nothing scrolls in ${place}.`);
      let longest = 0;
      let last = Number(await frame());
      for (let index = 0; index < 300; index += 1) {
        pane.scrollBy(0, step);
        const now = Number(await frame());
        longest = Math.max(longest, now - last);
        last = now;
      }
      return longest;
    },
    /** @type {const} */ ([place, step]),
  );
}
