/*
 * Runs `periodStatus` over a table of days and changes to one open month, and compares the phase
 * and the two permissions. Each row gives the day, the change, then the expected phase,
 * `declarable` and `closable`.
 */
import { expect, test } from "vitest";
import { type ObligationState, type PeriodState, periodStatus } from "./status";

/**
 * `ready_on` is the day after March ends, so the form becomes ready on the very day the month
 * counts as over.
 */
const due: ObligationState = {
  form_code: "CA3",
  due_date: "2026-04-21",
  status: "PENDING",
  ready_on: "2026-04-01",
};
const march: PeriodState = {
  start_date: "2026-03-01",
  end_date: "2026-03-31",
  stage: "open",
  managed_externally: false,
  obligations: [due],
  obstacles: 0,
};
/**
 * Without `to_correct` a filed form is settled, which lets the month close.
 */
const filed = { obligations: [{ ...due, status: "FILED" as const }] };

test.each([
  ["2026-03-31", {}, "in_progress", false, false],
  ["2026-04-01", {}, "ready_to_declare", true, false],
  ["2026-04-01", { obstacles: 1 }, "prerequisites_pending", false, false],
  ["2026-04-01", filed, "ready_to_close", true, true],
  ["2026-04-01", { ...filed, obstacles: 1 }, "declared", false, false],
  ["2026-04-01", { ...filed, stage: "closed" as const }, "closed", false, false],
  ["2026-04-01", { managed_externally: true }, "managed_externally", false, false],
  // An instalment is prepared before its quarter ends.
  [
    "2026-03-01",
    { obligations: [{ ...due, form_code: "2571", ready_on: "2026-03-01" }] },
    "ready_to_declare",
    true,
    false,
  ],
  // Paid before its quarter ends, and one that nobody owes.
  ["2026-03-20", filed, "ready_to_close", true, true],
  [
    "2026-03-20",
    { obligations: [{ ...due, status: "EXEMPT" as const }] },
    "in_progress",
    false,
    false,
  ],
  // Nothing to file: closable once it is over.
  ["2026-03-31", { obligations: [] }, "in_progress", false, false],
  ["2026-04-01", { obligations: [] }, "ready_to_close", true, true],
])("on %s with %o the period is %s", (today, change, phase, declarable, closable) => {
  // The spread is shallow: a row with its own `obligations` replaces the whole list, and fields it
  // doesn't name stay as in `march`.
  expect(periodStatus({ ...march, ...change }, today)).toMatchObject({
    phase,
    declarable,
    closable,
  });
});
