import type {
  KnownPeriod,
  SourceContext,
} from "../../../platform/accounting/records/source-request";
import type { ViewHeader } from "../../../platform/accounting/records/view-header";

/** What a template tells of: the period worked on, or its exercise where it asks for one. */
export function reportPeriod(
  context: SourceContext,
  { period_type: types }: ViewHeader["requires"],
  periods: readonly KnownPeriod[],
): KnownPeriod | undefined {
  if (context.kind === "global") return undefined;
  const { periodType, exerciseId, periodId } = context;
  const find = (id: string) => periods.find((period) => period.periodId === id);
  const wantsYear = types.includes("EXERCICE") && !types.includes(periodType ?? "");
  if (wantsYear && exerciseId) {
    return find(exerciseId) ?? { periodId: exerciseId, label: exerciseId, periodType: "EXERCICE" };
  }
  return { ...context, stage: find(periodId)?.stage };
}

const MOST_OFFERED = 3;

/** The latest periods that a template can be filled for. */
export function fittingPeriods(
  { period_type: types, period_stage: stages }: ViewHeader["requires"],
  periods: readonly KnownPeriod[],
  today: string,
): readonly KnownPeriod[] {
  const wanted = types.length > 0 ? types : ["EXERCICE"];
  return periods
    .filter(
      ({ periodType, stage, startDate }) =>
        wanted.includes(periodType ?? "") &&
        (stages.length === 0 || stages.includes(stage ?? "")) &&
        (startDate ?? "") <= today,
    )
    .toSorted((a, b) => (b.endDate ?? "").localeCompare(a.endDate ?? ""))
    .slice(0, MOST_OFFERED);
}

const names = new Map([
  ["EXERCICE", "Exercice"],
  ["TVA", "TVA"],
  ["IS_ACOMPTE", "Acompte IS"],
  ["IS_SOLDE", "Solde IS"],
  ["open", "ouverte"],
  ["closed", "clôturée"],
]);
const nameOf = (code: string | null | undefined) => (code ? (names.get(code) ?? code) : "inconnue");

/** Why a template can't be filled for a period. */
export function unmetRequirement(
  { period_type: types, period_stage: stages }: ViewHeader["requires"],
  period: KnownPeriod | undefined,
  /** Whether its text speaks of a period. */
  namesPeriod: boolean,
  /** The periods that it can be filled for; unknown until they are read. */
  fitting: readonly KnownPeriod[] | undefined,
): string | undefined {
  if (types.length + stages.length === 0 && !namesPeriod) return undefined;
  // To choose another period would help nobody.
  if (fitting?.length === 0 && types.includes("EXERCICE") && stages.join() === "closed") {
    return "Ce rapport présente un exercice clôturé. Clôturez-en d’abord un\u00a0: «\u00a0À faire\u00a0» vous y mène.";
  }
  if (!period) return "Sélectionnez une période de travail pour afficher ce rapport.";
  const { periodType, stage } = period;
  const refusal = (wanted: readonly string[], is: string | null | undefined) =>
    `Ce rapport requiert une période ${wanted.map(nameOf).join(" ou ")} (actuelle\u00a0: ${nameOf(is)}).`;
  if (types.length > 0 && !types.includes(periodType ?? "")) return refusal(types, periodType);
  // Not read yet: the books check it again.
  if (stages.length > 0 && stage && !stages.includes(stage)) return refusal(stages, stage);
  return undefined;
}
