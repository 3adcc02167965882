import { addMonths, dayOf } from "../../../../platform/accounting/records/days";
import { formatPeriodLabel } from "../../../state/suggestions/deadlines";
import { getFiscalFormGroupLabel } from "../../../state/suggestions/fiscal-forms";
import type { FiscalYear } from "./fiscal-year-sql";

/** A declaration that the regimes ask for, whether or not the books hold a deadline for it. */
export interface Expected {
  readonly group: string;
  readonly label: string;
  readonly periodStart: string;
  readonly periodEnd: string;
  readonly dueDate: string;
  /** Of what is due before its period ends; the others can be prepared from the day after it. */
  readonly prepDate?: string;
}

/** Months may go beyond the year. */
const months = (year: number, first: number, last = first) => ({
  periodStart: dayOf(year, first, 1),
  periodEnd: dayOf(year, last, 31),
});

const quarters = [1, 2, 3, 4];

function tvaDeclarations(
  year: number,
  { regimeTva, closingMonth, simplifiedVatEnds }: FiscalYear,
): Expected[] {
  const group = "TVA";
  const isAfter = closingMonth === 12 && dayOf(year, 1, 1) >= simplifiedVatEnds;
  const ended = regimeTva === "SIMPLIFIE" && isAfter;
  switch (ended ? "TRIMESTRIEL" : regimeTva) {
    case "MENSUEL":
      return Array.from({ length: 12 }, (_, index) => {
        const period = months(year, index + 1);
        const { periodStart: period_start, periodEnd: period_end } = period;
        const label = formatPeriodLabel({ period_start, period_end });
        return { group, label, ...period, dueDate: dayOf(year, index + 2, 21) };
      });
    case "TRIMESTRIEL":
      return quarters.map((quarter) => ({
        group,
        label: `T${quarter} ${year}`,
        ...months(year, quarter * 3 - 2, quarter * 3),
        dueDate: dayOf(year, quarter * 3 + 1, 21),
      }));
    case "SIMPLIFIE": {
      const period = months(year, closingMonth - 11, closingMonth);
      return [{ group, label: String(year), ...period, dueDate: dayOf(year, closingMonth + 4, 3) }];
    }
    default:
      return [];
  }
}

/** All that is to be filed for a calendar year, and for the exercise that closes in it. */
export function expectedDeclarations(year: number, regimes: FiscalYear): Expected[] {
  const { closingMonth, forms } = regimes;
  const exercise = { label: `exercice ${year}`, ...months(year, closingMonth - 11, closingMonth) };
  const after = (count: number) => addMonths(exercise.periodEnd, count);
  const asked = new Set(forms.map(getFiscalFormGroupLabel));
  const others: Expected[] = [
    { group: "Liasse", ...exercise, dueDate: after(4) },
    { group: "Dépôt comptes", ...exercise, dueDate: after(7) },
    ...quarters.map((quarter) => ({
      group: "Acompte IS",
      label: `T${quarter} ${year}`,
      ...months(year, quarter * 3 - 2, quarter * 3),
      prepDate: dayOf(year, quarter * 3, 1),
      dueDate: dayOf(year, quarter * 3, 15),
    })),
    { group: "Solde IS", ...exercise, dueDate: dayOf(year + 1, 5, 15) },
  ];
  return [...tvaDeclarations(year, regimes), ...others.filter(({ group }) => asked.has(group))];
}
