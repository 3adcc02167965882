/*
 * Sorts periods into titled groups by type, in the order of the label table, and leaves out types
 * that have no period.
 */
import { groupBy } from "../../foundation/values";
import type { OnboardingPeriod } from "../company-sql";

const TYPE_LABELS = {
  EXERCICE: "Exercices",
  TVA: "TVA",
  IS_ACOMPTE: "IS — Acomptes",
  IS_SOLDE: "IS — Soldes",
} as const;

export function periodGroups(periods: readonly OnboardingPeriod[]) {
  const byType = groupBy(periods, ({ type }): string => type);
  return Object.entries(TYPE_LABELS).flatMap(([type, label]) => {
    const held = byType.get(type);
    return held ? [{ label, periods: held }] : [];
  });
}
