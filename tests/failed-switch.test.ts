/*
 * Checks that a failed switch between two companies ends with the former one shown and its
 * database server running. The failure is caused twice, at different depths: first the database
 * can't start, then it starts but its health request is cut off. Each round begins and ends with
 * the former company, so the order of the steps matters.
 */
import { writeFile } from "node:fs/promises";
import { globSync } from "tinyglobby";
import { afterAll, beforeAll, expect, test } from "vitest";
import { firstScreen, type RunningApplication, startApplication } from "./support/application";

const [other, former] = ["552100554", "732829320"] as const;
let application: RunningApplication;

beforeAll(async () => {
  application = await startApplication({ databases: [other, former] });
  const { page } = application;
  await firstScreen(page).waitFor();
  // The former company comes last, so its server is the latest one started when the page reloads.
  for (const siren of [other, former]) {
    await page.evaluate(async (siren) => {
      await window.api.createCompany(siren, `Atelier ${siren}`);
      await window.api.startPostgresServer(siren);
    }, siren);
  }
  await page.reload();
});
afterAll(async () => {
  await application.stop();
});

async function choose(siren: string) {
  const { page } = application;
  await page.getByRole("button", { name: "Changer de société" }).click();
  await page.getByRole("menuitem", { name: siren }).click();
}

async function expectFormer() {
  const { page } = application;
  await page.getByRole("heading", { name: `Atelier ${former}` }).waitFor();
  await page.getByRole("textbox", { name: /Tolvo/ }).waitFor();
  const running = () => page.evaluate(() => window.api.getPostgresStatus());
  await expect.poll(running).toMatchObject({ siren: former });
}

test("a company that can't be opened leaves the window with the former one", async () => {
  const { page, home } = application;
  await expectFormer();

  const [version = ""] = globSync(`**/${other}/PG_VERSION`, { cwd: home, absolute: true });
  // PostgreSQL refuses a data folder whose PG_VERSION names another major version. The 18 must be
  // back before the second round, which needs this server to start.
  await writeFile(version, "17\n");
  await choose(other);
  await page.getByText("format PostgreSQL 17").waitFor();
  await expectFormer();
  await writeFile(version, "18\n");

  // Its server starts and its first screen shows, but its books stay out of reach.
  await page.route("**/database/health", (route) => {
    // Only requests for the other company's folder are cut off; those of the former must pass, or
    // the way back would fail too.
    const folder = route.request().headers()["x-ferrolin-directory"];
    return folder?.includes(other) ? route.abort() : route.continue();
  });
  await choose(other);
  await page.getByRole("heading", { name: `Atelier ${other}` }).waitFor();
  await page.getByText("Cannot reach").waitFor();
  await expectFormer();
});
