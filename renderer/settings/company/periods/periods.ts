export const MANAGEMENT_OPTIONS = [
  { value: "tolvo", label: "Tolvo s'en occupe" },
  { value: "external", label: "Géré ailleurs" },
] as const;

/** None while nobody said it: the plan asks for it. */
export const UNDECIDED = "À préciser";

interface Managed {
  readonly managed_externally: boolean;
  readonly is_undecided: boolean;
}

export const managementOf = ({ managed_externally, is_undecided }: Managed) =>
  managed_externally ? "external" : is_undecided ? undefined : "tolvo";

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

/** By its end: a company's first instalment may begin before the company does. */
export const containsPeriod = (exercise: Span, period: Span) =>
  exercise.type === "EXERCICE" &&
  compareIsoAsc(exercise.start_date, period.end_date) <= 0 &&
  compareIsoAsc(exercise.end_date, period.end_date) >= 0;

/** Whoever keeps an exercise declares all that belongs to it. */
export const goesWithExercise = (
  period: Span,
  periods: readonly (Span & Pick<Managed, "managed_externally">)[],
) =>
  period.type !== "EXERCICE" &&
  periods.some((other) => other.managed_externally && containsPeriod(other, period));

/** Among the periods of its exercise. */
export const periodListLabel = ({
  type,
  label,
}: Pick<Span, "type"> & { readonly label: string }) =>
  type === "EXERCICE" ? "Clôture annuelle" : label;

export const stageLabel = (stage: string) => (stage === "open" ? "Ouverte" : "Clôturée");

export const periodStateManagementLabel = (period: Managed & { readonly stage: string }) =>
  period.managed_externally
    ? "Écartée du workflow, gérée ailleurs"
    : `${stageLabel(period.stage)}, ${period.is_undecided ? "gestion à préciser" : "gérée par Tolvo"}`;
