import { groupBy, isRecord } from "../../foundation/values";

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

type Kept = Pick<OnboardingPeriod, "start_date" | "end_date" | "managed_externally"> & {
  readonly type: string;
};

/** Whoever keeps an exercise declares all that belongs to it. */
export const goesWithExercise = (period: Kept, periods: readonly Kept[]) =>
  periods.some(
    ({ type, managed_externally, start_date, end_date }) =>
      type === "EXERCICE" &&
      managed_externally &&
      period.type !== "EXERCICE" &&
      start_date <= period.end_date &&
      period.end_date <= end_date,
  );

export function periodGroups(periods: readonly OnboardingPeriod[]) {
  const byType = groupBy(periods, ({ type }) => type);
  return Object.entries(TYPE_LABELS).flatMap(([type, label]) => {
    const held = byType.get(type);
    return held ? [{ label, periods: held }] : [];
  });
}

const MONTHS = [
  "janv.",
  "févr.",
  "mars",
  "avr.",
  "mai",
  "juin",
  "juil.",
  "août",
  "sept.",
  "oct.",
  "nov.",
  "déc.",
];
const DAY = 86_400_000;

export function periodLabel({ type, start_date, end_date }: OnboardingPeriod): string {
  const [start, end] = [new Date(start_date), new Date(end_date)];
  const days = Math.round((end.getTime() - start.getTime()) / DAY);
  const year = start.getUTCFullYear();
  const month = start.getUTCMonth();
  switch (type) {
    case "EXERCICE":
      return `Exercice ${year}`;
    case "TVA":
      if (days < 32) return `TVA ${MONTHS[month]} ${year}`;
      return days < 95 ? `TVA T${Math.floor(month / 3) + 1} ${year}` : `TVA ${year}`;
    case "IS_ACOMPTE":
      return `Acompte IS ${MONTHS[month]} ${year}`;
    case "IS_SOLDE":
      return `Solde IS ${year}`;
  }
}

/** 2025-01-31 as 31/01/2025. */
export const frenchDay = (day: string) => day.slice(0, 10).split("-").reverse().join("/");
