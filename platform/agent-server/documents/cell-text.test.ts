/*
 * Checks how a cell's number becomes a day, a time, a duration or an amount, depending on its
 * format alone. Day 46112 less 25569 is 20543 days after 1970 began, which is 2026-03-31.
 */
import { expect, test } from "vitest";
import { cellText, formatCode } from "./cell-text.mjs";

const cell = { type: "n", format: "", value: "", isComputed: false };

test.each([
  ["yyyymmdd", "46112", "2026-03-31"],
  ["[$-40C]d mmmm yyyy;@", "46112.5", "2026-03-31T12:00"],
  ["h:mm:ss.000", "0.395833333333333", "09:30"],
  ["[h]:mm", "1.5625", "37:30"],
  ['# ##0.00" DH"', "46112", "46112"],
  ["[Red]0.00 \\d", "46112", "46112"],
  ["0.00", "11.110000000000001", "11.11"],
  [formatCode("22"), "46112", "2026-03-31"],
  [formatCode("46"), "1.5", "36:00"],
  [formatCode("4"), "46112", "46112"],
])("as %s, %s is read as %s", (format, value, text) => {
  expect(cellText({ ...cell, format, value }, false)).toBe(text);
});

test("a day of an old Mac's calendar is that day, and its time of day no day", () => {
  // 44650 and the 1462 days between the two calendars make 46112.
  expect(cellText({ ...cell, format: "d/m/yyyy", value: "44650" }, true)).toBe("2026-03-31");
  // Below 1 the number is read as a clock time before any days are added.
  expect(cellText({ ...cell, format: "h:mm", value: "0.5" }, true)).toBe("12:00");
});

test("a formula that nobody has computed says so, one without text is empty", () => {
  expect(cellText({ ...cell, isComputed: true }, false)).toBe("[non calculé]");
  expect(cellText({ ...cell, type: "str", isComputed: true }, false)).toBe("");
});
