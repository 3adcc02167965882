/*
 * Checks how settled points are read from raw rows and how pages of them are asked for. The first
 * tests call the parsing functions directly; the later ones build pages from bare hours and hand
 * them out through a scripted loader.
 */
import { expect, test } from "vitest";
import {
  normalizeResolvedPhaseId,
  type ResolvedPage,
  toResolvedBlockings,
} from "./resolved-blockings";
import { createWorkflowResolvedStore } from "./resolved-store";

// The cases cover, in turn, an alias with spaces and capitals that wins over its code, an unknown
// stage kept as it is, a phase taken from the code, and the default when neither is given.
test.each([
  [" Extraction ", "no_match", "validation"],
  ["closing", undefined, "closing"],
  [null, "partial_payment", "reconciliation"],
  [undefined, undefined, "validation"],
])("stage %s with code %s is filed under its phase", (stage, code, phase) => {
  expect(normalizeResolvedPhaseId(stage, code)).toBe(phase);
});

test("a settled point names its piece in a few words", () => {
  const rows = [
    { period_id: "P1", entity_nature: "FACTURE_FOURNISSEUR", entity_amount: -12.5, actor: "LLM" },
    { period_id: "P1", entity_amount: "", actor: "USER", resolved_at: "2025-01-02T00:00:00.000Z" },
    { period_id: "P2" },
  ];
  // The amount is rounded by its absolute value, so -12.5 becomes -13, where Math.round alone
  // would give -12. The row of P2 is filtered out, which is why two remain of three.
  expect(toResolvedBlockings(rows, "P1")).toMatchObject([
    { entityLabel: "facture fournisseur · -13€", source: "agent", resolvedAt: Number.NaN },
    { entityLabel: null, source: "user", resolvedAt: Date.UTC(2025, 0, 2) },
  ]);
});

/**
 * Hours count from the Unix epoch, so hour 8 is 08:00 on 1 January 1970.
 */
const page = (hours: readonly number[], hasMore = true): ResolvedPage => ({
  entries: toResolvedBlockings(
    hours.map((hour) => ({ resolved_at: new Date(hour * 3_600_000).toISOString() })),
  ),
  hasMore,
});
const open = (...pages: ResolvedPage[]) => {
  const store = createWorkflowResolvedStore();
  const asked: unknown[] = [];
  // Each call takes the next page off the list and notes its query; once the list is empty, it
  // fails as if offline.
  store.setLoadFn(async (query) => {
    asked.push(query);
    return pages.shift() ?? Promise.reject(new Error("offline"));
  });
  // Turns times back into hours, so that expectations read like the input.
  return { store, asked, hours: () => store.resolved().map((one) => one.resolvedAt / 3_600_000) };
};

test("older points follow those that are shown, a reload begins anew", async () => {
  const { store, asked, hours } = open(page([9, 8]), page([7], false), page([10, 9]));
  await store.refresh();
  await store.loadMore(null);
  expect(hours()).toEqual([9, 8, 7]);
  expect(asked[1]).toEqual({ periodId: null, beforeTs: "1970-01-01T08:00:00.000Z" });
  await store.loadMore();
  expect(asked).toHaveLength(2);
  await store.refreshLoaded();
  expect(hours()).toEqual([10, 9]);
  await store.refresh();
  expect(hours()).toEqual([10, 9]);
});

test("what was asked for before all was cleared never shows", async () => {
  const { store, hours } = open(page([1]));
  const refresh = store.refresh("P1");
  store.clearAll();
  await refresh;
  expect(hours()).toEqual([]);
});

test("older points follow only what they were asked for", async () => {
  const { store, hours } = open(page([9, 8]), page([7]), page([7]));
  await store.refresh();
  await Promise.all([store.loadMore(), store.loadMore()]);
  expect(hours()).toEqual([9, 8, 7]);

  let answer = (_page: ResolvedPage) => {};
  store.setLoadFn(() => new Promise((resolve) => (answer = resolve)));
  const older = store.loadMore();
  store.setLoadFn(async () => page([10, 9]));
  await store.refreshLoaded();
  answer(page([6]));
  await older;
  expect(hours()).toEqual([10, 9]);
});
