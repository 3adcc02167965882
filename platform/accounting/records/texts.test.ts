/*
 * Checks that `frenchDays` writes "1er" for the first of a month, but leaves 11, 21 and the time
 * 01:01 alone.
 */
import { expect, test } from "vitest";
import { frenchDays } from "./texts";

test.each<[string, Intl.DateTimeFormatOptions, string]>([
  ["2026-12-01", { dateStyle: "full" }, "mardi 1er décembre 2026"],
  ["2026-01-01", { day: "numeric", month: "short" }, "1er janv."],
  ["2026-12-11", { dateStyle: "long" }, "11 décembre 2026"],
  ["2021-12-21T01:01", { dateStyle: "long", timeStyle: "short" }, "21 décembre 2021 à 01:01"],
])("%s with %o", (moment, options, text) => {
  // Text and format both use UTC, so the machine's time zone can't move the day.
  expect(frenchDays({ ...options, timeZone: "UTC" })(new Date(`${moment}Z`))).toBe(text);
});
