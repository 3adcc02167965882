import type { Page } from "playwright";
import { rolldown } from "rolldown";

/** Runs a module of ours in the application's real page, beside its own code. */
export async function runInPage(page: Page, entry: string): Promise<void> {
  const bundle = await rolldown({
    input: entry,
    platform: "browser",
    resolve: { conditionNames: ["browser", "import", "default"] },
  });
  const { output } = await bundle.generate({ format: "iife", codeSplitting: false });
  await bundle.close();
  await page.evaluate(output[0].code);
}
