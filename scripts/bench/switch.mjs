import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { applicationIn, createCompany, median, openScreen, print, withPage } from "./pages.mjs";
import { isWithin } from "./within.mjs";

const RUNS = 10;
const REST = 700;
const companies = ["552100554", "732829320"];
const nameOf = (/** @type {string} */ siren) => `Atelier ${siren}`;

/** @typedef {import("playwright").Page} Page */

/** From the choice of another company to its sidebar, beside what its database server needs to start. */
export async function switching() {
  // Beyond the server's own start, which another machine does in half the time.
  const limit = 130;
  const folder = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
  const { env, close } = await openScreen();
  const application = applicationIn(join(folder, "home"), env);
  /** @type {number[]} */
  const sidebars = [];
  /** @type {number[]} */
  const servers = [];
  try {
    await withPage(application, async (page) => {
      for (const siren of companies) await createCompany(page, siren);
    });
    await withPage(application, async (page) => {
      await page.locator("[contenteditable]").waitFor();
      await page.waitForTimeout(3_000);
      const open = await page.evaluate(() => window.api.getPostgresStatus());
      const turns = open?.siren === companies[0] ? [...companies].reverse() : companies;
      for (let run = 0; run < RUNS; run += 1) {
        const time = await switchTo(page, turns[run % 2] ?? "");
        // The tools of each company come up with its first opening.
        if (run > 1) sidebars.push(time);
        // In turns, so that a busy minute of the machine hits both.
        await page.waitForTimeout(REST);
        servers.push(await startServer(page, turns[(run + 1) % 2] ?? ""));
        await page.waitForTimeout(REST);
        await startServer(page, turns[run % 2] ?? "");
      }
    });
  } finally {
    close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 20 });
  }
  print("server", `${median(servers).toFixed(0)} ms`);
  print("sidebar", `${median(sidebars).toFixed(0)} ms`);
  const beyond = median(sidebars) - median(servers);
  return isWithin("beyond it", beyond, limit, { digits: 0, unit: " ms" });
}

/** @param {Page} page @param {string} siren */
async function switchTo(page, siren) {
  await page.waitForTimeout(REST);
  await page.getByRole("button", { name: "Changer de société" }).click();
  const item = page.getByRole("menuitem", { name: nameOf(siren) });
  await item.waitFor();
  await page.waitForTimeout(REST);
  const seen = page.evaluate((name) => {
    const tree = () => document.querySelector('nav [role="tree"]');
    const former = tree();
    const isSeen = () =>
      tree() !== former &&
      tree()?.querySelector('[role="treeitem"]') &&
      document.querySelector(".company-nav-name")?.textContent === name &&
      !document.querySelector(".window-loading");
    return new Promise((/** @type {(time: number) => void} */ resolve) => {
      const begin = () => {
        const start = performance.now();
        const look = () => {
          // Behind a frame comes what runs once it is painted.
          if (isSeen()) setTimeout(() => resolve(performance.now() - start));
          else requestAnimationFrame(look);
        };
        look();
      };
      addEventListener("pointerup", begin, { once: true, capture: true });
    });
  }, nameOf(siren));
  await item.click();
  return seen;
}

/** @param {Page} page @param {string} siren */
const startServer = (page, siren) =>
  page.evaluate(async (siren) => {
    const start = performance.now();
    await window.api.startPostgresServer(siren);
    return performance.now() - start;
  }, siren);
