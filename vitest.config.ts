import { playwright } from "@vitest/browser-playwright";
import solid from "vite-plugin-solid";
import { defineConfig } from "vitest/config";
import * as commands from "./renderer/sync/testing/server-commands.ts";
import { hangsAfter } from "./scripts/lib/running.mjs";
import { bundledPages } from "./tests/support/bundled-pages.ts";

const launchOptions = {
  executablePath: process.env.TOLVO_BROWSER ?? "/usr/bin/chromium",
  args: [
    "--disable-background-networking",
    "--disable-component-update",
    "--disable-sync",
    // Each page would bring two more for an address bar that nobody sees, with 300 files.
    "--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup",
  ],
};

/**
 * Whoever runs a few files hears soon of a broken one. A whole run, which sets `CI`, goes on beside other work
 * and on small machines, where everything takes many times longer: there only what hangs fails for its time.
 */
function patience(seconds: number) {
  const limit = process.env.CI ? hangsAfter(300_000) : seconds * 1000;
  const wait = process.env.CI ? hangsAfter(60_000) : limit / 2;
  return {
    setupFiles: ["tests/support/patience.ts"],
    provide: { wait },
    testTimeout: limit,
    hookTimeout: limit,
    expect: { poll: { timeout: wait } },
  };
}

/**
 * Browsers and databases keep more than one processor busy for each worker, and two projects of them run at
 * a time: more workers would only make pages draw late. The tests of programs come after them, and take all
 * processors.
 */
const heavy = { maxWorkers: "40%", sequence: { groupOrder: 0 } };
const light = { maxWorkers: "100%", sequence: { groupOrder: 1 } };

/**
 * Tests run most code a few times: making it quick takes longer than it saves, and no processor is free.
 * Later versions don't know the first option, and would start no test.
 */
const fewRuns = [
  ...(Number.parseInt(process.versions.node, 10) < 22 ? ["--interrupt-budget=660000"] : []),
  "--single-threaded-gc",
];

/** These replace modules, which the tests of other files then would get too. */
const needsOwnModules = [
  "main/companies/pieces/watcher.test.ts",
  "platform/agent-server/agent/tools/webfetch.test.ts",
];
const needsOwnScreenModules = [
  "renderer/analytics/files/files.test.ts",
  "renderer/forms/kept-record.test.ts",
];

const screens = {
  plugins: [solid()],
  resolve: { conditions: ["browser", "development"] },
};
const screenRules = {
  environment: "node" as const,
  ...light,
  ...patience(20),
  setupFiles: ["tests/support/patience.ts", "tests/support/page.ts"],
};

/** Of no use to whoever reads the output of a test that he works on. */
const harmless = /^ResizeObserver loop|^computations created outside a `createRoot`/;

export default defineConfig({
  test: {
    // Tests provoke errors on purpose: in a whole run only those that fail show what was written.
    silent: process.env.CI ? "passed-only" : false,
    onConsoleLog: (text) => !harmless.test(text),
    // Half of the time that tests of rules take went into the same modules, run after run.
    experimental: { fsModuleCache: true },
    // Counts here alone, for all projects.
    browser: { connectTimeout: 300_000 },
    projects: [
      {
        test: {
          name: "programs",
          include: ["{main,bridge,platform,scripts}/**/*.test.ts"],
          exclude: needsOwnModules,
          isolate: false,
          execArgv: fewRuns,
          ...light,
          ...patience(60),
          setupFiles: ["tests/support/patience.ts", "platform/accounting/testing/judged.ts"],
        },
      },
      {
        ...screens,
        test: {
          // Projects begin in the order of their names: the long tests of programs come first.
          name: "screen-rules",
          include: ["renderer/**/*.test.ts"],
          exclude: ["renderer/**/*.browser.test.*", ...needsOwnScreenModules],
          isolate: false,
          ...screenRules,
        },
      },
      {
        plugins: [bundledPages()],
        test: {
          name: "page-components",
          include: ["renderer/**/*.browser.test.{ts,tsx}"],
          // One page for all of a worker's files: most of their time went into loading the same modules.
          isolate: false,
          ...heavy,
          ...patience(20),
          setupFiles: ["tests/support/patience.ts", "tests/support/shared-page.ts"],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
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
          globalSetup: ["tests/support/built.ts"],
          // What drives the browser takes long to load.
          isolate: false,
          ...heavy,
          ...patience(120),
          setupFiles: ["tests/support/patience.ts", "tests/support/last-sight.ts"],
        },
      },
      { test: { name: "own-modules", include: needsOwnModules, ...light, ...patience(60) } },
      {
        ...screens,
        test: { name: "own-screen-modules", include: needsOwnScreenModules, ...screenRules },
      },
    ],
  },
});
