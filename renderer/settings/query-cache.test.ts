/*
 * Checks that the settings cache shares reads, forgets them on demand and never brings back an
 * outdated one.
 */
import { beforeEach, expect, test, vi } from "vitest";
import {
  invalidateTolvoSettingsQueries,
  loadTolvoSettingsQuery,
  settingsCacheVersion,
} from "./query-cache";

const banks = ["settings", "/c", "banks"];
// The cache belongs to the module, so entries would otherwise pass from one test to the next.
beforeEach(() => invalidateTolvoSettingsQueries());

test("tabs share one read until the books change, and a failed one is made again", async () => {
  // The second key is a copy, which shows that keys are compared by content.
  const load = vi.fn(async () => ["BNP"]);
  const both = await Promise.all(
    [banks, [...banks]].map((key) => loadTolvoSettingsQuery(key, load)),
  );
  expect([both, load.mock.calls.length]).toEqual([[["BNP"], ["BNP"]], 1]);

  // An unrelated prefix removes nothing here, yet the version still grows by one.
  const before = settingsCacheVersion();
  invalidateTolvoSettingsQueries(["settings", "/other"]);
  await loadTolvoSettingsQuery(banks, load);
  expect([load.mock.calls.length, settingsCacheVersion()]).toEqual([1, before + 1]);

  invalidateTolvoSettingsQueries(banks);
  load.mockRejectedValueOnce(new Error("gone"));
  await expect(loadTolvoSettingsQuery(banks, load)).rejects.toThrow("gone");
  expect(await loadTolvoSettingsQuery(banks, load)).toEqual(["BNP"]);
});

test("what was read before a change doesn't come back after it", async () => {
  // Keeps the promise's resolver, so that the old read can be answered after the new one has
  // begun.
  let answer = (_rows: string[]) => {};
  const late = loadTolvoSettingsQuery(
    banks,
    () =>
      new Promise<string[]>((resolve) => {
        answer = resolve;
      }),
  );
  invalidateTolvoSettingsQueries(banks);
  const fresh = loadTolvoSettingsQuery(banks, async () => ["new"]);
  answer(["old"]);
  expect([await late, await fresh]).toEqual([["old"], ["new"]]);
  // Had the late answer replaced the fresh entry, this would give "old"; had it removed it,
  // "unused".
  expect(await loadTolvoSettingsQuery(banks, async () => ["unused"])).toEqual(["new"]);
});
