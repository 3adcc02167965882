/*
 * Picks out open periods that ended before the books begin and turns them into draft questions
 * asking whether they were kept elsewhere. Periods sharing an exercise_id yield a single question,
 * so an exercise and its months are not asked about separately. No such period means no draft.
 */
import type { PeriodRecord } from "../periods/load";
import { formatDay } from "../records/days";
import { groupBy } from "../records/group";
import type { Draft } from "./draft";
import type { WorkFacts } from "./facts";

/** Another program, or an accountant, kept it: the books here begin later. */
export function isBeforeBooks(
  { end_date, stage, managed_externally }: PeriodRecord,
  { booksBegin }: WorkFacts,
): boolean {
  // The comparison is strict: with books beginning on 1 January, a period ending 31 December
  // counts, one ending 1 January does not.
  return stage === "open" && !managed_externally && end_date < booksBegin;
}

/** One question for each exercise, in place of all that would be due for it. */
export function keptElsewhere(periods: readonly PeriodRecord[], facts: WorkFacts): Draft[] {
  const before = periods.filter((period) => isBeforeBooks(period, facts));
  return [...groupBy(before, ({ exercise_id }) => exercise_id).values()].flatMap((alike) => {
    // The exercise speaks for its group; without it, the first period in list order does and the
    // summary names them all.
    const period = alike.find(({ type }) => type === "EXERCICE") ?? alike[0];
    if (!period) return [];
    const labels = period.type === "EXERCICE" ? [period.label] : alike.map(({ label }) => label);
    return [
      {
        family: "period.close_previous",
        stage: "closing",
        subject: `period.close_previous:${period.id}`,
        title: `${labels[0]?.replace("Exercice ", "")}\u00a0: tenu ailleurs\u00a0?`,
        summary: `Les comptes commencent ici le ${formatDay(facts.booksBegin)}. Confirmez que ce qui précède est géré en dehors de l’application\u00a0: ${labels.join(", ")}. Sinon, importez ses pièces.`,
        impact: "Aucune déclaration n’est alors attendue ici pour ces périodes.",
        period,
      },
    ];
  });
}
