/*
 * Drives the whole application from outside, through its pages, its processes and its signals, to
 * see how windows, agent server and accounting tools recover from trouble. All tests but the last
 * share one application, and they build on each other: the page module that one of them loads and
 * the companies that they create or delete are still there for those that follow. Order therefore
 * matters. The last test starts an application of its own in a temporary home.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Database from "libsql";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { root } from "../scripts/lib/project.mjs";
import { firstScreen, type RunningApplication, startApplication } from "./support/application";
import { runInPage } from "./support/page-module";
import { waitLess } from "./support/quick-waits";

let application: RunningApplication;

beforeAll(async () => {
  application = await startApplication({ databases: ["552100554", "732829320"] });
});
afterAll(async () => {
  await application.stop();
});

/** Running processes: number, parent, command. */
const processes = () =>
  execFileSync("ps", ["-ww", "-eo", "pid=,ppid=,args="], { encoding: "utf8" }).split("\n");

/** The process of the agent server, which names itself. */
function agentServerPid(): number {
  // The second column of ps is the parent, so a sidecar belonging to another running application
  // isn't taken for this one.
  const own = new RegExp(`^\\s*(\\d+)\\s+${application.process.pid}\\s+Tolvo sidecar`);
  // Gives NaN when there is no such process, which the test of a dying server relies on while it
  // waits for the next one.
  return Number(
    processes()
      .map((line) => own.exec(line)?.[1])
      .find(Boolean),
  );
}

/** The accounting tool servers that the agent server runs. */
function toolServers(): string[] {
  // Without an agent server the pattern contains "NaN" and matches no line, so the list is empty.
  const own = new RegExp(`^\\s*\\d+\\s+${agentServerPid()}\\s.*vor-evovuz`);
  return processes().filter((line) => own.test(line));
}

test("a window waits for its server, says when it is out of reach, and comes back by itself", async () => {
  const { page } = application;
  await firstScreen(page).waitFor();

  const server = agentServerPid();
  // A stopped process keeps its sockets open but answers nothing, so requests hang instead of
  // being refused, and the page has to give up by its own timers.
  process.kill(server, "SIGSTOP");
  // As an init script it runs before the page's own scripts after the reload; calling it
  // afterwards would miss the timers set while loading.
  const inNextPage = await page.addInitScript(waitLess);
  try {
    await page.reload();
    await page.getByRole("alert").waitFor();
    expect(await page.getByRole("alert").textContent()).toContain("Local Server");
    await page.evaluate(() => window.waitAsUsual());
  } finally {
    // The server must go on even if the alert never came, or every later test would hang on it.
    // Disposing of the script keeps later page loads at their usual speed.
    await inNextPage.dispose();
    process.kill(server, "SIGCONT");
  }
  await firstScreen(page).waitFor();
});

test("a page opens a company's books behind the accounting tools", async () => {
  const { page } = application;
  // Loads the module for the shared page; the next tests use window.platform there without loading
  // it again, as the page isn't reloaded in between.
  await runInPage(page, join(root, "tests/fixtures/platform.ts"));
  const answer = await page.evaluate(async () => {
    const { platform } = window;
    const siren = "552100554";
    await platform.createCompany(siren, "Œuvres & Cie");
    await platform.bootDatabase(siren);
    // Read straight after booting, because deleting the company further down may change both.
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

test("a company opened in a second window is closed in the first, and stays away once deleted", async () => {
  const { page } = application;
  await page.evaluate(async () => {
    await window.platform.createCompany("552100554", "Première");
    await window.platform.createCompany("732829320", "Seconde");
    await window.platform.bootDatabase("552100554");
  });
  // Waiting starts before the menu action, so that a window which opens quickly isn't missed.
  const opening = page.context().waitForEvent("page");
  await page.evaluate(() => window.platform.runDesktopMenuAction("window.new"));
  const second = await opening;
  // It opens the last company by itself first.
  await second.locator("[contenteditable]").waitFor();
  await runInPage(second, join(root, "tests/fixtures/platform.ts"));
  await second.evaluate(() => window.platform.bootDatabase("732829320"));
  // Both values are read in one call, so that the pair belongs to the same moment. The first
  // window gets no call to close its company: it has to notice by itself.
  const shown = () => page.evaluate(() => [window.platform.dbReady(), window.platform.dbError()]);
  await expect.poll(shown).toEqual([false, "Cette société n’est plus ouverte."]);

  await second.evaluate(() => window.platform.deleteCompany("552100554"));
  // Polled, since a process may end a little after the deletion. One tool server may stay, as the
  // second window still has its company open.
  await expect.poll(() => toolServers().length).toBe(1);
  // The catch turns the error into text, which the page can hand over as a plain value. If booting
  // succeeded there would be no such text, and the check would fail.
  const refusal = page.evaluate(() => window.platform.bootDatabase("552100554").catch(String));
  expect(await refusal).toContain("Aucune entreprise trouvée pour le SIREN 552100554");

  // The same number is used for a new company, to show that the deletion leaves nothing in its
  // way. The health request goes straight to the server and names the new company's folder in a
  // header, so the answer doesn't depend on what a window has open.
  const health = await page.evaluate(async () => {
    const { platform, __TOLVO__: server } = window;
    const { workdir = "" } = await platform.createCompany("552100554", "Première, de retour");
    await platform.setMcpDatabase(await platform.startPostgresServer("552100554"), {
      siren: "552100554",
    });
    const headers = {
      authorization: `Basic ${btoa(`ferrolin:${server?.serverPassword}`)}`,
      "x-ferrolin-directory": workdir,
    };
    return (await fetch(`${server?.serverUrl}/database/health`, { headers })).json();
  });
  expect(health).toEqual({ healthy: true });
  await second.close();
});

test("an agent server that dies comes back, and knows the open company", async () => {
  const { page } = application;
  const deadlines = () => page.evaluate(() => window.platform.syncFiscalDeadlines());
  // This company was created in an earlier test, and is not created again here.
  await page.evaluate(() => window.platform.bootDatabase("732829320"));
  expect(await deadlines()).toEqual([]);
  const server = agentServerPid();
  process.kill(server, "SIGKILL");
  // The killed one may take a moment to go.
  await vi.waitFor(() => {
    // Between the two servers the number is NaN, which fails the first check; while the killed one
    // is still listed, the second fails. Either way waitFor tries again.
    const next = agentServerPid();
    expect(next).toBeGreaterThan(0);
    expect(next).not.toBe(server);
  });
  // The company isn't booted again, so the new server must have learnt of it in some other way.
  // Early calls may fail while it starts, hence the repeated tries.
  await vi.waitFor(async () => expect(await deadlines()).toEqual([]));
});

test("the keyboard zooms the page", async () => {
  const { page } = application;
  const zoom = () => page.evaluate(() => window.api.getZoomFactor());
  await page.keyboard.press("Control+=");
  await vi.waitFor(async () => expect(await zoom()).toBe(1.2));
  // Also puts the zoom back for the tests that follow on the same page.
  await page.keyboard.press("Control+0");
  await vi.waitFor(async () => expect(await zoom()).toBe(1));
});

test("the keyboard opens another window", async () => {
  const { page } = application;
  const opening = page.context().waitForEvent("page");
  await page.keyboard.press("Control+Shift+N");
  const second = await opening;
  await second.locator("[contenteditable]").waitFor();
  await second.close();
});

test("a window whose last company was deleted goes on with the one that another window makes", async () => {
  const { page } = application;
  await page.evaluate(async () => {
    const { api } = window;
    // Deletes whatever earlier tests left, one after another, so that this test starts from no
    // company at all.
    for (const { siren } of await api.listCompanies()) await api.deleteCompany(siren);
    // The event is sent by hand, as if the user had come back to this window, since the changes
    // are made through window.api behind the page's back.
    window.dispatchEvent(new Event("focus"));
  });
  await firstScreen(page).waitFor();
  await page.evaluate(async () => {
    await window.api.createCompany("552100554", "Atelier");
    window.dispatchEvent(new Event("focus"));
  });
  await page.getByRole("heading", { name: "Atelier" }).waitFor();
  const open = () => page.evaluate(() => window.api.getPostgresStatus());
  await expect.poll(open).toMatchObject({ siren: "552100554" });
});

test("a server that can't start is told with its reason", async () => {
  const home = mkdtempSync(join(tmpdir(), "tolvo-newer-"));
  const data = join(home, "data/ferrolin");
  mkdirSync(data, { recursive: true });
  const database = new Database(join(data, "ferrolin.db"));
  // The file is otherwise empty; its version number alone is to make the server refuse it. It is
  // closed before the application starts, so that nothing here still holds it.
  database.pragma("user_version = 9999");
  database.close();

  const broken = await startApplication({ home });
  try {
    const details = broken.page.getByRole("textbox");
    await details.waitFor();
    expect(await details.inputValue()).toContain("plus récente");
  } finally {
    // The application is stopped before its home is removed, as it may still be using files there.
    await broken.stop();
    rmSync(home, { recursive: true, force: true });
  }
});
