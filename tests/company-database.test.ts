import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { root } from "../scripts/lib/project.mjs";
import { type RunningApplication, startApplication } from "./support/application";
import { runInPage } from "./support/page-module";

let application: RunningApplication;

beforeAll(async () => {
  application = await startApplication();
  await application.page.getByText("La comptabilité de votre société").waitFor();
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
