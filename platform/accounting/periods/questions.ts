/*
 * Turns the state of an exercise into the questions that are still open for it. An undecided
 * annual return gives a hard one, and each formality that is due and unsettled gives a soft one
 * that can be skipped. Nothing is stored or read here: the caller passes in the obligations, the
 * skipped codes and the time.
 */
import type { Blocking, SkippedBlocking } from "../records/blockings";
import type { Day } from "../records/days";
import { formalityQuestion } from "../records/declarations";
import { isSettled, type ObligationState } from "./status";

/** What a formality that closes an exercise asks for. */
const descriptions: Readonly<Record<string, string>> = {
  DAS2: "La déclaration des honoraires versés (DAS2) reste à déposer.",
  DECLOYER: "La déclaration des loyers professionnels reste à déposer.",
  DEPOT_COMPTES: "Les comptes annuels restent à déposer au greffe.",
  REVENU_DIRIGEANT: "Les revenus du dirigeant restent à déclarer.",
};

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
  // The last day itself doesn't count as ended. Skipped codes are not consulted for this question.
  if (exercise.returnUndecided && exercise.end_date < today) {
    blockings.push({
      code: "liasse_regime_choice",
      kind: "hard",
      description: "Choisissez le régime de la liasse fiscale de cet exercice.",
      created_at: now,
    });
  }
  for (const obligation of exercise.obligations) {
    const code = formalityQuestion(obligation.form_code);
    if (!code || isSettled(obligation)) continue;
    // Asked from the day it is ready on, whatever the end of the exercise.
    if (obligation.ready_on > today) continue;
    if (exercise.skipped.some((skipped) => skipped.code === code)) continue;
    blockings.push({
      code,
      description: descriptions[obligation.form_code] ?? "",
      kind: "soft",
      created_at: now,
      skip_consequence: "La formalité sera notée comme déposée en dehors de l’application.",
    });
  }
  return blockings;
}
