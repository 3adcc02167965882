/*
 * Checks that localDay takes the day from the TZ zone, not from UTC, on both sides of a new year.
 */
import { afterEach, expect, test, vi } from "vitest";
import { localDay } from "./days";

afterEach(() => vi.unstubAllEnvs());

test.each([
  ["Europe/Paris", "2026-12-31T23:30:00Z", "2027-01-01"],
  ["America/Martinique", "2027-01-01T03:30:00Z", "2026-12-31"],
])("for a user in %s, %s is on %s", (zone, moment, day) => {
  vi.stubEnv("TZ", zone);
  expect(localDay(new Date(moment))).toBe(day);
});
