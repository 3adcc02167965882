/*
 * Checks that table state outlives a redraw, that a filter change reaches only its readers, and
 * that closing a view drops its tables alone. The store belongs to the module, so state passes
 * from one test to the next unless it is forgotten.
 */
import { createEffect, createRoot } from "solid-js";
import { afterEach, expect, test } from "vitest";
import { forgetTableStates, patchTableState, useTableState } from "./table-state";

afterEach(() => ["v", "view://a", "view://a#b"].forEach(forgetTableStates));

test("a table drawn anew finds its state; only its first drawing sets the start", () => {
  useTableState("view://tiers", 1, { sortCol: "name" });
  patchTableState("view://tiers", 1, { searchQuery: "moulins", expandedGroups: new Set(["401"]) });
  expect(useTableState("view://tiers", 1, { sortCol: "amount" })).toMatchObject({
    sortCol: "name",
    searchQuery: "moulins",
    expandedGroups: new Set(["401"]),
  });
  // Patching a table not seen before creates it with the defaults, so the `sortCol` given
  // afterwards comes too late.
  patchTableState("view://tiers", 0, { sortOrder: "desc" });
  expect(useTableState("view://tiers", 0, { sortCol: "name" }).sortCol).toBe("");
});

test("a change of one filter is told to those who read that one", () => {
  patchTableState("v", 0, {
    columnFilters: { a: { type: "text", value: "x" }, b: { type: "text", value: "y" } },
  });
  const seen: string[] = [];
  const dispose = createRoot((end) => {
    const state = useTableState("v", 0);
    createEffect(() => seen.push(`a ${JSON.stringify(state.columnFilters.a)}`));
    createEffect(() => seen.push(`b ${JSON.stringify(state.columnFilters.b)}`));
    return end;
  });
  // Drops what the effects noted on their first run.
  seen.length = 0;
  // `b` is a new object with equal content, so its reader stays quiet; `a` is gone, so its reader
  // runs.
  patchTableState("v", 0, { columnFilters: { b: { type: "text", value: "y" } } });
  expect(seen).toEqual(["a undefined"]);
  patchTableState("v", 0, { columnFilters: {} });
  expect(useTableState("v", 0).columnFilters).toEqual({});
  dispose();
});

test("closed views are forgotten, whatever their keys hold", () => {
  for (const [view, index] of [
    ["view://a#b", 3],
    ["view://a", 0],
    ["view://a", 12],
  ] as const) {
    patchTableState(view, index, { searchQuery: "kept" });
  }
  forgetTableStates("view://a");
  expect(useTableState("view://a#b", 3).searchQuery).toBe("kept");
  expect(useTableState("view://a", 12).searchQuery).toBe("");
});
