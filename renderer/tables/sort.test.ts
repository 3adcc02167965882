/*
 * Checks the order of `sortRows` for numbers, French texts, mixed columns, codes and missing
 * values.
 */
import { expect, test } from "vitest";
import { sortRows } from "./sort";

const sorted = (cells: unknown[], order: "asc" | "desc" = "asc") =>
  sortRows(
    cells.map((cell, place) => ({ cell, place })),
    "cell",
    order,
  ).map(({ cell }) => cell);

// Empty text counts as 0 and so stands between -1 and 2.5, while null goes last.
test.each<[string, unknown[], unknown[]]>([
  ["amounts and written amounts", [10, "9", null, -1, "", 2.5], [-1, "", 2.5, "9", 10, null]],
  [
    "texts as the French do",
    ["zèbre", "Écluse", "eau", undefined],
    ["eau", "Écluse", "zèbre", undefined],
  ],
  ["numbers inside texts", ["FA-10", "FA-2"], ["FA-2", "FA-10"]],
  ["numbers before texts", ["abc", 12, "3"], ["3", 12, "abc"]],
])("%s", (_, cells, expected) => {
  expect(sorted(cells)).toEqual(expected);
});

// By size, 44571 would come last; as a code it stands before 512, since 4 comes before 5.
test("codes are read from the left", () => {
  const accounts = ["707", "512", "44571", "401"].map((code) => ({ code }));
  expect(sortRows(accounts, "code", "asc", true).map(({ code }) => code)).toEqual([
    "401",
    "44571",
    "512",
    "707",
  ]);
});

test("missing values come last both ways, and equal rows keep their order", () => {
  expect(sorted([1, null, 3, undefined, 2], "desc")).toEqual([3, 2, 1, null, undefined]);
  const rows = [
    { day: "2026-11-02", id: 1 },
    { day: "2026-11-01", id: 2 },
    { day: "2026-11-02", id: 3 },
  ];
  // Ids 1 and 3 share a day and stay in that order both ways: ties go by position, which the
  // direction does not turn round.
  const ids = (order: "asc" | "desc") => sortRows(rows, "day", order).map(({ id }) => id);
  expect([ids("asc"), ids("desc")]).toEqual([
    [2, 1, 3],
    [1, 3, 2],
  ]);
});
