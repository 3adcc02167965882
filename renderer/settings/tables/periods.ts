import { shortMonthNames } from "../../../platform/accounting/records/months";

export const INITIALIZE_PERIOD_TYPE_OPTIONS = [
  { value: "TVA", label: "TVA" },
  { value: "EXERCICE", label: "Exercice" },
  { value: "IS_ACOMPTE", label: "Acompte IS" },
  { value: "IS_SOLDE", label: "Solde IS" },
] as const;

export const typeLabel = (type: string) =>
  INITIALIZE_PERIOD_TYPE_OPTIONS.find(({ value }) => value === type)?.label ?? type;

export const MANAGEMENT_OPTIONS = [
  { value: "tolvo", label: "Tolvo s'en occupe" },
  { value: "external", label: "Géré ailleurs" },
] as const;

/** None while nobody said it: the plan asks for it. */
export const UNDECIDED = "À préciser";

export const managementOf = (period: {
  readonly managed_externally: boolean;
  readonly is_undecided: boolean;
}) => (period.managed_externally ? "external" : period.is_undecided ? undefined : "tolvo");

/** Within an exercise, among periods that are due and begin on the same days. */
export const FALLBACK_TYPE_ORDER: Readonly<Record<string, number>> = {
  TVA: 0,
  IS_ACOMPTE: 1,
  IS_SOLDE: 2,
  EXERCICE: 3,
};

interface Span {
  readonly type: string;
  readonly start_date: string | null;
  readonly end_date: string | null;
}

/** The day of a date; a missing one comes after all others. */
const isoDateKey = (date: string | null | undefined) => date?.slice(0, 10) ?? "9999-12-31";

export function compareIsoAsc(left: string | null | undefined, right: string | null | undefined) {
  const [a, b] = [isoDateKey(left), isoDateKey(right)];
  return a === b ? 0 : a < b ? -1 : 1;
}

/** Newest first, and a missing date before all others. */
export const compareIsoDesc: typeof compareIsoAsc = (left, right) => compareIsoAsc(right, left);

/** By its end: a company's first instalment may begin before the company does. */
export const containsPeriod = (exercise: Span, period: Span) =>
  exercise.type === "EXERCICE" &&
  compareIsoAsc(exercise.start_date, period.end_date) <= 0 &&
  compareIsoAsc(exercise.end_date, period.end_date) >= 0;

/** Among the periods of its exercise. */
export const periodListLabel = ({
  type,
  label,
}: {
  readonly type: string;
  readonly label: string;
}) => (type === "EXERCICE" ? "Clôture annuelle" : label);

export const stageLabel = (stage: string) => (stage === "open" ? "Ouverte" : "Clôturée");

export const periodStateManagementLabel = (period: {
  readonly stage: string;
  readonly managed_externally: boolean;
  readonly is_undecided: boolean;
}) =>
  period.managed_externally
    ? "Écartée du workflow, gérée ailleurs"
    : `${stageLabel(period.stage)}, ${period.is_undecided ? "gestion à préciser" : "gérée par Tolvo"}`;

/** 2025 and 3 as 2025-03. */
export const initializePeriodMonth = (year: string | number, month: string | number) =>
  `${year}-${String(month).padStart(2, "0")}`;

/** This year and the six before it. */
export const initializePeriodYearOptions = (currentYear = new Date().getFullYear()) =>
  Array.from({ length: 7 }, (_, back) => {
    const year = String(currentYear - back);
    return { value: year, label: year };
  });

export const initializePeriodMonthOptions = () =>
  shortMonthNames.map((label, index) => ({ value: String(index + 1).padStart(2, "0"), label }));

/** 2025-03 as "mars 2025". */
export function initializePeriodMonthLabel(periodMonth: string): string {
  const [year, month = ""] = periodMonth.split("-");
  return `${shortMonthNames[Number(month) - 1] ?? month} ${year}`;
}
