/*
 * Checks the pure rules behind the choice of a period: how a new load is joined with the known
 * options, into which section each period falls and in what order, and how a deadline is worded.
 * The rows are partial on purpose and go through `toWorkContextOptions`, so its defaults are
 * tested along with them. Dates of today are passed in, which keeps the results free of the real
 * clock.
 */
import { expect, test } from "vitest";
import { reconcileLoadedWorkContextOptions, toWorkContextOptions } from "./options";
import { getWorkScopeDeadlineBadge, partitionWorkScopeSections } from "./scope-sections";
import type { PeriodWorkContext } from "./work-context";

const periods = (...rows: object[]) => toWorkContextOptions(rows);
const ids = (options: readonly { periodId: string }[]) => options.map(({ periodId }) => periodId);
const onP2: PeriodWorkContext = { kind: "period", periodId: "P2" };

test("a load of open periods keeps the closed ones that are known, and the current period", () => {
  const previous = periods({ period_id: "P1", stage: "closed" }, { period_id: "P2" });
  const loaded = periods({ period_id: "P3" }, { label: "without id" });
  const open = { previous, loaded, current: onP2, includeClosed: false };
  const kept = reconcileLoadedWorkContextOptions(open);
  // P3 is loaded and P1 is kept as closed. P2 was open and is missing, so it goes, and the row
  // without an id never becomes an option.
  expect(ids(kept.options)).toEqual(["P3", "P1"]);
  expect([...kept.removedPeriodIds]).toEqual(["P2"]);
  // P2 may just have been closed, which a load of open periods can't tell.
  expect(kept.shouldResetCurrent).toBe(false);

  const all = reconcileLoadedWorkContextOptions({ ...open, includeClosed: true });
  expect(ids(all.options)).toEqual(["P3"]);
  expect(all.shouldResetCurrent).toBe(true);
});

test("periods stand in the section of what is to do, the most urgent first", () => {
  // The ids say what each row stands for. "instalment" belongs to the exercise whose id is
  // "closed", and is closable, so it follows that year into the closed section.
  const options = periods(
    { period_id: "closed", stage: "closed", closable: true, end_date: "2024-12-31" },
    { period_id: "elsewhere", phase: "managed_externally", end_date: "2023-12-31" },
    { period_id: "later", end_date: "2025-06-30" },
    { period_id: "undated" },
    { period_id: "may", end_date: "2025-03-31", due_date: "2025-05-10" },
    { period_id: "april", end_date: "2025-03-31", due_date: "2025-04-30" },
    { period_id: "ends today", end_date: "2025-04-15" },
    { period_id: "closable", closable: true },
    { period_id: "last year", period_type: "EXERCICE", end_date: "2024-12-31", closable: true },
    { period_id: "this year", period_type: "EXERCICE", end_date: "2025-12-31" },
    { period_id: "filed", phase: "declared", end_date: "2025-03-31" },
    { period_id: "instalment", closable: true, end_date: "2022-03-31", exercise_id: "closed" },
    { period_id: "year", period_type: "EXERCICE", stage: "closed", end_date: "2022-01-31" },
  );
  // Months count from 0: this is 15 April at 18:00. A period that ends that day isn't finished
  // yet, while one without an end counts as finished.
  const sections = partitionWorkScopeSections(options, new Date(2025, 3, 15, 18));
  expect(sections.map(({ title, items }) => [title, ids(items)])).toEqual([
    ["Exercices", ["this year", "last year"]],
    ["À déclarer", ["april", "may", "undated"]],
    ["À clôturer", ["filed", "closable"]],
    ["À venir", ["ends today", "later"]],
    ["Clôturés", ["closed", "elsewhere", "year", "instalment"]],
  ]);
});

test.each([
  ["2025-03-29", "1 j retard", "critical"],
  ["2025-03-30", "aujourd'hui", "critical"],
  ["2025-04-06", "dans 7 j", "warning"],
  ["2025-04-07", "dans 8 j", "neutral"],
])("on the day of the change of the clock, %s is %s", (due, text, variant) => {
  // Late on the day when Central Europe loses an hour. There, midnight to midnight up to 6 April
  // is 167 hours, or 6.96 days, which must round to 7.
  const today = new Date(2025, 2, 30, 23, 30);
  expect(getWorkScopeDeadlineBadge(due, today)).toEqual({ text, variant });
});
