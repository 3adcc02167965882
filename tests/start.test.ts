import { expect, test } from "vitest";
import { startApplication } from "./support/application";

test("the application opens its window, and ends when asked to", async () => {
  const application = await startApplication();
  await application.page.waitForFunction(() => document.body.textContent.trim() !== "");
  expect(await application.page.title()).toContain("Tolvo");
  expect(await application.stop()).toBe(0);
});
