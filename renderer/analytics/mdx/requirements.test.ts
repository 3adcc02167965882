/*
 * Picks the period for a report with reportPeriod and hands the result to unmetRequirement, so
 * each case of the table checks the two together, from a context of March inside the exercise of
 * 2025. The two later tests call unmetRequirement and fittingPeriods directly.
 */
import { expect, test } from "vitest";
import type { SourceContext } from "../../../platform/accounting/records/source-request";
import { fittingPeriods, reportPeriod, unmetRequirement } from "./requirements";

/**
 * The year is open and the month closed, so a rule on the stage shows which of the two was looked
 * at.
 */
const periods = [
  { periodId: "2025", label: "Exercice 2025", periodType: "EXERCICE", stage: "open" },
  { periodId: "m3", label: "Mars 2025", periodType: "TVA", stage: "closed" },
] as const;
const march: SourceContext = {
  kind: "period",
  periodId: "m3",
  periodType: "TVA",
  exerciseId: "2025",
};
const needs = (period_type: string[] = [], period_stage: string[] = []) => ({
  period_type,
  period_stage,
});

test.each([
  ["a year's report in a month", march, needs(["EXERCICE"]), "2025", undefined],
  ["a month's report", march, needs(["TVA"], ["closed"]), "m3", undefined],
  [
    "a closed year's report",
    march,
    needs(["EXERCICE"], ["closed"]),
    "2025",
    "Ce rapport requiert une période clôturée (actuelle\u00a0: ouverte).",
  ],
  [
    "an instalment's report",
    march,
    needs(["IS_ACOMPTE", "IS_SOLDE"]),
    "m3",
    "Ce rapport requiert une période Acompte IS ou Solde IS (actuelle\u00a0: TVA).",
  ],
  [
    "a report without a period",
    { kind: "global" } as const,
    needs(["TVA"]),
    undefined,
    "Sélectionnez une période de travail pour afficher ce rapport.",
  ],
])("%s", (_, context, requires, id, refusal) => {
  // With an empty last argument, the closed year's case would get the sentence about closing a
  // year first.
  const period = reportPeriod(context, requires, periods);
  expect(period?.periodId).toBe(id);
  expect(unmetRequirement(requires, period, false, periods)).toBe(refusal);
});

test("where no year is closed yet, a closed year's report asks for that, and not for another period", () => {
  const requires = needs(["EXERCICE"], ["closed"]);
  // No period and an open year get the same answer, since the empty list is looked at before the
  // period.
  const refusals = [undefined, periods[0]].map((period) =>
    unmetRequirement(requires, period, false, []),
  );
  expect(refusals).toEqual(Array(2).fill(expect.stringMatching("Clôturez-en d’abord un")));
});

test("the latest periods that a report takes are offered, but none that is still to come", () => {
  const year = (end: string) => ({
    periodId: end,
    periodType: "EXERCICE",
    stage: "open" as const,
    startDate: `${end}-01-01`,
    endDate: `${end}-12-31`,
  });
  // The years are out of order to test the sorting. 2027 starts after today, 2022 falls beyond the
  // limit of three, and the exercise of 2025 has no dates, so it sorts last and is cut too.
  const all = [...periods, ...["2022", "2026", "2024", "2027", "2023"].map(year)];
  const offered = fittingPeriods(needs(["EXERCICE"]), all, "2026-12-26");
  expect(offered.map(({ periodId }) => periodId)).toEqual(["2026", "2024", "2023"]);
  expect(fittingPeriods(needs(["TVA"], ["open"]), all, "2026-12-26")).toEqual([]);
});
