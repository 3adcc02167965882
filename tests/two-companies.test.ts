/*
 * Runs the application with two companies and disturbs it: database servers are killed, a data
 * folder is given a wrong version, and health requests are cut off. The tests check that rows stay
 * with their company, that confirmed changes are kept once, and that the window returns to a
 * company that works. They share one application and the two companies made at the start, so none
 * of them can run without that setup.
 */
import { readFileSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { globSync } from "tinyglobby";
import { afterAll, beforeAll, expect, test } from "vitest";
import { root } from "../scripts/lib/project.mjs";
import { firstScreen, type RunningApplication, startApplication } from "./support/application";
import type { Company } from "./support/page-books";
import { runInPage } from "./support/page-module";
import { waitLess } from "./support/quick-waits";

/** Each stops one database server and starts another: more of them are for a patient hour. */
const switches = Number(process.env.TOLVO_TEST_SWITCHES ?? 8);
const sirens = ["552100554", "732829320"] as const;
/**
 * The order counts: the first number is the company that fails to open in the last test, the
 * second the one to which the window must return.
 */
const [other, former] = sirens;
let application: RunningApplication;
let companies: Company[];

beforeAll(async () => {
  application = await startApplication({ databases: sirens });
  await firstScreen(application.page).waitFor();
  // The module has to run in the page before the calls to window.books below.
  await runInPage(application.page, join(root, "renderer/data/testing/two-companies.ts"));
  companies = await application.page.evaluate(
    async ([first, second]) => [
      await window.books.createCompany(first),
      await window.books.createCompany(second),
    ],
    sirens,
  );
});
afterAll(async () => {
  await application.stop();
});

/** Ends the running database server as a crash does; while companies change there is none. */
function killDatabase() {
  // The first two lines of the lock are the server's process number and its data folder. The
  // command line must name that folder before anything is killed. Where /proc doesn't exist,
  // reading it throws and the lock is passed over.
  const clusters = { cwd: application.home, absolute: true };
  for (const lock of globSync("**/postgres-embedded/*/postmaster.pid", clusters)) {
    try {
      // The lock outlives its server, and the number may be another program's by then.
      const [pid = "", folder = ""] = readFileSync(lock, "utf8").split("\n");
      const program = readFileSync(`/proc/${pid}/cmdline`, "utf8");
      if (!program.includes(folder)) continue;
      // A connection that outlives its server may end in the middle of a commit.
      const connections = readFileSync(`/proc/${pid}/task/${pid}/children`, "utf8").trim();
      for (const one of [pid, ...connections.split(" ")]) process.kill(Number(one), "SIGKILL");
    } catch {
      // It ended meanwhile.
    }
  }
}

// The time allowed grows with the switches: 8 of them give 300,000 + 240,000 ms, which is nine
// minutes.
test(
  "two companies in turn never see each other's rows, and every change is made once",
  async () => {
    const { page } = application;
    // A kill falls every ten seconds, whatever the page is doing. The timer is cleared even if the
    // run fails, or it would go on killing servers during the later tests.
    const crashes = setInterval(killDatabase, 10_000);
    const { made, strangers, shown } = await page
      .evaluate(({ companies, switches }) => window.books.switchAtRandom(companies, switches), {
        companies,
        switches,
      })
      .finally(() => clearInterval(crashes));
    const names = await page.evaluate((companies) => window.books.names(companies), companies);

    expect(strangers).toEqual([]);
    // Guards the check above: finding no strangers would mean little if hardly any rows had been
    // shown.
    expect(shown).toBeGreaterThan(switches);
    // Nobody can tell whether a change was made when the server died in its commit.
    const done = made.flatMap(({ name, done }) => (done ? [name] : []));
    // Names beyond the confirmed ones are allowed, but the next check forbids any name twice. So a
    // change that was made but not confirmed passes, and one that was repeated doesn't.
    expect(names).toEqual(expect.arrayContaining(done));
    expect(new Set(names).size).toBe(names.length);
    // Keeps the test from passing with mostly failed changes: of 50 tried, at least 46 must be
    // confirmed.
    expect(done.length).toBeGreaterThan(made.length * 0.9);
  },
  300_000 + switches * 30_000,
);

test("a database that died comes back by itself", async () => {
  const { page } = application;
  const [company] = companies;
  if (!company) throw new Error("There is no company.");
  await page.evaluate(({ siren }) => window.platform.bootDatabase(siren), company);
  killDatabase();
  // Nothing boots the database again here, so the work itself has to bring the server back.
  const report = await page.evaluate((company) => window.books.work(company), company);
  expect(report).toEqual({ done: true });
});

async function choose(siren: string) {
  const { page } = application;
  await page.getByRole("button", { name: "Changer de société" }).click();
  await page.getByRole("menuitem", { name: siren }).click();
}

async function expectFormer() {
  const { page } = application;
  await page.getByRole("heading", { name: former }).waitFor();
  await page.getByRole("textbox", { name: /Tolvo/ }).waitFor();
  const running = () => page.evaluate(() => window.api.getPostgresStatus());
  await expect.poll(running).toMatchObject({ siren: former });
}

test("a company that can't be opened leaves the window with the former one", async () => {
  const { page, home } = application;
  // Booting it first makes it the company that the reloaded window opens by itself.
  await page.evaluate((siren) => window.platform.bootDatabase(siren), former);
  await page.reload();
  await expectFormer();

  const [version = ""] = globSync(`**/${other}/PG_VERSION`, { cwd: home, absolute: true });
  await writeFile(version, "17\n");
  await choose(other);
  await page.getByText("format PostgreSQL 17").waitFor();
  await expectFormer();
  // Put back before the second attempt, which would otherwise fail for the same reason as the
  // first.
  await writeFile(version, "18\n");

  // Its server starts and its first screen shows, but its books stay out of reach.
  await page.route("**/database/health", (route) => {
    // Requests for the former company must go through, since the window has to return to it while
    // this route is still in place.
    const folder = route.request().headers()["x-ferrolin-directory"];
    return folder?.includes(other) ? route.abort() : route.continue();
  });
  await choose(other);
  await page.getByRole("heading", { name: other }).waitFor();
  // Only timers set from now on are shortened, so the first screen above still had its usual time.
  await page.evaluate(waitLess);
  await page.getByText("Cannot reach").waitFor();
  await page.evaluate(() => window.waitAsUsual());
  await expectFormer();
});
