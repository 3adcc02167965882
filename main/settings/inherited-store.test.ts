/*
 * Runs the cleanup twice on one temporary folder and shows that the first run's marker stops the
 * second. New settingsStores objects are made for the runs and the key check, so the results come
 * from the files and not from a store held in memory.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { sanitizeInheritedStore } from "./inherited-store";
import { settingsStores } from "./stores";

test("inherited page state goes at the first start, and only then", () => {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-inherited-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const workspace = join(folder, "ferrolin.workspace.a1.dat");
  const global = settingsStores(folder).open("ferrolin.global.dat");
  writeFileSync(workspace, "{}");
  global.set("layout", "{}");
  global.set("language", "fr");

  sanitizeInheritedStore(settingsStores(folder), folder);
  expect(existsSync(workspace)).toBe(false);
  expect(settingsStores(folder).open("ferrolin.global.dat").keys()).toEqual(["language"]);

  // The same file appears again after the marker was set, so this time it has to stay.
  writeFileSync(workspace, "{}");
  sanitizeInheritedStore(settingsStores(folder), folder);
  expect(existsSync(workspace)).toBe(true);
});
