import { join } from "node:path";
import { root } from "../lib/project.mjs";
import { browserProgram } from "../lib/setup.mjs";

/** @typedef {import("playwright").Browser} Browser */
/** @typedef {import("playwright").Page} Page */

export const configFile = join(root, "renderer/vite.config.ts");

/**
 * Serves the pages from their sources.
 * @param {import("vite").InlineConfig} [settings]
 */
export async function servePages(settings) {
  const { createServer } = await import("vite");
  const pages = await createServer({
    configFile,
    server: { port: 0 },
    logLevel: "error",
    ...settings,
  });
  return pages.listen();
}

/**
 * Shows served pages in a browser without windows, for the length of the work.
 * @template Result
 * @param {Pick<import("vite").ViteDevServer, "resolvedUrls" | "close">} pages
 * @param {(browser: Browser, origin: string) => Promise<Result>} work
 */
export async function withBrowser(pages, work) {
  const { chromium } = await import("playwright");
  const browser = await chromium.launch({ executablePath: browserProgram() });
  try {
    return await work(browser, pages.resolvedUrls?.local[0] ?? "");
  } finally {
    await browser.close();
    await pages.close();
  }
}

/**
 * Reads the seconds that a page has worked, on a core of its own: what else the machine does doesn't count.
 * @param {Page} page
 */
export async function workOf(page) {
  const client = await page.context().newCDPSession(page);
  await client.send("Performance.enable", { timeDomain: "threadTicks" });
  return async () => {
    const { metrics } = await client.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "TaskDuration")?.value ?? 0;
  };
}
