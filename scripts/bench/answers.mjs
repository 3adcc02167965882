import { servePages, withBrowser, workOf } from "./browser.mjs";
import { median } from "./pages.mjs";
import { isWithin } from "./within.mjs";

const SECONDS = 5;

/** What an answer with tables and code costs while it is written, against the same text without form. */
export async function answers() {
  const limit = 1.4;
  // Found late, they would reload the page that is being measured.
  const pages = await servePages({
    optimizeDeps: { include: ["@pierre/diffs", "katex", "shiki/langs"] },
  });
  return withBrowser(pages, async (browser, origin) => {
    /** Milliseconds of the page's own time for each second of writing. */
    const costOf = async (/** @type {string} */ view) => {
      const page = await browser.newPage();
      await page.goto(`${origin}message/testing/writing.html?${view}`);
      const work = await workOf(page);
      // The first seconds also load and compile.
      await page.waitForFunction("window.write");
      await page.evaluate("write(2)");
      const before = await work();
      await page.evaluate(`write(${SECONDS})`);
      const cost = (((await work()) - before) / SECONDS) * 1_000;
      await page.close();
      return cost;
    };

    // The first page has the development server prepare everything.
    await costOf("markdown");
    /** @type {Record<"plain" | "markdown", number[]>} */
    const costs = { plain: [], markdown: [] };
    for (let run = 0; run < 3; run += 1) {
      costs.plain.push(await costOf("plain"));
      costs.markdown.push(await costOf("markdown"));
    }
    const [plain, markdown] = [median(costs.plain), median(costs.markdown)];
    process.stdout.write(`  plain text    ${plain.toFixed(0)} ms a second\n`);
    process.stdout.write(`  markdown      ${markdown.toFixed(0)} ms a second\n`);
    return isWithin("ratio", markdown / plain, limit, { width: 14 });
  });
}
