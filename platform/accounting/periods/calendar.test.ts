/*
 * Pins down the fiscal calendar: which exercises exist around a day, which declarative periods
 * each one contains, and what they are called. The tables feed fixed dates through the pure
 * calendar functions, so no result depends on the current day. Most cases sit on a boundary, such
 * as a leap day, a founding date or a closing day that moved.
 */
import { expect, test } from "vitest";
import { exerciseHolding } from "../records/exercise";
import {
  besides,
  type CalendarRules,
  currentExercises,
  periodLabel,
  periodNames,
  periodsOfExercise,
} from "./calendar";

/**
 * Cases spread their own rules over this base; an undefined creationDate means that no exercise is
 * cut short at its start.
 */
const calendarYear: CalendarRules = {
  closingMonth: 12,
  closingDay: 31,
  vatRegime: "MENSUEL",
  corporateTax: true,
  creationDate: undefined,
};

test.each([
  ["2026-12-31", {}, "2026-01-01", "2026-12-31"],
  ["2026-01-01", { closingMonth: 6, closingDay: 30 }, "2025-07-01", "2026-06-30"],
  ["2026-07-01", { closingMonth: 6, closingDay: 30 }, "2026-07-01", "2027-06-30"],
  ["2024-02-29", { closingMonth: 2, closingDay: 29 }, "2023-03-01", "2024-02-29"],
  ["2024-03-01", { closingMonth: 2, closingDay: 29 }, "2024-03-01", "2025-02-28"],
  ["2026-05-01", { creationDate: "2026-03-15" }, "2026-03-15", "2026-12-31"],
])("the exercise of %s with %o", (day, rules, start, end) => {
  expect(exerciseHolding(day, { ...calendarYear, ...rules })).toEqual({ start, end });
});

// With today at 2026-06-15, a founding on 2025-09-10 precedes 2025-12-31, so the earlier exercise
// is kept but starts at the founding. A founding in 2027 takes the place of today.
test.each([
  ["an old company", "2010-05-01", ["2025-01-01", "2026-01-01"]],
  ["one founded last year", "2025-09-10", ["2025-09-10", "2026-01-01"]],
  ["one founded this year", "2026-02-01", ["2026-02-01"]],
  ["one to be founded", "2027-02-01", ["2027-02-01"]],
])("%s starts with the exercises it has lived", (_, creationDate, starts) => {
  const exercises = currentExercises("2026-06-15", { ...calendarYear, creationDate });
  expect(exercises.map(({ start }) => start)).toEqual(starts);
});

test.each([
  ["MENSUEL", true, { TVA: 12, IS_ACOMPTE: 4, IS_SOLDE: 1 }],
  ["TRIMESTRIEL", false, { TVA: 4 }],
  ["SIMPLIFIE", true, { TVA: 1, IS_ACOMPTE: 4, IS_SOLDE: 1 }],
  ["FRANCHISE", false, {}],
] as const)("periods under %s, corporate tax %s", (vatRegime, corporateTax, counts) => {
  const rules = { ...calendarYear, vatRegime, corporateTax };
  const [exercise, ...periods] = periodsOfExercise(
    { start: "2026-01-01", end: "2026-12-31" },
    rules,
  );
  expect(exercise.type).toBe("EXERCICE");
  const types = periods.map(({ type }) => type);
  // Types without a period have no key at all, which is why FRANCHISE without corporate tax
  // expects an empty object.
  expect(
    Object.fromEntries(
      [...new Set(types)].map((type) => [type, types.filter((one) => one === type).length]),
    ),
  ).toEqual(counts);
});

test("a first exercise that begins within a quarter has whole months and quarters", () => {
  const rules = { ...calendarYear, vatRegime: "TRIMESTRIEL" } as const;
  // Periods belong to an exercise by their end: the quarter holding 2026-02-10 ends on 2026-03-31,
  // inside it, and so keeps its start of 2026-01-01.
  const periods = periodsOfExercise({ start: "2026-02-10", end: "2026-12-31" }, rules);
  expect(periods.filter(({ type }) => type === "TVA")[0]).toMatchObject({
    start: "2026-01-01",
    end: "2026-03-31",
  });
});

test("a changed closing day leaves no gap and no overlap beside a kept exercise", () => {
  const kept = [{ start: "2026-01-01", end: "2026-12-31" }];
  expect(besides({ start: "2025-07-01", end: "2026-06-30" }, kept)).toEqual({
    start: "2025-07-01",
    end: "2025-12-31",
  });
  expect(besides({ start: "2026-07-01", end: "2027-06-30" }, kept)).toEqual({
    start: "2027-01-01",
    end: "2027-06-30",
  });
  // The kept year pushes the start to 2027-01-01, past the end of 2026-06-30, so nothing is left.
  expect(besides({ start: "2026-03-01", end: "2026-06-30" }, kept)).toBeUndefined();
});

// A TVA span is compared with the month, then the quarter, that holds its end; a full year matches
// neither and bears the year alone.
test.each([
  ["EXERCICE", "2025-07-01", "2026-06-30", "Exercice 2026"],
  ["TVA", "2026-02-01", "2026-02-28", "TVA février 2026"],
  ["TVA", "2026-01-01", "2026-03-31", "TVA T1 2026"],
  ["TVA", "2026-01-01", "2026-12-31", "TVA 2026"],
  ["IS_ACOMPTE", "2026-10-01", "2026-12-31", "Acompte IS T4 2026"],
  ["IS_SOLDE", "2026-01-01", "2026-12-31", "Solde IS 2026"],
] as const)("%s from %s to %s is called %s", (type, start, end, label) => {
  expect(periodLabel({ type, start, end })).toBe(label);
});

test("years that end in the same one bear their months", () => {
  const years = [
    { start: "2024-07-01", end: "2025-06-30" },
    { start: "2025-07-01", end: "2026-06-30" },
    { start: "2026-07-01", end: "2026-12-31" },
  ].map((span) => ({ type: "EXERCICE", ...span }) as const);
  // Only labels that occur twice get months, so 2025 stays plain.
  expect(periodNames(years)).toEqual([
    "Exercice 2025",
    "Exercice 2026 (juil. à juin)",
    "Exercice 2026 (juil. à déc.)",
  ]);
});
