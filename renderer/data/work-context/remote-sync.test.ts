/*
 * Tests the data layer as a page uses it: telling the tools the work context, reading the periods
 * on offer and keeping them over a remount. Each test opens its own directory, because what is
 * known is kept per directory beyond the life of one database and would leak into the next test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { announce } from "../../foundation/window-events";
import { openDatabase } from "../testing/open-database";
import type { PeriodWorkContext } from "./work-context";

// Faked timers also hold `Date.now()` still, so a list stays fresh for the whole test.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const period = (periodId: string): PeriodWorkContext => ({ kind: "period", periodId });
const leave = () => announce("tolvo-company-scope-changed", { mode: "company", siren: "0" });

test("the tools are told the work contexts in order, each only when it changes", async () => {
  const { database, requests } = openDatabase({}, "/a");
  const sync = (id: string) => database.ensureRemoteWorkContextSynced(period(id));
  // All four are queued before the first goes out. The second A finds itself told already, B
  // replaces it, and the last A must be told anew; the fifth call below adds nothing.
  await Promise.all([sync("A"), sync("A"), sync("B"), sync("A")]);
  await sync("A");
  expect(requests.map(({ args }) => args.period_id)).toEqual(["A", "B", "A"]);
});

test("a refused work context is told again, one of a company that was left never counts", async () => {
  const replies: { set_work_context: object } = {
    set_work_context: { status: "ERROR", error: "Période inconnue" },
  };
  const { database, requests } = openDatabase(replies, "/b");
  const sync = () => database.ensureRemoteWorkContextSynced(period("A"));
  await expect(sync()).rejects.toThrow("Période inconnue");
  replies.set_work_context = { status: "OK" };
  // The call is only queued here, and the company is left before its turn comes. It fails without
  // a request, so the two requests are the refused one and the last.
  const waiting = sync();
  leave();
  await expect(waiting).rejects.toThrow("Work context sync invalidated");
  await sync();
  expect(requests).toHaveLength(2);
});

test("the periods on offer are read once in a while, and after the one worked on is gone", async () => {
  let contexts = [{ period_id: "P1" }, { period_id: "P2" }];
  const { database, requests } = openDatabase({ work_contexts: () => ({ contexts }) }, "/c");
  // Two loads at once share one request, and the third finds the list fresh.
  await Promise.all([database.loadWorkContextOptions(), database.loadWorkContextOptions()]);
  await database.loadWorkContextOptions();
  expect(requests).toHaveLength(1);
  database.setCurrentWorkContext(period("P2"));
  database.persistInventoryPeriodId("P2");
  const before = database.workContextOptions();
  await database.loadWorkContextOptions({ force: true });
  // The same array, not just an equal one: an unchanged answer isn't set again, so nothing that
  // shows the options is run anew.
  expect(database.workContextOptions()).toBe(before);

  contexts = [{ period_id: "P1" }];
  // Only a load with closed periods proves that P2 is gone. It then clears both the work context
  // and the inventory period.
  await database.loadWorkContextOptions({ includeClosed: true });
  expect(database.currentWorkContext()).toEqual({ kind: "global" });
  expect(database.inventoryPeriodId()).toBeNull();
});

test("a remounted screen starts from what the page knows, another company's from nothing", async () => {
  const contexts = [{ period_id: "P1" }];
  const first = openDatabase({ work_contexts: { contexts } }, "/d");
  await first.database.loadWorkContextOptions();
  first.close();
  // This server has no periods to give, so the one found can only come from what the first
  // database left behind.
  const again = openDatabase({}, "/d").database;
  expect(again.workContextOptions()).toHaveLength(1);
  expect(openDatabase({}, "/e").database.workContextOptions()).toEqual([]);
});
