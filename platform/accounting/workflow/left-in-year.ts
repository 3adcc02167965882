import type { Reader } from "../core/database";
import { Refusal } from "../core/refusal";
import { holds } from "../records/exercise";
import { loadFacts } from "./load-facts";
import { allActions } from "./work";

interface LeftInYear {
  /** In the plan as before. */
  readonly toDo: readonly string[];
  /** Steps that only an open exercise has. */
  readonly skipped: readonly string[];
}

/**
 * What the plan still asks for in an exercise that is being closed. Refuses where its accounts would be handed on
 * with a wrong tax.
 */
export async function leftInYear(tx: Reader, exerciseId: string): Promise<LeftInYear> {
  const facts = await loadFacts(tx);
  const exercise = facts.periods.find(({ id }) => id === exerciseId);
  if (!exercise) return { toDo: [], skipped: [] };
  const year = { start: exercise.start_date, end: exercise.end_date };
  const left = allActions(facts).filter(
    ({ period, family, watched }) =>
      period &&
      !watched &&
      holds(year, period.end_date) &&
      family !== "closing_operations.generate_closing",
  );
  const tax = left.find(({ family }) => family === "closing_operations.compute_tax");
  if (tax) {
    throw new Refusal(`Clôture impossible pour le moment. ${tax.summary} ${tax.title} d’abord.`, {
      suggested_alternative:
        "Calculez l’impôt (od_manual_action, BOOK_CORPORATE_TAX) et validez son écriture, puis clôturez l’exercice.",
    });
  }
  const titles = (isSkipped: boolean) =>
    left
      .filter(({ stage }) => (stage === "closing") === isSkipped)
      .map(({ title, period }) =>
        period && period !== exercise ? `${title} (${period.label})` : title,
      );
  return { toDo: titles(false), skipped: titles(true) };
}
