import { playwright } from "@vitest/browser-playwright";
import solid from "vite-plugin-solid";
import { defineConfig } from "vitest/config";
import * as commands from "./renderer/sync/testing/server-commands.ts";

const launchOptions = {
  executablePath: process.env.TOLVO_BROWSER ?? "/usr/bin/chromium",
  args: ["--disable-background-networking", "--disable-component-update", "--disable-sync"],
};

/** Only what hangs may fail for its time: a busy machine makes everything many times slower. */
const patience = {
  setupFiles: ["tests/support/patience.ts"],
  testTimeout: 300_000,
  hookTimeout: 300_000,
  expect: { poll: { timeout: 60_000 } },
};

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: "programs",
          include: ["{main,bridge,platform,scripts}/**/*.test.ts"],
          ...patience,
        },
      },
      {
        plugins: [solid()],
        resolve: { conditions: ["browser", "development"] },
        test: {
          name: "page-rules",
          include: ["renderer/**/*.test.ts"],
          exclude: ["renderer/**/*.browser.test.*"],
          environment: "node",
          ...patience,
        },
      },
      {
        plugins: [solid()],
        // Pages fetch these when they first need them; found late, they would reload a running test.
        optimizeDeps: {
          include: ["@pierre/diffs", "@pierre/diffs/worker", "diff", "katex", "shiki/langs"],
        },
        test: {
          name: "page-components",
          include: ["renderer/**/*.browser.test.{ts,tsx}"],
          ...patience,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            connectTimeout: patience.hookTimeout,
            commands,
            provider: playwright({ launchOptions }),
            instances: [{ browser: "chromium" }],
          },
        },
      },
      {
        test: {
          name: "application",
          include: ["tests/**/*.test.ts"],
          ...patience,
          fileParallelism: false,
        },
      },
    ],
  },
});
