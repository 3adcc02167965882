import type { PeriodRecord } from "../periods/load";
import { formatDay } from "../records/days";
import { groupBy } from "../records/group";
import type { Draft } from "./draft";
import type { WorkFacts } from "./facts";

/** One question for each exercise; what lies before the work here is due to nobody until then. */
export function keptElsewhere(periods: readonly PeriodRecord[], facts: WorkFacts): Draft[] {
  const asked = groupBy(
    periods.filter((period) => period.is_unclaimed || period.was_due_before_company),
    ({ exercise_id }) => exercise_id,
  );
  return [...asked.values()].flatMap((alike) => {
    const [first] = alike;
    if (!first) return [];
    const exercise = facts.periods.find(({ id }) => id === first.exercise_id) ?? first;
    // A month has the question in its own plan, too.
    const period = periods.includes(exercise) ? exercise : first;
    const common = {
      family: "period.close_previous",
      subject: `period.close_previous:${period.id}`,
      period,
    } as const;
    const year = exercise.label.replace("Exercice ", "");
    if (exercise.is_unclaimed) {
      return {
        ...common,
        stage: "closing",
        title: `${year}\u00a0: tenu ailleurs\u00a0?`,
        summary: `Les comptes commencent ici le ${formatDay(facts.booksBegin)}. Confirmez que ce qui précède est géré en dehors de l’application\u00a0: ${exercise.label}.`,
        impact: "Aucune déclaration n’est alors attendue ici pour ces périodes.",
      } as const;
    }
    const isOne = alike.length === 1;
    const were = isOne
      ? "Une déclaration était déjà due"
      : `${alike.length} déclarations étaient déjà dues`;
    const last = [...groupBy(alike, ({ type }) => type).values()].flatMap(
      (some) => some.at(-1)?.label ?? [],
    );
    return {
      ...common,
      stage: "documents",
      title: `Début ${year}\u00a0: tenu ailleurs\u00a0?`,
      summary: `${were} quand la société est arrivée ici${isOne ? "\u00a0:" : ", en dernier lieu"} ${new Intl.ListFormat("fr").format(last)}.`,
      impact:
        "Ce qui a été déclaré ailleurs n’est plus attendu ici\u00a0; le reste est à préparer.",
    } as const;
  });
}
