/*
 * Follows the built application from its first window to the end of its last process. The first
 * four tests share one run and depend on their order: the second creates the company 123456789,
 * the third has it opened after a reload, and the fourth stops the application. The last test has
 * a home of its own and starts there twice, with the list of companies altered in between.
 */
import { execFileSync } from "node:child_process";
import { existsSync, rmSync } from "node:fs";
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { globSync } from "tinyglobby";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { createFerrolinClient } from "../platform/agent-server/client";
import { type RunningApplication, startApplication } from "./support/application";

let application: RunningApplication;

beforeAll(async () => {
  application = await startApplication();
});
afterAll(async () => {
  // The fourth test has stopped it already. A second stop finds the exit code there and removes a
  // home that may be gone, which `force` allows.
  await application.stop();
});

/** Running processes with their parents. */
function processes(): Map<number, number> {
  // The `=` after each column leaves out the header line. Processes in state `Z` have ended and
  // only wait for their parent to collect them, so they are dropped; the empty last line has no
  // state and goes too.
  const lines = execFileSync("ps", ["-eo", "pid=,ppid=,stat="], { encoding: "utf8" }).split("\n");
  return new Map(
    lines
      .map((line) => line.trim().split(/\s+/))
      .filter(([, , state]) => state && !state.startsWith("Z"))
      .map(([pid, parent]) => [Number(pid), Number(parent)]),
  );
}

/** A process and all that it started, however deep. */
function family(pid: number, all = processes()): number[] {
  // The list is handed down, so the whole walk sees one moment. If 10 started 11 and 11 started
  // 12, `family(10)` gives `[10, 11, 12]`.
  const children = [...all].filter(([, parent]) => parent === pid);
  return [pid, ...children.flatMap(([child]) => family(child, all))];
}

test("the application opens its window, and takes a later link", async () => {
  const { page } = application;
  await page.waitForFunction(() => document.body.textContent.trim() !== "");
  expect(await page.title()).toContain("Tolvo");
  const server = await page.evaluate(() => window.api.awaitInitialization(() => {}));
  expect(server.url).toMatch(/^http:\/\/127\.0\.0\.1:\d+$/);

  // Not awaited here: the promise resolves only when a link arrives, and the listener has to be
  // asked for before the second start sends one.
  const links = page.evaluate(() => new Promise((resolve) => window.api.onDeepLink(resolve)));
  // The second start hands its link over and ends with 0. `--other` must not be passed on as a
  // link.
  expect(await application.startAgain("tolvo://second", "--other")).toBe(0);
  expect(await links).toEqual(["tolvo://second"]);
  // The page has taken it: after a reload it is not followed again.
  expect(await page.evaluate(() => window.api.consumeInitialDeepLinks())).toEqual([]);
});

test("a page creates a company, opens its books, saves and restores them", async () => {
  const { page, home } = application;
  const backup = join(home, "sauvegarde.zip");
  const answers = await page.evaluate(async (backup) => {
    const { api } = window;
    const siren = "123456789";
    // Listens before the file is written further down, and is awaited last. Reports without files
    // are passed over.
    const piece = new Promise((resolve) =>
      api.onTolvoPiecesDetected(({ files: [file] }) => file && resolve(file.filename)),
    );
    const { workdir } = await api.createCompany(siren, "Atelier");
    // The number is taken by now, so this must fail. The message is kept as a value, so that the
    // rest goes on.
    const refused = await api.createCompany(siren, null).catch((error) => error.message);
    const address = await api.startPostgresServer(siren);
    await api.exportBackup(siren, backup);
    const restored = await api.importBackup(backup, true);
    await api.setPiecesFolder(siren, workdir);
    await api.startPiecesWatcher(siren);
    await api.writeTextFile(`${workdir}/pieces/a.csv`, "a;b");
    const { version } = await api.testPostgresConnection();
    const wsl = await api.wslServers.getState();
    return { address, refused, restored, version, wsl: wsl.runtime, piece: await piece };
  }, backup);
  expect(answers).toMatchObject({
    address: expect.stringMatching(/^postgresql:\/\/postgres:[^@]+@localhost:54\d\d\/tolvo$/),
    refused: expect.stringContaining("Une entreprise existe déjà pour le SIREN 123456789"),
    restored: { status: "restored" },
    version: expect.stringContaining("PostgreSQL 18.3"),
    wsl: { available: false },
    piece: "a.csv",
  });
  expect(existsSync(backup)).toBe(true);
  // `output` has gathered everything since the start, so this covers each step above, the backup
  // and the restore included.
  expect(application.output()).not.toContain(new URL(answers.address).password);
});

test("a company that nobody has opened yet opens by itself, however late its page comes", async () => {
  const { page, home } = application;
  await page.evaluate(() => window.api.stopPostgresServer());
  // With the server stopped and these notes deleted, the reload can't simply carry on with a
  // company that was open before.
  for (const note of globSync("**/current-work-session.json", { cwd: home, absolute: true })) {
    rmSync(note);
  }
  // Holds back the script of the company's page for three seconds, to give the late page that the
  // test is about.
  await page.route("**/company-route-*.js", async (route) => {
    await pause(3_000);
    await route.continue();
  });
  await page.reload();
  await page.getByRole("heading", { name: "Atelier" }).waitFor();
  const open = () => page.evaluate(() => window.api.getPostgresStatus());
  await expect.poll(open).toMatchObject({ siren: "123456789" });
});

test("the application ends with all it started", async () => {
  // Collected before the stop: once a parent has ended, its children get another one and can't be
  // traced back to the application.
  const started = family(application.process.pid ?? 0);
  expect(started.length).toBeGreaterThan(2);
  expect(await application.stop()).toBe(0);
  // Some processes may outlast the main one for a moment, so the check is repeated until none of
  // them is left.
  await vi.waitFor(() => expect(started.filter((pid) => processes().has(pid))).toEqual([]));
});

test("a company whose deletion was cut short leaves no conversations to the next one", async () => {
  const home = await mkdtemp(join(tmpdir(), "tolvo-deletion-"));
  // Registered before the stops in `start`. Vitest runs these in reverse order, so the home is
  // removed after the applications have ended.
  onTestFinished(() => rm(home, { recursive: true, force: true, maxRetries: 50 }));
  const start = async () => {
    const started = await startApplication({ home });
    onTestFinished(async () => void (await started.stop()));
    const { page, stop } = started;
    const server = await page.evaluate(() => window.api.awaitInitialization(() => {}));
    const headers = { authorization: `Basic ${btoa(`ferrolin:${server.password}`)}` };
    const { session } = createFerrolinClient({ baseUrl: server.url, headers, throwOnError: true });
    return { page, stop, session };
  };
  const first = await start();
  const { workdir: directory } = await first.page.evaluate(() =>
    window.api.createCompany("123456789", "Atelier"),
  );
  await first.session.create({ directory });
  await first.stop();

  const [list = ""] = globSync("**/companies.json", { cwd: home, absolute: true });
  const { companies } = JSON.parse(await readFile(list, "utf8"));
  // Imitates a deletion that got no further than its mark: the company is flagged, but its entry
  // and its conversation are still there.
  const deleted = companies.map((company: object) => ({ ...company, state: "deleted" }));
  await writeFile(list, JSON.stringify({ companies: deleted }));
  const next = await start();
  // The next start must finish the deletion by itself. Once the number is gone from the list, the
  // conversations of the same folder are asked for, and the one created above must not be among
  // them.
  await expect.poll(() => readFile(list, "utf8")).not.toContain("123456789");
  expect((await next.session.list({ directory })).data).toEqual([]);
});
