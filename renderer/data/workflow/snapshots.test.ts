/*
 * Checks when workflow snapshots are read again and what a failed read leaves behind. In most
 * tests the stub for `workflow_status` counts its calls, so the inventory tells which read it came
 * from, while `requests` tells how many were made. Fake timers let a test step past the five
 * seconds for which a snapshot is fresh.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { announce } from "../../foundation/window-events";
import { openDatabase } from "../testing/open-database";

beforeEach(() => {
  vi.useFakeTimers();
  // Failures are provoked below; the spy keeps them off the console and lets a test count them.
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const counted = (count: number) => ({ presentation: { inventory: { count } } });
const reads = (requests: readonly { name: string }[]) =>
  requests.filter(({ name }) => name === "workflow_status").length;

test("a snapshot is read once by all screens, and anew when it is old or the books changed", async () => {
  let count = 0;
  const { database, requests } = openDatabase({ workflow_status: () => counted(++count) }, "/f");
  await database.loadInventory(database.inventoryPeriodId());
  // No period is chosen yet, so `loadInventory` returns before it asks.
  expect(requests).toEqual([]);
  await Promise.all([database.loadInventory("P1"), database.loadInventory("P1")]);
  await vi.advanceTimersByTimeAsync(1_000);
  await database.loadInventory("P1");
  // Three loads, two of them at once and one a second later, share a single read.
  expect(reads(requests)).toBe(1);
  // This makes 6,000 ms since the first read, past the 5,000 for which it was fresh.
  await vi.advanceTimersByTimeAsync(5_000);
  await database.loadInventory("P1");
  expect(database.workflowDataForPeriod("P1")?.inventory).toEqual({ count: 2 });

  announce("tolvo-db-changed", {});
  await vi.advanceTimersByTimeAsync(0);
  // P1 isn't the period in view, so the announcement alone causes no read. Once it is the work
  // context, the next announcement does.
  expect(reads(requests)).toBe(2);
  database.setCurrentWorkContext({ kind: "period", periodId: "P1" });
  announce("tolvo-db-changed", {});
  await vi.advanceTimersByTimeAsync(0);
  expect(reads(requests)).toBe(3);
});

test("no snapshot is fresh after others changed the books, nor one that was being read then", async () => {
  let count = 0;
  const { database, requests } = openDatabase({ workflow_status: () => counted(++count) }, "/h");
  await database.loadInventory("P2");
  announce("tolvo-db-changed", {});
  // This read is under way when the books change again, so its answer is out of date on arrival.
  // It takes a third read to settle both loads.
  const reading = database.loadInventory("P2");
  await vi.waitFor(() => expect(reads(requests)).toBe(2));
  announce("tolvo-db-changed", {});
  await Promise.all([reading, database.loadInventory("P2")]);
  expect(database.workflowDataForPeriod("P2")?.inventory).toEqual({ count: 3 });
  await database.loadInventory("P2");
  expect(reads(requests)).toBe(3);
});

test("after a change of one's own the plan of another scope is read again", async () => {
  let count = 0;
  const { database, requests } = openDatabase({ workflow_status: () => counted(++count) }, "/i");
  await database.loadGlobalWorkflowSummary();
  database.setCurrentWorkContext({ kind: "period", periodId: "P1" });
  await database.loadInventory("P1");
  // The reads so far are one global and one of P1. The mutation outdates both: P1 is read a third
  // time, and the global snapshot a fourth, although it is only moments old.
  await database.runMutation({ key: ["settle"], run: async () => ({}) });
  await database.loadInventory("P1");
  expect(reads(requests)).toBe(3);
  await database.loadGlobalWorkflowSummary();
  expect(database.globalWorkflowData().inventory).toEqual({ count: 4 });
});

test.each([
  ["of open books is logged", true, 1],
  ["of books that another window closed is not", false, 0],
])("a failure %s", async (_, dbReady, logged) => {
  const refusal = { status: "ERROR", message: "Base fermée" };
  const { database } = openDatabase({ workflow_status: refusal }, "/j", dbReady);
  await database.loadGlobalWorkflowSummary();
  expect(database.queryState(["workflow", "__global__"])?.error).toBe("Base fermée");
  expect(console.error).toHaveBeenCalledTimes(logged);
});

test("a read that fails leaves the snapshot and says why", async () => {
  let answer: object = counted(1);
  const { database } = openDatabase({ workflow_status: () => answer }, "/g");
  await database.loadGlobalWorkflowSummary();
  // The stub looks at `answer` on each call, so the next read fails while the first snapshot is
  // kept.
  answer = { status: "ERROR", message: "Base fermée" };
  await database.revalidateQueries([["workflow"]]);
  expect(database.globalWorkflowData().inventory).toEqual({ count: 1 });
  expect(database.queryState(["workflow", "__global__"])).toMatchObject({
    loading: false,
    error: "Base fermée",
  });
});
