import { expect, test } from "vitest";
import { matchesSearch } from "./search";

test("a search compares raw values, whatever the form of the row", () => {
  const row = { date: "2024-03-31", label: "Loyer Mars", amount: 1234.5, note: null };
  expect(matchesSearch(row, "loyer")).toBe(true);
  expect(matchesSearch(row, "1234.5")).toBe(true);
  expect(matchesSearch(row, "1234,5")).toBe(false);
  expect(matchesSearch(row, "null")).toBe(false);
  expect(matchesSearch([undefined, "2024-03-31"], "2024-03")).toBe(true);
  expect(matchesSearch([null, undefined], "")).toBe(false);
});
