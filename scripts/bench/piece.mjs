/*
 * Measures an application whose books hold 50,000 pieces, beside a second one with an empty
 * company. It writes a small company, multiplies its books through the database of the running
 * application, has changes compare both pages, then times how soon twenty pieces are drawn. Both
 * homes lie in one temporary folder, removed at the end even after a failure.
 */
import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import pg from "pg";
import { root } from "../lib/project.mjs";
import { userFolders } from "../lib/running.mjs";
import { importTypeScript } from "../lib/typescript.mjs";
import { changes } from "./changes.mjs";
import { applicationIn, createCompany, median, openScreen, withPage } from "./pages.mjs";
import { isWithin } from "./within.mjs";

/**
 * Pieces written one by one; with the 200 sets below they make 250 × 200 = 50,000.
 */
const written = 250;
const copies = 200;

/** @typedef {import("playwright").Page} Page */

/**
 * Books of 50,000 pieces: what a change costs while their start page is open, and how long a piece takes
 * from the answer that tells it to its steps on screen.
 */
export async function piece() {
  const limit = 100;
  const folder = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
  const home = join(folder, "home");
  const emptyHome = join(folder, "empty");
  const { env, close } = await openScreen();
  try {
    const make = [join(root, "scripts/company.mjs"), "--pieces", String(written)];
    execFileSync(process.execPath, make, { env: { ...env, ...userFolders(home) } });
    const emptyBooks = applicationIn(emptyHome, env);
    // This run creates the empty company and ends; its home keeps it for the later run beside the
    // full books.
    await withPage(emptyBooks, (page) => createCompany(page, "552100554"));
    return await withPage(applicationIn(home, env), async (page) => {
      await page.locator("[contenteditable]").waitFor();
      const [company] = await page.evaluate(() => window.api.listCompanies());
      if (!company) throw new Error("The company is missing.");
      const address = await page.evaluate(
        (id) => window.api.startPostgresServer(id),
        company.siren,
      );
      const { multiplyBooks } = await importTypeScript("scripts/company/multiply.ts");
      // One less, because the written books count as the first set.
      await multiplyBooks(address, company.workdir, copies - 1);
      const isQuick = await withPage(emptyBooks, async (empty) => {
        await empty.locator("[contenteditable]").waitFor();
        return changes(page, empty, join(folder, "files"));
      });
      const drawn = [];
      for (const id of await someOf(address)) drawn.push(await draw(page, id));
      // With twenty times, the median is the eleventh shortest, so a few slow pieces don't decide.
      const isDrawn = isWithin("piece drawn", median(drawn), limit, { digits: 0, unit: " ms" });
      return isQuick && isDrawn;
    });
  } finally {
    close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 20 });
  }
}

/** @param {string} address @returns {Promise<string[]>} */
async function someOf(address) {
  const books = new pg.Client(address);
  await books.connect();
  // Sorting by a hash scatters the choice over the books, yet the same ids give the same twenty.
  const { rows } = await books.query(
    "SELECT id FROM document WHERE source_file_id IS NOT NULL ORDER BY md5(id) LIMIT 20",
  );
  await books.end();
  return rows.map(({ id }) => id);
}

/** @param {Page} page @param {string} id */
async function draw(page, id) {
  await page.waitForTimeout(1_000);
  return page.evaluate(async (doc_id) => {
    const steps = () =>
      [...document.querySelectorAll(".piece-leaf")].find((row) => row.checkVisibility());
    // Remembered because the former piece's steps may still be visible after the event: the loop
    // waits for a different element, and gives up after 30 seconds.
    const former = steps();
    window.dispatchEvent(new CustomEvent("tolvo-open-document", { detail: { doc_id } }));
    const end = performance.now() + 30_000;
    while (!steps() || steps() === former) {
      if (performance.now() > end) throw new Error(`${doc_id} isn't drawn.`);
      await new Promise(requestAnimationFrame);
    }
    // The frame that has them is painted before the next message comes.
    await new Promise((done) => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = done;
      port2.postMessage("");
    });
    const shown = performance.now();
    // Both times are on the page's own clock. An answer ending at 5,000 ms and steps shown at
    // 5,060 give 60 ms; without a matching answer the result is NaN.
    const answers = /** @type {PerformanceResourceTiming[]} */ (
      performance.getEntriesByType("resource")
    ).filter(({ name }) => name.endsWith(`/database/document/${doc_id}`));
    performance.clearResourceTimings();
    return shown - (answers.at(-1)?.responseEnd ?? Number.NaN);
  }, id);
}
