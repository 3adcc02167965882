import type { Page } from "playwright";
import { build } from "vite";
import solid from "vite-plugin-solid";

/** Runs a module of ours in the application's real page, beside its own code. */
export async function runInPage(page: Page, entry: string): Promise<void> {
  const bundles = await build({
    configFile: false,
    logLevel: "warn",
    plugins: [solid()],
    build: { write: false, lib: { entry, formats: ["iife"], name: "fixture" } },
  });
  const [bundle] = [bundles].flat();
  if (!bundle || !("output" in bundle)) throw new Error(`${entry} gave no script.`);
  await page.evaluate(bundle.output[0].code);
}
