import { dayOf } from "../../../../platform/accounting/records/days";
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

type Planned = Omit<Expected, "dueDate"> & { readonly form: string };

function tvaDeclarations(
  year: number,
  { regimeTva, closingMonth, simplifiedVatEnds }: FiscalYear,
): Planned[] {
  const group = "TVA";
  const isAfter = closingMonth === 12 && dayOf(year, 1, 1) >= simplifiedVatEnds;
  const ended = regimeTva === "SIMPLIFIE" && isAfter;
  switch (ended ? "TRIMESTRIEL" : regimeTva) {
    case "MENSUEL":
      return Array.from({ length: 12 }, (_, index) => {
        const period = months(year, index + 1);
        const { periodStart: period_start, periodEnd: period_end } = period;
        const label = formatPeriodLabel({ period_start, period_end });
        return { group, form: "CA3", label, ...period };
      });
    case "TRIMESTRIEL":
      return quarters.map((quarter) => ({
        group,
        form: "CA3",
        label: `T${quarter} ${year}`,
        ...months(year, quarter * 3 - 2, quarter * 3),
      }));
    case "SIMPLIFIE": {
      const period = months(year, closingMonth - 11, closingMonth);
      return [{ group, form: "CA12", label: String(year), ...period }];
    }
    default:
      return [];
  }
}

/** All that is to be filed for a calendar year, and for the exercise that closes in it. */
export function expectedDeclarations(year: number, regimes: FiscalYear): Expected[] {
  const { closingMonth, forms, dueDates } = regimes;
  const exercise = { label: `exercice ${year}`, ...months(year, closingMonth - 11, closingMonth) };
  const asked = new Set(forms.map(getFiscalFormGroupLabel));
  const others: Planned[] = [
    { group: "Liasse", form: "LIASSE_RSI", ...exercise },
    { group: "Dépôt comptes", form: "DEPOT_COMPTES", ...exercise },
    ...quarters.map((quarter) => ({
      group: "Acompte IS",
      form: "2571",
      label: `T${quarter} ${year}`,
      ...months(year, quarter * 3 - 2, quarter * 3),
      prepDate: dayOf(year, quarter * 3, 1),
    })),
    { group: "Solde IS", form: "2572", ...exercise },
  ];
  return [...tvaDeclarations(year, regimes), ...others.filter(({ group }) => asked.has(group))].map(
    ({ form, ...planned }) => ({
      ...planned,
      dueDate: dueDates[`${form} ${planned.periodEnd}`] ?? "",
    }),
  );
}
