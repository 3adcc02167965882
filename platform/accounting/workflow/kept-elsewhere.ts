import type { PeriodRecord } from "../periods/load";
import { isSettled } from "../periods/status";
import { addMonths, type Day, formatDay, startOfMonth } from "../records/days";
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
      const due = nextReturn(exercise, facts);
      const next = due ? ` Sinon, ${due.label} est à déclarer le ${formatDay(due.day)}.` : "";
      return {
        ...common,
        // Whoever leaves an accountant goes on in the last of them.
        ...(addMonths(exercise.end_date, 12) > facts.today && {
          months: monthsUntil(exercise.end_date, exercise),
        }),
        stage: "closing",
        dueDate: due?.day,
        blocking: due !== undefined,
        title: `${year}\u00a0: tenu ailleurs\u00a0?`,
        summary: `Les comptes commencent ici le ${formatDay(facts.booksBegin)}. Confirmez que ce qui précède est géré en dehors de l’application\u00a0: ${exercise.label}.${next}`,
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
    const lastOnes = new Intl.ListFormat("fr").format(last);
    const months = monthsBefore(alike, exercise, facts);
    return {
      ...common,
      ...(months.length > 1 && { months }),
      stage: "documents",
      // It stands before all returns: whoever answers it may have nothing late.
      dueDate: alike
        .flatMap(({ obligations }) =>
          obligations.flatMap((one) => (isSettled(one) ? [] : one.due_date)),
        )
        .sort()[0],
      blocking: true,
      title: isAllThatWasDue(alike, facts)
        ? partTitle(exercise, year, facts)
        : `Déjà fait ailleurs\u00a0: ${lastOnes}${alike.length > last.length ? " et avant" : ""}\u00a0?`,
      summary: `${were} quand la société est arrivée ici${isOne ? "\u00a0:" : ", en dernier lieu"} ${lastOnes}.`,
      impact:
        "Ce qui a été déclaré ailleurs n’est plus attendu ici\u00a0; le reste est à préparer.",
    } as const;
  });
}

/**
 * Up to which month somebody else may have kept it. Balances from amid the exercise tell that already: the question
 * is about all that lies before them, then.
 */
function monthsBefore(
  asked: readonly PeriodRecord[],
  { start_date }: PeriodRecord,
  { booksBegin, today }: WorkFacts,
): readonly string[] {
  if (booksBegin > start_date) return [];
  const days = asked.map(({ end_date }) => (end_date < today ? end_date : today)).sort();
  return monthsUntil(days.at(-1) ?? "", { start_date });
}

/** The months of an exercise, the last one first. */
function monthsUntil(last: Day, { start_date }: Pick<PeriodRecord, "start_date">) {
  const months: string[] = [];
  for (let day = start_date; day <= last; day = addMonths(startOfMonth(day), 1)) {
    months.unshift(day.slice(0, 7));
  }
  return months;
}

/** Who declares some of them was told: the question names the others. */
function isAllThatWasDue(asked: readonly PeriodRecord[], { periods }: WorkFacts): boolean {
  const last = asked.at(-1);
  return !periods.some(
    (other) =>
      other.exercise_id === last?.exercise_id &&
      other.type !== "EXERCICE" &&
      other.end_date <= last.end_date &&
      other.obligations.some(({ status }) => status !== "EXEMPT") &&
      !asked.includes(other),
  );
}

/** What is due from that exercise next, unless somebody else declares it. */
function nextReturn(exercise: PeriodRecord, { periods, today }: WorkFacts) {
  const [next] = periods
    .filter(({ exercise_id }) => exercise_id === exercise.id)
    // Periods that are asked about have no day of their own.
    .flatMap(({ label, obligations }) =>
      obligations.flatMap((one) =>
        isSettled(one) || one.due_date < today ? [] : { label, day: one.due_date },
      ),
    )
    .sort((one, other) => one.day.localeCompare(other.day));
  return next;
}

function partTitle(
  { start_date, end_date }: PeriodRecord,
  year: string,
  { today, booksBegin, opening }: WorkFacts,
) {
  // After balances of its first day all of it is kept here: the returns alone may have gone another way.
  const isKeptHere = opening.there && booksBegin === start_date;
  if (end_date < today || isKeptHere) return `Déclarations ${year}\u00a0: faites ailleurs\u00a0?`;
  // "Début 2026" would ask a company founded in November about months before it.
  const isYear = start_date.endsWith("-01-01");
  return `Début ${isYear ? "" : "de l’exercice "}${year}\u00a0: tenu ailleurs\u00a0?`;
}
