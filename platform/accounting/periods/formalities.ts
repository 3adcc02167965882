import type { Blocking, BlockingCode, SkippedBlocking } from "../records/blockings";
import { addDays, type Day } from "../records/days";
import { isSettled, type ObligationState } from "./status";

/** Formalities that close an exercise beside its tax returns, by form. */
const formalities: Readonly<Record<string, { code: BlockingCode; description: string }>> = {
  DAS2: {
    code: "das2_required",
    description: "La déclaration des honoraires versés (DAS2) reste à déposer.",
  },
  DECLOYER: {
    code: "decloyer_required",
    description: "La déclaration des loyers professionnels reste à déposer.",
  },
  DEPOT_COMPTES: {
    code: "depot_comptes_required",
    description: "Les comptes annuels restent à déposer au greffe.",
  },
  REVENU_DIRIGEANT: {
    code: "revenu_dirigeant_required",
    description: "Les revenus du dirigeant restent à déclarer.",
  },
};

export function formalityForm(code: string): string | undefined {
  return Object.keys(formalities).find((form) => formalities[form]?.code === code);
}

export interface ExerciseQuestions {
  readonly end_date: Day;
  readonly obligations: readonly ObligationState[];
  /** Neither the settings nor the exercise itself say which annual return applies. */
  readonly returnUndecided: boolean;
  readonly skipped: readonly SkippedBlocking[];
}

/** Open questions of an exercise; none before it has ended. */
export function exerciseBlockings(
  exercise: ExerciseQuestions,
  today: Day,
  now: string,
): Blocking[] {
  const blockings: Blocking[] = [];
  if (exercise.returnUndecided && exercise.end_date < today) {
    blockings.push({
      code: "liasse_regime_choice",
      kind: "hard",
      description: "Choisissez le régime de la liasse fiscale de cet exercice.",
      created_at: now,
    });
  }
  for (const obligation of exercise.obligations) {
    const formality = formalities[obligation.form_code];
    if (!formality || isSettled(obligation)) continue;
    if (addDays(exercise.end_date, obligation.prep_offset_days) > today) continue;
    if (exercise.skipped.some(({ code }) => code === formality.code)) continue;
    blockings.push({
      ...formality,
      kind: "soft",
      created_at: now,
      skip_consequence: "La formalité sera notée comme déposée en dehors de l’application.",
    });
  }
  return blockings;
}

/** Fees paid to one recipient in a year, VAT included: what is above has to be declared. */
export function declarableFees(exerciseEnd: Day): number {
  return exerciseEnd < "2024-01-01" ? 1200 : 2400;
}
