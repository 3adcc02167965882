import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { median, print } from "./pages.mjs";
import { isWithin } from "./within.mjs";

/** @typedef {import("playwright").Page} Page */

const IMPORTS = 30;
const RUNS = 3;
/** Milliseconds without an answer after which a page has come to rest. */
const CALM = 3_000;

/**
 * What large books cost the one who changes them: thirty imports while their start page reads what has
 * changed, beside the same into empty ones.
 * @param {Page} large @param {Page} empty @param {string} folder for the files
 */
export async function changes(large, empty, folder) {
  const limit = 2;
  mkdirSync(folder);
  let files = 0;
  const makeFiles = () =>
    Array.from({ length: IMPORTS }, () => {
      files += 1;
      const path = join(folder, `${files}.pdf`);
      writeFileSync(path, path);
      return path;
    });
  /** @type {Record<"large" | "empty", Awaited<ReturnType<typeof importAll>>[]>} */
  const times = { large: [], empty: [] };
  // The first of each also loads and compiles.
  for (let run = 0; run <= RUNS; run += 1) {
    times.empty.push(await importAll(empty, makeFiles()));
    times.large.push(await importAll(large, makeFiles()));
  }
  const of = (/** @type {keyof typeof times} */ books, /** @type {"done" | "rest"} */ moment) =>
    median(times[books].slice(1).map((time) => time[moment]));
  const ratio = of("large", "done") / of("empty", "done");
  const tell = (/** @type {keyof typeof times} */ books) =>
    `${of(books, "done").toFixed(0)} ms, page at rest after ${of(books, "rest").toFixed(0)} ms`;
  print("30 imports", tell("large"));
  print("in empty books", tell("empty"));
  return isWithin("ratio", ratio, limit);
}

/** @param {Page} page @param {string[]} paths */
const importAll = (page, paths) =>
  page.evaluate(
    async ({ paths, calm }) => {
      const [company] = await window.api.listCompanies();
      const { url, username, password } = await window.api.awaitInitialization(() => {});
      const headers = {
        "Content-Type": "application/json",
        Authorization: `Basic ${btoa(`${username}:${password}`)}`,
        "x-ferrolin-directory": encodeURIComponent(company?.workdir ?? ""),
      };
      let last = 0;
      const answers = new PerformanceObserver((list) => {
        const ends = list.getEntries().map(({ startTime, duration }) => startTime + duration);
        last = Math.max(last, ...ends);
      });
      answers.observe({ type: "resource" });
      const start = performance.now();
      for (const path of paths) {
        const body = JSON.stringify({
          tool: "document_action",
          args: { action: "IMPORT", params: { path } },
        });
        const answer = await fetch(`${url}/database/mcp-call`, { method: "POST", headers, body });
        const told = await answer.json();
        if (told.status !== "OK") throw new Error(JSON.stringify(told));
      }
      const done = performance.now();
      last = done;
      while (performance.now() - last < calm) await new Promise((next) => setTimeout(next, 100));
      answers.disconnect();
      return { done: done - start, rest: last - start };
    },
    { paths, calm: CALM },
  );
