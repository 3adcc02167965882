/*
 * Checks the date rules that place a period in an exercise, and the French wording of months and
 * states.
 */
import { expect, test } from "vitest";
import { initializePeriodMonthLabel } from "./new-period";
import {
  compareIsoAsc,
  containsPeriod,
  goesWithExercise,
  periodStateManagementLabel,
} from "./periods";

test("periods stand under their exercise, and say who looks after them", () => {
  // A missing end is compared as 9999-12-31, so this exercise takes in the period that ends on
  // 2025-06-30.
  const exercise = { id: "1", type: "EXERCICE", start_date: "2025-01-01", end_date: null };
  const vat = { id: "2", type: "TVA", start_date: "2025-04-01", end_date: "2025-06-30" };
  expect([containsPeriod(exercise, vat), containsPeriod(vat, vat)]).toEqual([true, false]);
  expect(compareIsoAsc(undefined, "2025-01-01")).toBe(1);
  expect(initializePeriodMonthLabel("2024-03")).toBe("mars 2024");
  // Closed both times, but the stage is told only where the period isn't managed elsewhere.
  const states = [false, true].map((managed_externally) =>
    periodStateManagementLabel({ stage: "closed", managed_externally, is_undecided: false }),
  );
  expect(states).toEqual(["Clôturée, gérée par Tolvo", "Écartée du workflow, gérée ailleurs"]);
});

test("who keeps an exercise keeps its periods", () => {
  const december = {
    type: "TVA",
    start_date: "2025-12-01",
    end_date: "2025-12-31",
    managed_externally: false,
  };
  // Keeps December's end, 2025-12-31: a period that ends on the exercise's last day still belongs
  // to it.
  const year = { ...december, type: "EXERCICE", start_date: "2025-01-01" };
  // Begins within the year but ends on 2026-01-31, and the end decides.
  const later = { ...december, end_date: "2026-01-31" };
  const periods = [{ ...year, managed_externally: true }, december, later];
  expect(periods.map((period) => goesWithExercise(period, periods))).toEqual([false, true, false]);
});
