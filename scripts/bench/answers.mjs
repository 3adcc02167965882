import { join } from "node:path";
import { root } from "../lib/project.mjs";
import { median } from "./pages.mjs";

const SECONDS = 5;

/** What an answer with tables and code costs while it is written, against the same text without form. */
export async function answers() {
  const limit = 1.4;
  const { chromium } = await import("playwright");
  const vite = await import("vite");
  const pages = await vite.createServer({
    configFile: join(root, "renderer/vite.config.ts"),
    server: { port: 0 },
    // Found late, they would reload the page that is being measured.
    optimizeDeps: { include: ["@pierre/diffs", "katex", "shiki/langs"] },
    logLevel: "error",
  });
  await pages.listen();
  const browser = await chromium.launch({
    executablePath: process.env.TOLVO_BROWSER ?? "/usr/bin/chromium",
  });
  const origin = pages.resolvedUrls?.local[0] ?? "";

  /** Milliseconds of the page's own time for each second of writing. */
  const costOf = async (/** @type {string} */ view) => {
    const page = await browser.newPage();
    await page.goto(`${origin}message/testing/writing.html?${view}`);
    const client = await page.context().newCDPSession(page);
    // What else the machine does meanwhile does not count.
    await client.send("Performance.enable", { timeDomain: "threadTicks" });
    const busy = async () => {
      const { metrics } = await client.send("Performance.getMetrics");
      return metrics.find(({ name }) => name === "TaskDuration")?.value ?? 0;
    };
    // The first seconds also load and compile.
    await page.waitForFunction("window.write");
    await page.evaluate("write(2)");
    const before = await busy();
    await page.evaluate(`write(${SECONDS})`);
    const cost = (((await busy()) - before) / SECONDS) * 1_000;
    await page.close();
    return cost;
  };

  try {
    // The first page has the development server prepare everything.
    await costOf("markdown");
    /** @type {Record<"plain" | "markdown", number[]>} */
    const costs = { plain: [], markdown: [] };
    for (let run = 0; run < 3; run += 1) {
      costs.plain.push(await costOf("plain"));
      costs.markdown.push(await costOf("markdown"));
    }
    const [plain, markdown] = [median(costs.plain), median(costs.markdown)];
    const ratio = markdown / plain;
    process.stdout.write(`  plain text    ${plain.toFixed(0)} ms a second\n`);
    process.stdout.write(`  markdown      ${markdown.toFixed(0)} ms a second\n`);
    process.stdout.write(`  ratio         ${ratio.toFixed(2)} (at most ${limit})\n`);
    return ratio <= limit;
  } finally {
    await browser.close();
    await pages.close();
  }
}
