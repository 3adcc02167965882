/*
 * Tells which periods follow an exercise that is managed elsewhere, and sorts periods under titles
 * by their type.
 */
import { groupBy } from "../../foundation/values";
import type { OnboardingPeriod } from "../company-sql";
import { containsPeriod } from "../tables/periods";

const TYPE_LABELS = {
  EXERCICE: "Exercices",
  TVA: "TVA",
  IS_ACOMPTE: "IS — Acomptes",
  IS_SOLDE: "IS — Soldes",
} as const;

type Kept = Parameters<typeof containsPeriod>[0] & { readonly managed_externally: boolean };

/** Whoever keeps an exercise declares all that belongs to it. */
export const goesWithExercise = (period: Kept, periods: readonly Kept[]) =>
  period.type !== "EXERCICE" &&
  periods.some((other) => other.managed_externally && containsPeriod(other, period));

/**
 * The table gives the order of the groups, not the periods. A type without periods has no group,
 * and a period whose type has no label is left out.
 */
export function periodGroups(periods: readonly OnboardingPeriod[]) {
  const byType = groupBy(periods, ({ type }): string => type);
  return Object.entries(TYPE_LABELS).flatMap(([type, label]) => {
    const held = byType.get(type);
    return held ? [{ label, periods: held }] : [];
  });
}
