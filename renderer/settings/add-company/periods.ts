import { groupBy, isRecord } from "../../foundation/values";
import { containsPeriod, periodTime } from "../tables/periods";

const TYPE_LABELS = {
  EXERCICE: "Exercices",
  TVA: "TVA",
  IS_ACOMPTE: "IS — Acomptes",
  IS_SOLDE: "IS — Soldes",
} as const;

type PeriodType = keyof typeof TYPE_LABELS;

/** A period that Tolvo looks after, or that somebody else does. */
export interface OnboardingPeriod {
  readonly id: string;
  readonly type: PeriodType;
  readonly start_date: string;
  readonly end_date: string;
  readonly managed_externally: boolean;
}

export const ONBOARDING_PERIODS_SQL = `SELECT id, type, start_date::text AS start_date,
  end_date::text AS end_date, stage, managed_externally
FROM period WHERE type IN ('EXERCICE', 'TVA', 'IS_ACOMPTE', 'IS_SOLDE')
ORDER BY type, start_date`;

const isType = (type: unknown): type is PeriodType => String(type) in TYPE_LABELS;

export function readPeriods(rows: unknown): OnboardingPeriod[] {
  return (Array.isArray(rows) ? rows.filter(isRecord) : []).flatMap((row) =>
    isType(row.type)
      ? [
          {
            id: String(row.id),
            type: row.type,
            start_date: String(row.start_date).slice(0, 10),
            end_date: String(row.end_date).slice(0, 10),
            managed_externally: row.managed_externally === true,
          },
        ]
      : [],
  );
}

type Kept = Parameters<typeof containsPeriod>[0] & { readonly managed_externally: boolean };

/** Whoever keeps an exercise declares all that belongs to it. */
export const goesWithExercise = (period: Kept, periods: readonly Kept[]) =>
  period.type !== "EXERCICE" &&
  periods.some((other) => other.managed_externally && containsPeriod(other, period));

export function periodGroups(periods: readonly OnboardingPeriod[]) {
  const byType = groupBy(periods, ({ type }) => type);
  return Object.entries(TYPE_LABELS).flatMap(([type, label]) => {
    const held = byType.get(type);
    return held ? [{ label, periods: held }] : [];
  });
}

const NAMES: Readonly<Record<PeriodType, string>> = {
  EXERCICE: "Exercice",
  TVA: "TVA",
  IS_ACOMPTE: "Acompte IS",
  IS_SOLDE: "Solde IS",
};

export const periodLabel = (period: OnboardingPeriod) =>
  `${NAMES[period.type]} ${periodTime(period)}`;
