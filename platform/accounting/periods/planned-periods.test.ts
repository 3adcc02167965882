/*
 * Runs the comparison of wanted and stored periods on plain data, without a database. The usual
 * course is to plan from nothing, turn what that adds into stored periods with an id and a fixed
 * flag, and plan again by changed rules. What then stands under add and remove is compared with
 * the expected days. Days are ISO strings, so they sort and compare as text. Today is passed in,
 * so no result depends on the clock.
 */
import { expect, test } from "vitest";
import { holds } from "../records/exercise";
import type { CalendarRules, PlannedPeriod } from "./calendar";
import { exercisesSince, planPeriods } from "./planned-periods";

const monthly: CalendarRules = {
  closingMonth: 12,
  closingDay: 31,
  vatRegime: "MENSUEL",
  corporateTax: false,
  creationDate: "2026-01-01",
};
const today = "2026-05-10";

/**
 * Stands in for the stored calendar: everything that a plan from nothing adds, with the given ones
 * fixed. For the monthly rules per_0 is the exercise and per_1 to per_12 are its months.
 */
function planned(rules: CalendarRules, fixed: (period: PlannedPeriod) => boolean) {
  return planPeriods(today, rules, []).add.map((period, index) => ({
    ...period,
    id: `per_${index}`,
    fixed: fixed(period),
  }));
}

test("the same settings change nothing", () => {
  const existing = planned(monthly, () => false);
  expect(planPeriods(today, monthly, existing)).toEqual({ add: [], remove: [], move: [] });
});

test("after a change to quarters, filed months stay with their whole quarter", () => {
  const existing = planned(
    monthly,
    ({ type, start }) => type === "EXERCICE" || start === "2026-02-01",
  );
  const { add, remove } = planPeriods(today, { ...monthly, vatRegime: "TRIMESTRIEL" }, existing);
  // The first quarter overlaps the fixed February and is blocked. January and March overlap no
  // other wanted period, so they stay beside it, while April to December give way to three
  // quarters.
  expect(add.map(({ start }) => start)).toEqual(["2026-04-01", "2026-07-01", "2026-10-01"]);
  expect(remove.map(({ start }) => start)).toEqual(
    existing.slice(1).flatMap(({ start }) => (start < "2026-04-01" ? [] : start)),
  );
});

const workDays = ["2025-02-03", "2025-09-20", "2026-01-14", "2026-02-03"];
/**
 * Gives each exercise the first and last of the days that it holds, as the database would. Without
 * such a day, and for returns, worked is null. Nothing is fixed here, so the rules alone decide
 * what stays.
 */
const worked = (periods: readonly PlannedPeriod[], days = workDays) =>
  periods.map((period, index) => {
    const own = days.filter((day) => period.type === "EXERCICE" && holds(period, day));
    const [start = "", end = ""] = [own[0], own.at(-1)];
    return { ...period, id: `per_${index}`, fixed: false, worked: start ? { start, end } : null };
  });

test("a closing month that was wrong all along changes worked years too, one that moved those since", () => {
  const rules = { ...monthly, creationDate: undefined, vatRegime: "FRANCHISE" } as const;
  const years = worked(planPeriods(today, rules, []).add);
  const inJune = { ...rules, closingMonth: 6, closingDay: 30 };
  // Applies add and remove to the years and returns the resulting spans. It leaves out move, so a
  // period listed there would show its old first day.
  const endsOf = (asked: CalendarRules) => {
    const { add, remove } = planPeriods(today, asked, years);
    const left = years.filter((period) => !remove.includes(period));
    return [...left, ...add].map(({ start, end }) => [start, end]).sort();
  };
  // The work of 2025 runs from 3 February to 20 September. The walk through it first meets the
  // year that ends in June 2025, goes on at 1 July and plans the next one, so both days stay
  // covered.
  expect(endsOf(inJune)).toEqual([
    ["2024-07-01", "2025-06-30"],
    ["2025-07-01", "2026-06-30"],
  ]);
  const former = { closingMonth: 12, closingDay: 31, until: "2026-06-30" };
  // With a former closing day until 30 June 2026 the year 2025 keeps its end, and 2026 is cut
  // short at the change.
  expect(endsOf({ ...inJune, formerClosing: former })).toEqual([
    ["2025-01-01", "2025-12-31"],
    ["2026-01-01", "2026-06-30"],
  ]);
  // The last year ends on 31 December 2026, so the next begins the day after and runs to the first
  // closing day by the new rules, which makes six months.
  expect(exercisesSince(years, "2027-02-01", inJune)).toEqual([
    { start: "2027-01-01", end: "2027-06-30" },
  ]);
});

test.each([
  ["with a quarter", "2026-07-01", ["09-30", "12-31"]],
  ["within a quarter", "2026-05-01", ["09-30", "12-31"]],
  ["with the year", "2026-01-01", ["03-31", "06-30", "09-30", "12-31"]],
])("a rhythm of returns that began %s leaves the months before", (_, until, quarters) => {
  const formerVat = { vatRegime: "MENSUEL", until } as const;
  const rules = { ...monthly, vatRegime: "TRIMESTRIEL", formerVat } as const;
  const { add } = planPeriods(
    today,
    rules,
    planned(monthly, () => false),
  );
  // Cutting off the year leaves month and day. A change on 1 May falls within the quarter from
  // April to June, which keeps its months, so the result equals that of 1 July.
  expect(add.map(({ end }) => end.slice(5))).toEqual(quarters);
});

test("a closing day corrected at once leaves no returns of months before the first exercise", () => {
  const rules = { ...monthly, creationDate: undefined };
  const existing = planPeriods("2026-12-24", rules, []).add.map((period, index) => ({
    ...period,
    id: `per_${index}`,
    fixed: false,
  }));
  const inJune = { ...rules, closingMonth: 6, closingDay: 30 };
  const { remove } = planPeriods("2026-12-24", inJune, existing);
  // By the June calendar the first exercise begins on 1 July 2025. The months from then on match
  // wanted ones and stay; the six before it belong to no planned exercise and go.
  expect(remove.flatMap(({ type, end }) => (type === "TVA" ? end : []))).toEqual([
    ...["2025-01-31", "2025-02-28", "2025-03-31", "2025-04-30", "2025-05-31", "2025-06-30"],
  ]);
});

test("a return that was filed for months without entries keeps its exercise", () => {
  const inSeptember = { ...monthly, creationDate: "2024-03-15", closingMonth: 9, closingDay: 30 };
  const existing = worked(planPeriods("2026-02-24", inSeptember, []).add, ["2025-02-03"]).map(
    (period) => ({ ...period, fixed: period.start === "2024-11-01" }),
  );
  const inDecember = { ...inSeptember, closingMonth: 12, closingDay: 31 };
  const { add } = planPeriods("2026-02-24", inDecember, existing);
  const years = add.filter(({ type }) => type === "EXERCICE");
  // The two current years and the work of February 2025 would leave 2024 out. November 2024 is
  // fixed and lies in a stored exercise, so the year that holds its end is planned as well.
  expect(years.some((year) => holds(year, "2024-11-30"))).toBe(true);
});

test("a closing day that is corrected back leaves no exercise of the next year", () => {
  const inDecember = { ...monthly, creationDate: undefined };
  const inJune = { ...inDecember, closingMonth: 6, closingDay: 30 };
  const existing = planPeriods("2026-09-10", inJune, []).add.map((period, index) => ({
    ...period,
    id: `per_${index}`,
    fixed: false,
  }));
  const { add, remove } = planPeriods("2026-09-10", inDecember, existing);
  const left = [...existing.filter((period) => !remove.includes(period)), ...add];
  // The exercise from July 2026 to June 2027 holds today, so its end must not call for a year
  // 2027. As text, every day of 2027 is greater than "2027" and 31 December 2026 is not.
  expect(left.filter(({ end }) => end > "2027")).toEqual([]);
});

const startOfYear = { ...monthly, creationDate: undefined };
test.each([
  ["before June", "2026-05-10", 6, startOfYear],
  ["behind June", "2026-12-24", 6, startOfYear],
  ["in March", "2026-03-20", 3, startOfYear],
  ["with instalments of corporate tax", "2026-12-24", 3, { ...startOfYear, corporateTax: true }],
  ["by quarters", "2026-12-01", 11, { ...startOfYear, vatRegime: "TRIMESTRIEL" } as const],
  ["with one yearly return", "2026-12-24", 11, { ...startOfYear, vatRegime: "SIMPLIFIE" } as const],
  ["in the first year", "2026-12-24", 6, { ...monthly, corporateTax: true }],
])("a closing month changed and changed back leaves all as it was: %s", (_, now, month, rules) => {
  // One change of settings: work is assigned anew to whichever exercise holds it, then the plan is
  // applied. Ids are given afresh each round, so they are no part of the result.
  const settle = (periods: readonly PlannedPeriod[], asked: CalendarRules) => {
    const existing = worked(periods, rules.creationDate ? workDays.slice(2) : workDays);
    const { add, remove } = planPeriods(now, asked, existing);
    const kept = existing.filter((period) => !remove.includes(period));
    return [...kept, ...add].map(({ type, start, end }) => ({ type, start, end }));
  };
  const told = (periods: readonly PlannedPeriod[]) =>
    periods.map(({ type, start, end }) => `${type} ${start} ${end}`).sort();
  const before = settle([], rules);
  const between = settle(before, { ...rules, closingMonth: month, closingDay: 30 });
  expect(told(settle(between, rules))).toEqual(told(before));
});

test("a year added by hand stays, and follows the new calendar", () => {
  const byHand = planned(monthly, () => false).map((period) => ({
    ...period,
    start: period.start.replace("2026", "2021"),
    end: period.end.replace("2026", "2021"),
  }));
  // Without work and away from today, the year 2021 is planned again from its last day. The
  // creation date has to be unset, since a year that ended before it would not be kept.
  expect(planPeriods(today, { ...monthly, creationDate: undefined }, byHand).remove).toEqual([]);
  const quarterly = { ...monthly, creationDate: undefined, vatRegime: "TRIMESTRIEL" } as const;
  const { add, remove } = planPeriods(today, quarterly, byHand);
  expect(add.filter(({ end }) => end < "2022").map(({ end }) => end)).toEqual([
    "2021-03-31",
    "2021-06-30",
    "2021-09-30",
    "2021-12-31",
  ]);
  // The twelve months go; the exercise itself has the same days in both calendars and stays.
  expect(remove).toHaveLength(12);
});

test("the exemption from VAT takes unworked VAT periods away", () => {
  const existing = planned(monthly, ({ type }) => type === "EXERCICE");
  const { add, remove } = planPeriods(today, { ...monthly, vatRegime: "FRANCHISE" }, existing);
  expect(add).toEqual([]);
  expect(remove).toHaveLength(12);
});

test("an exercise in work gets its yearly returns when the regime begins to ask for them", () => {
  const none = { ...monthly, vatRegime: "FRANCHISE" } as const;
  const existing = planned(none, () => true);
  const asked = { ...none, vatRegime: "SIMPLIFIE", corporateTax: true } as const;
  // The exercise is fixed but not closed, so returns within it may still be added. Instalments are
  // left out of the comparison.
  const yearly = planPeriods(today, asked, existing).add.filter(
    ({ type }) => type !== "IS_ACOMPTE",
  );
  const year = { start: "2026-01-01", end: "2026-12-31" };
  expect(yearly).toEqual([
    { type: "TVA", ...year },
    { type: "IS_SOLDE", ...year },
  ]);
});

test("a new VAT regime doesn't reach back into a closed exercise", () => {
  const franchise = { ...monthly, creationDate: undefined, vatRegime: "FRANCHISE" } as const;
  const years = planPeriods(today, franchise, []).add.map((period, index) => ({
    ...period,
    id: `per_${index}`,
    fixed: true,
    closed: period.end < today,
  }));
  const { add, remove } = planPeriods(today, { ...franchise, vatRegime: "MENSUEL" }, years);
  expect(remove).toEqual([]);
  // Both years are fixed, but 2025 is also closed, and that is what keeps its months from being
  // added. The twelve that remain belong to 2026.
  expect(add.map(({ start }) => start.slice(0, 4))).toEqual(Array(12).fill("2026"));
});

test("exercises missed while the application was closed follow without a gap", () => {
  const last = { start: "2023-04-01", end: "2023-12-31" };
  expect(
    exercisesSince([last], "2026-01-01", monthly).map(({ start, end }) => [start, end]),
  ).toEqual([
    ["2024-01-01", "2024-12-31"],
    ["2025-01-01", "2025-12-31"],
    ["2026-01-01", "2026-12-31"],
  ]);
  // On the last day of an exercise nothing follows yet.
  expect(exercisesSince([last], "2023-12-31", monthly)).toEqual([]);
  // One that was added for a later year leaves them their place.
  const ahead = { start: "2025-07-01", end: "2026-06-30" };
  // The exercise ahead begins after today, so it doesn't count as the last one. It still limits
  // the new ones: 2025 ends on 30 June, the day before it starts.
  expect(exercisesSince([last, ahead], "2025-01-01", monthly)).toEqual([
    { start: "2024-01-01", end: "2024-12-31" },
    { start: "2025-01-01", end: "2025-06-30" },
  ]);
});
