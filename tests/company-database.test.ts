/*
 * Exercises the page's platform functions, first in one window and then in two windows of the same
 * application. Both tests share the application started once, and the second creates 552100554
 * anew because the first ends by deleting it. What the windows report is held against the system's
 * process list and the server's health answer.
 */
import { execFileSync } from "node:child_process";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { root } from "../scripts/lib/project.mjs";
import { firstScreen, type RunningApplication, startApplication } from "./support/application";
import { runInPage } from "./support/page-module";

let application: RunningApplication;

beforeAll(async () => {
  application = await startApplication({ databases: ["552100554", "732829320"] });
  await firstScreen(application.page).waitFor();
  await runInPage(application.page, join(root, "tests/fixtures/platform.ts"));
});
afterAll(async () => {
  await application.stop();
});

test("a page opens a company's books behind the accounting tools", async () => {
  const answer = await application.page.evaluate(async () => {
    const { platform } = window;
    const siren = "552100554";
    await platform.createCompany(siren, "Œuvres & Cie");
    await platform.bootDatabase(siren);
    // Read while the company still exists, like the last session below; after the deletion that
    // session is null.
    const state = { ready: platform.dbReady(), error: platform.dbError() };
    const deadlines = await platform.syncFiscalDeadlines();
    const opened = await platform.getLastSessionSiren();
    await platform.deleteCompany(siren);
    return { ...state, deadlines, opened, left: await platform.getLastSessionSiren() };
  });
  expect(answer).toEqual({
    ready: true,
    error: undefined,
    deadlines: [],
    opened: "552100554",
    left: null,
  });
});

/** The accounting tool servers that the application's agent server runs. */
function toolServers(): string[] {
  const lines = execFileSync("ps", ["-ww", "-eo", "pid=,ppid=,args="], { encoding: "utf8" });
  // Captures the pid of a process whose parent is the application. If the application is 100, a
  // line beginning "120 100" gives 120, and a line with another parent gives undefined.
  const own = new RegExp(`^\\s*(\\d+)\\s+${application.process.pid}\\s`);
  const children = lines.split("\n").map((line) => own.exec(line)?.[1]);
  // Keeps the servers one level further down: a line beginning "130 120" counts, as 120 is a child
  // of the application. Servers that belong to another application on the same machine are left
  // out.
  return lines
    .split("\n")
    .filter((line) => line.includes("vor-evovuz"))
    .filter((line) => children.includes(line.trim().split(/\s+/)[1]));
}

test("a company opened in a second window is closed in the first, and stays away once deleted", async () => {
  const { page } = application;
  await page.evaluate(async () => {
    await window.platform.createCompany("552100554", "Première");
    await window.platform.createCompany("732829320", "Seconde");
    await window.platform.bootDatabase("552100554");
  });
  // The wait is set up before the menu action, or a window that opens quickly would be missed.
  const opening = page.context().waitForEvent("page");
  await page.evaluate(() => window.platform.runDesktopMenuAction("window.new"));
  const second = await opening;
  // It opens the last company by itself first.
  await second.locator("[contenteditable]").waitFor();
  await runInPage(second, join(root, "tests/fixtures/platform.ts"));
  await second.evaluate(() => window.platform.bootDatabase("732829320"));
  // The first window makes no call of its own here, so its state is polled until the change made
  // in the second one arrives.
  const shown = () => page.evaluate(() => [window.platform.dbReady(), window.platform.dbError()]);
  await expect.poll(shown).toEqual([false, "Cette société n’est plus ouverte."]);

  await second.evaluate(() => window.platform.deleteCompany("552100554"));
  // Both companies have been opened by now; after one is deleted, a single tool server may remain.
  await expect.poll(() => toolServers().length).toBe(1);
  const refusal = page.evaluate(() => window.platform.bootDatabase("552100554").catch(String));
  expect(await refusal).toContain("Aucune entreprise trouvee pour le SIREN 552100554");

  const health = await page.evaluate(async () => {
    const { platform, __TOLVO__: server } = window;
    const { workdir = "" } = await platform.createCompany("552100554", "Première, de retour");
    await platform.setMcpDatabase(await platform.startPostgresServer("552100554"), {
      siren: "552100554",
    });
    // Basic authentication takes user and password joined by a colon, in base64. The second header
    // names the folder of the company just created again.
    const headers = {
      authorization: `Basic ${btoa(`ferrolin:${server?.serverPassword}`)}`,
      "x-ferrolin-directory": workdir,
    };
    return (await fetch(`${server?.serverUrl}/database/health`, { headers })).json();
  });
  expect(health).toEqual({ healthy: true });
});
