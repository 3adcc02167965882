import { addDays, type Day } from "../records/days";
import { exerciseHolding, holds, type Span } from "../records/exercise";
import {
  besides,
  type CalendarRules,
  currentExercises,
  overlaps,
  type PlannedPeriod,
  periodHolding,
  periodsOfExercise,
  sameDays,
} from "./calendar";

export interface StoredPeriod extends PlannedPeriod {
  readonly id: string;
  /** Closed, filed, or declared elsewhere: no new plan replaces it. */
  readonly fixed: boolean;
  readonly closed?: boolean;
  /** Of an exercise: the days of its first and its last piece or entry. */
  readonly worked?: Span | null;
}

interface Plan {
  readonly add: readonly PlannedPeriod[];
  readonly remove: readonly StoredPeriod[];
  /** Those that only begin on another day, as the company did. */
  readonly move: readonly StoredPeriod[];
}

/**
 * Compares the calendar that the settings ask for with the periods that exist. What nobody filed and
 * nobody closed follows the settings, whatever the books hold of it.
 */
export function planPeriods(
  today: Day,
  rules: CalendarRules,
  existing: readonly StoredPeriod[],
): Plan {
  const wanted = wantedPeriods(today, rules, existing);
  const isBlocked = (period: PlannedPeriod) =>
    !isThere(period, existing) && existing.some((one) => one.fixed && sameType(one, period));
  const blocked = wanted.filter(isBlocked);
  const possible = wanted.filter((period) => !isBlocked(period));
  // What was declared for a closed exercise followed the regime of then.
  const isOver = ({ end }: Span) =>
    existing.some((period) => period.type === "EXERCICE" && period.closed && holds(period, end));
  const add = possible.filter((period) => !isThere(period, existing) && !isOver(period));
  const remove = existing.filter((period) => {
    if (period.fixed || isOver(period) || isThere(period, possible)) return false;
    // Where a fixed period stands in the way of the new calendar, its old neighbours stay too.
    const isIn = (others: readonly PlannedPeriod[]) => others.some((one) => sameType(one, period));
    return isIn(possible) || !isIn(blocked);
  });
  const isAlone = (period: PlannedPeriod, others: readonly PlannedPeriod[]) =>
    others.filter((other) => sameType(period, other)).length === 1;
  const move = remove.flatMap((period) => {
    const next = add.find(({ type, end }) => type === period.type && end === period.end);
    // An exercise that gives days to another one, or takes them, has other entries than before.
    return next && isAlone(next, existing) && isAlone(period, possible)
      ? { ...period, start: next.start }
      : [];
  });
  return {
    add: add.filter((period) => !isThere(period, move)),
    remove: remove.filter(({ id }) => !move.some((moved) => moved.id === id)),
    move,
  };
}

/** The exercises of the settings with their returns, and returns that were added without an exercise. */
function wantedPeriods(
  today: Day,
  rules: CalendarRules,
  existing: readonly StoredPeriod[],
): readonly PlannedPeriod[] {
  const exercises = plannedExercises(today, rules, existing);
  const wanted: PlannedPeriod[] = exercises.flatMap((span) => periodsOfExercise(span, rules));
  // Others came with an exercise, or come with the new ones.
  const isInYear = (day: Day) =>
    [...existing, ...wanted].some((one) => one.type === "EXERCICE" && holds(one, day));
  for (const { type, end } of existing) {
    const first = [rules.creationDate, type === "TVA" && rules.vatSince];
    if (isInYear(end) || first.some((day) => day && end < day)) continue;
    const exercise = besides(exerciseHolding(end, rules), exercises);
    const span = exercise && periodHolding(type, end, rules, exercise);
    const period = span && holds(span, end) && { type, ...span };
    if (period && !wanted.some((other) => sameType(other, period))) wanted.push(period);
  }
  return wanted;
}

const sameType = (one: PlannedPeriod, other: PlannedPeriod) =>
  one.type === other.type && overlaps(one, other);

/** Today's exercise and the one before, those that hold work, and those that were added by hand. */
function plannedExercises(
  today: Day,
  rules: CalendarRules,
  existing: readonly StoredPeriod[],
): Span[] {
  const stored = existing.filter(({ type }) => type === "EXERCICE");
  const exercises: Span[] = stored.filter((exercise) => exercise.fixed);
  const fixed = [...exercises];
  const plan = (span: Span) => {
    const free = besides(span, fixed);
    if (free && !exercises.some((other) => overlaps(other, free))) exercises.push(free);
  };
  for (const span of currentExercises(today, rules)) plan(span);
  const filed = existing.filter((period) => period.fixed && period.type !== "EXERCICE");
  for (const { start, end, fixed, worked } of stored) {
    if (fixed) continue;
    for (let day = worked?.start; worked && day && day <= worked.end; ) {
      const span = exerciseHolding(day, rules);
      plan(span);
      day = addDays(span.end, 1);
    }
    // A return of nothing was filed for its year all the same.
    for (const one of filed) {
      if (holds({ start, end }, one.end)) plan(exerciseHolding(one.end, rules));
    }
    // Today's exercise has its successor among the planned ones, wherever it ended.
    if (worked || holds({ start, end }, today)) continue;
    // One to come that ends by a closing day of before is not by hand: it goes with its returns.
    if (start > today && exerciseHolding(end, rules).end !== end) continue;
    if (!rules.creationDate || end >= rules.creationDate) plan(exerciseHolding(end, rules));
  }
  return exercises;
}

function isThere(period: PlannedPeriod, others: readonly PlannedPeriod[]): boolean {
  return others.some((other) => other.type === period.type && sameDays(other, period));
}

/** Those that have begun since the last one. Somebody may have added one that lies further ahead. */
export function exercisesSince(
  exercises: readonly Span[],
  today: Day,
  rules: CalendarRules,
): Span[] {
  const next: Span[] = [];
  let last = exercises
    .filter(({ start }) => start <= today)
    .map(({ end }) => end)
    .sort()
    .at(-1);
  while (last && last < today) {
    const start = addDays(last, 1);
    const span = besides({ start, end: exerciseHolding(start, rules).end }, exercises);
    if (!span) break;
    next.push(span);
    last = span.end;
  }
  return next;
}
