/*
 * Checks how fiscal deadlines and the rules of a fiscal year turn into the bars and lanes of the
 * chart. Made-up due dates cover 36 months from January 2025, and today is fixed, so the expected
 * bars can be counted by hand. Most cases change one or two fields of a shared deadline or fiscal
 * year and look at the bars of one group.
 */
import { expect, test } from "vitest";
import { dayOf } from "../../../../platform/accounting/records/days";
import { monthNames } from "../../../../platform/accounting/records/months";
import type { FiscalDeadline } from "../../../foundation/fiscal-deadline";
import { buildGanttBars, buildGanttRows } from "./bars";
import type { FiscalYear } from "./fiscal-year-sql";

const today = "2026-11-12";
/** VAT is due on the 21st, an instalment of tax within its quarter, all else four months after its period. */
const dueDates = Object.fromEntries(
  Array.from({ length: 36 }, (_, month) => {
    // Months are counted on from January 2025 and may pass 12: October 2026 is index 21, so
    // after(1, 21) asks for month 23 of 2025, which is 2026-11-21.
    const after = (count: number, day: number) => dayOf(2025, month + 1 + count, day);
    const due = { CA3: after(1, 21), "2571": after(0, 15) };
    const others = ["CA12", "2572", "LIASSE_RSI", "DEPOT_COMPTES"].map((form) => [
      form,
      after(4, 3),
    ]);
    // A key is the form and the last day of its period, so "CA3 2026-10-31" leads to 2026-11-21.
    return [...Object.entries(due), ...others].map(([form, day]) => [
      `${form} ${after(0, 31)}`,
      day,
    ]);
  }).flat(),
);
/**
 * The tests spread this and override what they are about. The end of simplified VAT matters only
 * in the cases with the regime SIMPLIFIE.
 */
const monthly: FiscalYear = {
  dueDates,
  regimeTva: "MENSUEL",
  forms: ["2065", "2571", "2572", "DEPOT_COMPTES"],
  closingMonth: 12,
  simplifiedVatEnds: "2027-01-01",
  firstDay: null,
  managedExternalPeriods: [],
};
const exercise = { startDate: "2026-01-01", endDate: "2026-12-31" };

/** "CA3 2026-10 due 2026-11-21 from 2026-11-01": the declaration of one month. */
function deadline(text: string, status = "PENDING"): FiscalDeadline {
  // The empty places skip the words "due" and "from", which are there for the reader only.
  const [form_code = "", month = "", , due_date = "", , prep_date = ""] = text.split(" ");
  const [year, number] = month.split("-").map(Number) as [number, number];
  // Day 0 of the following month is the last day of this one: the month number counts from 1, but
  // Date.UTC counts from 0, so 10 with day 0 gives 31 October.
  const period_end = new Date(Date.UTC(year, number, 0)).toISOString().slice(0, 10);
  const period = {
    period_id: `p ${month}`,
    period_label: `TVA ${monthNames[number - 1]} ${year}`,
    period_start: `${month}-01`,
    period_end,
  };
  return {
    id: text,
    label: "",
    prep_offset_days: 1,
    form_code,
    due_date,
    prep_date,
    status,
    ...period,
  };
}

const october = deadline("CA3 2026-10 due 2026-11-21 from 2026-11-01");
/**
 * The fiscal year adds planned bars of other families as well, so the tests look at one group at a
 * time.
 */
const barsOf = (deadlines: FiscalDeadline[], year = monthly, group = "TVA") =>
  buildGanttBars(deadlines, today, year).filter((bar) => bar.group === group);

// Today lies between the preparation and due dates of the first case, which makes it a warning. A
// due date of the day before makes it critical, unless the status is ASKED. Before preparation
// starts there is no prompt, not even for a deadline that is LATE.
test.each([
  [
    october,
    "warning",
    "Aidez-moi à préparer la déclaration de TVA (CA3) pour la période octobre 2026",
  ],
  [{ ...october, status: "filed" }, "done", undefined],
  [
    { ...october, due_date: "2026-11-11", status: "TO_CORRECT" },
    "critical",
    "Aidez-moi à corriger la déclaration de TVA (CA3) pour la période octobre 2026",
  ],
  [{ ...october, prep_date: "2026-11-13" }, "upcoming", undefined],
  [{ ...october, prep_date: "2026-11-13", status: "LATE" }, "critical", undefined],
  [
    { ...october, due_date: "2026-11-11" },
    "critical",
    "Aidez-moi à préparer et déclarer la déclaration de TVA (CA3) pour la période octobre 2026",
  ],
  [
    { ...october, due_date: "2026-11-11", status: "ASKED" },
    "warning",
    "Aidez-moi à préparer et déclarer la déclaration de TVA (CA3) pour la période octobre 2026",
  ],
])("a deadline %o is %s", (given, tone, prompt) => {
  const [first] = barsOf([given]);
  expect(first).toMatchObject({ label: "octobre 2026", tone, dueDate: given.due_date });
  // Without a prompt the expected value is undefined, so the bar must have no action.
  expect(first?.action).toEqual(prompt && { prompt, periodId: "p 2026-10", formCode: "CA3" });
});

// The name follows the period's own label and not the regime: a quarter stays T4 2026 even under
// MENSUEL. What the label says in brackets is kept.
test.each([
  ["CA3", "TVA décembre 2026", "TRIMESTRIEL", "TVA décembre 2026"],
  ["CA3", "TVA T4 2026", "MENSUEL", "TVA T4 2026"],
  ["CA12", "TVA 2026", "TRIMESTRIEL", "TVA 2026"],
  ["LIASSE_RSI", "Exercice 2026", "MENSUEL", "Liasse exercice 2026"],
  ["2572", "Solde IS 2026", "MENSUEL", "Solde IS exercice 2026"],
  ["DAS2", "Exercice 2026 (juil. à déc.)", "MENSUEL", "DAS2 exercice 2026 (juil. à déc.)"],
] as const)(
  "%s of %s bears the name of its period under %s",
  (form, period_label, regimeTva, name) => {
    // The planned dates fall on the 3rd, 15th or 21st, so the 4th of May picks out the real
    // deadline alone.
    const last = deadline(`${form} 2026-12 due 2027-05-04 from 2027-01-01`);
    const bars = buildGanttBars([{ ...last, period_label }], today, { ...monthly, regimeTva });
    const [bar] = bars.filter(({ dueDate }) => dueDate === last.due_date);
    expect(`${bar?.group} ${bar?.label}`).toBe(name);
  },
);

test("what the regimes ask for is planned until it is due, and the real deadlines take its place", () => {
  const annex = deadline("3514 2026-10 due 2026-11-15 from 2026-11-01");
  const bars = barsOf([october, annex]);
  // Both deadlines of October share one bar, due on the earlier date. The 14 months from November
  // 2026 to December 2027, where the due dates end, are planned: 1 + 14 = 15.
  expect(bars).toHaveLength(15);
  expect(bars.slice(0, 2)).toMatchObject([
    { label: "octobre 2026", dueDate: "2026-11-15", tone: "warning" },
    { label: "novembre 2026", prepDate: "2026-12-01", dueDate: "2026-12-21", tone: "planned" },
  ]);
});

test("a late instalment of VAT leaves the yearly return its place", () => {
  const year = { period_start: "2026-01-01", period_end: "2026-12-31" };
  // The year is spread last and replaces the single month, so the instalment covers the same
  // period as the yearly return and could be taken for it. Its label still names July, after its
  // own dates.
  const instalment = { ...deadline("3514 2026-12 due 2026-07-15 from 2026-07-01"), ...year };
  const yearly = { ...monthly, regimeTva: "SIMPLIFIE" } as const;
  const groups = ["TVA", "Acompte TVA"].map((group) => barsOf([instalment], yearly, group)[0]);
  expect(groups).toMatchObject([
    { label: "2026", dueDate: "2027-04-03", tone: "planned" },
    { label: "juillet 2026", dueDate: "2026-07-15", tone: "critical" },
  ]);
});

// Periods already due by today are not planned, so quarters start with T4 2026. With simplified
// VAT ending on 2027-01-01, an exercise that closes in December is followed by quarters, while one
// begun in July 2026 keeps its single return to the end.
test.each([
  ["TRIMESTRIEL", 12, ["T4 2026 2026-10-01 2027-01-21", "T1 2027 2027-01-01 2027-04-21"]],
  ["SIMPLIFIE", 12, ["2026 2026-01-01 2027-04-03", "T1 2027 2027-01-01 2027-04-21"]],
  ["SIMPLIFIE", 6, ["2027 2026-07-01 2027-10-03"]],
  ["FRANCHISE", 12, []],
] as const)(
  "VAT %s of an exercise that closes in month %i",
  (regimeTva, closingMonth, expected) => {
    const bars = barsOf([], { ...monthly, regimeTva, closingMonth });
    const told = bars.map(
      ({ label, periodStart, dueDate }) => `${label} ${periodStart} ${dueDate}`,
    );
    // Two bars are enough to see a change of rhythm; where fewer are expected, this also proves
    // that no others follow.
    expect(told.slice(0, 2)).toEqual(expected);
  },
);

test("a planned instalment is due in the last month of its quarter", () => {
  const [first] = barsOf([], monthly, "Acompte IS");
  // The quarter ends in December, and preparation starts on the first day of the month in which
  // the instalment is due.
  expect(first).toMatchObject({ prepDate: "2026-12-01", dueDate: "2026-12-15" });
});

test("nothing is planned for the time before the first day of the books", () => {
  // The exercise that closed in September 2026 is due on 2027-01-03, so it would still be planned.
  // Books that start on 2 October come after it, and the first one left is the exercise that
  // closes in 2027.
  const young = { ...monthly, closingMonth: 9, firstDay: "2026-10-02" };
  const [first] = barsOf([], { ...monthly, closingMonth: 9 }, "Solde IS");
  expect(first).toMatchObject({ label: "exercice 2026" });
  const [next] = barsOf([], young, "Solde IS");
  expect(next).toMatchObject({ label: "exercice 2027" });
});

test("what somebody else keeps is left out", () => {
  // Keeps only bars whose period ends within the exercise kept by somebody else, since those of
  // 2027 are not affected by it.
  const within = (type: string, group = "TVA") =>
    barsOf(
      [october],
      { ...monthly, managedExternalPeriods: [{ type, ...exercise }] },
      group,
    ).filter(({ periodEnd }) => periodEnd <= exercise.endDate);
  // For a whole exercise even the real deadline of October goes, along with all that was planned.
  expect([within("EXERCICE"), within("EXERCICE", "Liasse")]).toEqual([[], []]);
  // Of the VAT alone, only a deadline that is really in the books stays.
  expect(within("TVA").map(({ label }) => label)).toEqual(["octobre 2026"]);
  // Keeping the VAT elsewhere doesn't touch other families: the Liasse of 2026 is still planned.
  expect(within("TVA", "Liasse")).toHaveLength(1);
});

test("families have lanes in a fixed order, and unknown forms follow", () => {
  // Given with the unknown form first, to show that the order of the deadlines doesn't decide:
  // DAS2 still comes before Dépôt comptes, and XYZ goes last. The other lanes come from the
  // planned bars.
  const deadlines = ["XYZ", "DAS2"].map((form) =>
    deadline(`${form} 2026-06 due 2026-12-01 from 2026-11-20`),
  );
  const rows = buildGanttRows(buildGanttBars(deadlines, today, monthly));
  expect(rows.map(({ group }) => group)).toEqual([
    "TVA",
    "Acompte IS",
    "Liasse",
    "Solde IS",
    "DAS2",
    "Dépôt comptes",
    "XYZ",
  ]);
});
