/*
 * Checks which periods `withEarlier` returns for a chosen one, on a small calendar of two
 * exercises that meet on 1 July 2026.
 */
import { expect, test } from "vitest";
import { withEarlier } from "./periods";

const period = (
  id: string,
  type: string,
  start_date: string,
  end_date: string,
  isKept = false,
) => ({
  ...{ id, type, start_date, end_date, managed_externally: isKept },
});
/**
 * June lies in the first exercise, so "septembre" doesn't bring it along; July is managed
 * externally and October comes later, which leaves August.
 */
const periods = [
  period("2025", "EXERCICE", "2025-07-01", "2026-06-30"),
  period("2026", "EXERCICE", "2026-07-01", "2027-06-30"),
  period("juin", "TVA", "2026-06-01", "2026-06-30"),
  period("juillet", "TVA", "2026-07-01", "2026-07-31", true),
  period("août", "TVA", "2026-08-01", "2026-08-31"),
  period("septembre", "TVA", "2026-09-01", "2026-09-30"),
  period("octobre", "TVA", "2026-10-01", "2026-10-31"),
  period("acompte", "IS_ACOMPTE", "2026-07-01", "2026-09-15"),
];

test.each([
  ["septembre", ["août", "septembre"]],
  ["juin", ["juin"]],
  ["2026", ["2026"]],
])("with %s go the earlier ones of its exercise that are still here", (id, along) => {
  const chosen = periods.find((one) => one.id === id) ?? period(id, "", "", "");
  expect(withEarlier(chosen, periods).map((one) => one.id)).toEqual(along);
});
