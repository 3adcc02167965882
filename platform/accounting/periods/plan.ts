import { json, type Transaction } from "../core/database";
import { addDays, type Day } from "../records/days";
import { exerciseHolding, holds, type Span } from "../records/exercise";
import {
  besides,
  type CalendarRules,
  currentExercises,
  overlaps,
  type PlannedPeriod,
  periodHolding,
  periodLabel,
  periodsOfExercise,
  sameDays,
} from "./calendar";
import { expectedForms } from "./obligations";
import { calendarRules, loadObligationRules, loadSettings, type StoredSettings } from "./settings";

interface StoredPeriod extends PlannedPeriod {
  readonly id: string;
  /** Closed, kept elsewhere, or with work in it: no new plan replaces it. */
  readonly fixed: boolean;
  readonly closed?: boolean;
}

interface Plan {
  readonly add: readonly PlannedPeriod[];
  readonly remove: readonly StoredPeriod[];
}

/** Compares the calendar that the settings ask for with the periods that exist. */
export function planPeriods(
  today: Day,
  rules: CalendarRules,
  stored: readonly StoredPeriod[],
): Plan {
  const worked = stored.filter(({ type, fixed }) => type === "EXERCICE" && fixed);
  const isPast = ({ start }: Span) => worked.some((exercise) => start < exercise.start);
  // A new closing day counts from the exercise in work on: those before it keep theirs.
  const existing = stored.map((period) =>
    period.type === "EXERCICE" && isPast(period) ? { ...period, fixed: true } : period,
  );
  const fixed = existing.filter((period) => period.fixed);
  const fixedExercises = fixed.filter((period) => period.type === "EXERCICE");
  const exercises = [
    ...fixedExercises,
    ...currentExercises(today, rules).flatMap((span) =>
      isPast(span) ? [] : (besides(span, fixedExercises) ?? []),
    ),
  ];
  const sameType = (one: PlannedPeriod, other: PlannedPeriod) =>
    one.type === other.type && overlaps(one, other);
  const wanted: PlannedPeriod[] = exercises.flatMap((span) => periodsOfExercise(span, rules));
  const yearOf = (periods: readonly PlannedPeriod[], day: Day) =>
    periods.some((period) => period.type === "EXERCICE" && holds(period, day));
  // Periods of other years were added by hand: they follow the new calendar too.
  for (const { type, start, end } of existing) {
    // Today's exercise has its successor among the wanted ones, wherever it ended.
    if (type === "EXERCICE" && holds({ start, end }, today)) continue;
    // One to come that ends by a closing day of before is not by hand: it goes with its returns.
    if (type === "EXERCICE" && start > today && exerciseHolding(end, rules).end !== end) continue;
    // Nothing was due before the company was there.
    if (rules.creationDate && end < rules.creationDate) continue;
    if (type === "TVA" && rules.vatSince && end < rules.vatSince) {
      // What was due before the franchise still is; before VAT nothing was.
      if (rules.vatRegime === "FRANCHISE") wanted.push({ type, start, end });
      continue;
    }
    // What came with an exercise goes with it when the new ones begin later.
    if (type !== "EXERCICE" && yearOf(existing, end) && !yearOf(wanted, end)) continue;
    const exercise = besides(exerciseHolding(end, rules), fixedExercises);
    const span = exercise && periodHolding(type, end, rules, exercise);
    const period = span && holds(span, end) && { type, ...span };
    if (period && !wanted.some((other) => sameType(other, period))) wanted.push(period);
  }
  const possible = wanted.filter(
    (period) => !fixed.some((other) => sameType(period, other)) || isThere(period, existing),
  );
  const blocked = wanted.filter((period) => !possible.includes(period));
  // What was declared for a closed exercise followed the regime of then.
  const isOver = ({ end }: Span) =>
    existing.some((period) => period.type === "EXERCICE" && period.closed && holds(period, end));
  return {
    add: possible.filter((period) => !isThere(period, existing) && !isOver(period)),
    // Where a fixed period stands in the way of the new calendar, its old neighbours stay too.
    remove: existing.filter(
      (period) =>
        !period.fixed &&
        !isOver(period) &&
        !isThere(period, possible) &&
        (possible.some((other) => sameType(period, other)) ||
          !blocked.some((other) => sameType(period, other))),
    ),
  };
}

function isThere(period: PlannedPeriod, others: readonly PlannedPeriod[]): boolean {
  return others.some((other) => other.type === period.type && sameDays(other, period));
}

interface PlanOutcome {
  readonly obligations_created: number;
  readonly obligations_deleted: number;
}

/** Brings periods and obligations in line with the fiscal settings. */
export async function applyPlan(tx: Transaction): Promise<PlanOutcome> {
  const settings = await loadSettings(tx);
  if (!settings) return { obligations_created: 0, obligations_deleted: 0 };
  const existing = await loadCalendar(tx);
  const plan = planPeriods(settings.today, calendarRules(settings), existing);
  const gone = await tx.run("DELETE FROM fiscal_obligation WHERE period_id = ANY ($1)", [
    plan.remove.map(({ id }) => id),
  ]);
  await tx.run("DELETE FROM period WHERE id = ANY ($1)", [plan.remove.map(({ id }) => id)]);
  for (const period of plan.add) await addPeriod(tx, period);
  const outcome = await planObligations(tx, settings);
  return { ...outcome, obligations_deleted: outcome.obligations_deleted + gone };
}

export function addPeriod(tx: Transaction, period: PlannedPeriod): Promise<string> {
  return tx.insert("period", {
    type: period.type,
    start_date: period.start,
    end_date: period.end,
    metadata: { label: periodLabel(period) },
  });
}

/** Adds the exercises that began since the last one, up to today's, with their periods. */
export async function planNextExercises(tx: Transaction): Promise<void> {
  const settings = await loadSettings(tx);
  if (!settings) return;
  const exercises = await tx.all<Span>(
    `SELECT start_date AS start, end_date AS "end" FROM period WHERE type = 'EXERCICE'`,
  );
  const next = exercisesSince(exercises, settings.today, calendarRules(settings));
  for (const exercise of next) await addExercise(tx, exercise, settings);
}

/** The exercise's id; its declarative periods come with it where there are none yet. */
export async function addExercise(
  tx: Transaction,
  exercise: Span,
  settings: StoredSettings,
): Promise<string> {
  const existing = await loadCalendar(tx);
  const [itself, ...declarative] = periodsOfExercise(exercise, calendarRules(settings));
  const id = await addPeriod(tx, itself);
  for (const period of declarative) {
    const taken = existing.some((other) => other.type === period.type && overlaps(other, period));
    if (!taken) await addPeriod(tx, period);
  }
  await planObligations(tx, settings);
  return id;
}

export function exercisesSince(
  exercises: readonly Span[],
  today: Day,
  rules: CalendarRules,
): Span[] {
  const next: Span[] = [];
  let last = exercises
    .map(({ end }) => end)
    .sort()
    .at(-1);
  while (last && last < today) {
    const start = addDays(last, 1);
    const { end } = exerciseHolding(start, rules);
    next.push({ start, end });
    last = end;
  }
  return next;
}

/** Pieces that were there before a declarative period say nothing of it: its regime may have been a slip. */
function loadCalendar(tx: Transaction): Promise<StoredPeriod[]> {
  return tx.all(
    `SELECT id, type, start_date AS start, end_date AS "end", stage = 'closed' AS closed,
       stage = 'closed' OR managed_externally
       OR EXISTS (SELECT 1 FROM journal_entry_header WHERE exercise_id = period.id
                  OR entry_date BETWEEN start_date AND end_date
                    AND (type = 'EXERCICE' OR approved_at > period.created_at AND journal_code <> 'AN'))
       OR EXISTS (SELECT 1 FROM document WHERE doc_date BETWEEN start_date AND end_date
                  AND (type = 'EXERCICE' OR document.created_at > period.created_at))
       OR EXISTS (SELECT 1 FROM fiscal_declaration WHERE period_id = period.id) AS fixed
     FROM period ORDER BY start_date, type`,
  );
}

/**
 * Open periods get the obligations of the settings. An exercise also loses those that no rule asks
 * for any more; a declarative period of a former regime keeps what was due then.
 */
export async function planObligations(
  tx: Transaction,
  settings: StoredSettings,
): Promise<PlanOutcome> {
  const rules = await loadObligationRules(tx);
  const periods = await tx.all<
    PlannedPeriod & Pick<StoredSettings, "regime_fiscal"> & { id: string }
  >(
    `SELECT id, type, start_date AS start, end_date AS "end",
       coalesce(metadata->>'regime_fiscal', $1) AS regime_fiscal
     FROM period WHERE stage = 'open' AND NOT managed_externally`,
    [settings.regime_fiscal],
  );
  const exercises: Span[] = await tx.all(
    `SELECT start_date AS start, end_date AS "end" FROM period WHERE type = 'EXERCICE'`,
  );
  const expected = periods.flatMap(({ id, regime_fiscal, ...period }) =>
    expectedForms(period, exercises, { ...settings, regime_fiscal }, rules).map((form_code) => ({
      period_id: id,
      form_code,
    })),
  );
  // A form without legal date, such as an optional one, gives no deadline to keep.
  const created = await tx.run(
    `INSERT INTO fiscal_obligation (period_id, form_code, due_date, status)
     SELECT period_id, form_code, due_date,
       CASE WHEN due_date < current_date THEN 'LATE' ELSE 'PENDING' END
     FROM jsonb_to_recordset($1) AS expected (period_id text, form_code text),
       compute_due_date(form_code, period_id) AS due_date
     WHERE due_date IS NOT NULL
     ON CONFLICT (period_id, form_code) DO NOTHING`,
    [json(expected)],
  );
  const deleted = await tx.run(
    `DELETE FROM fiscal_obligation obligation
     WHERE period_id = ANY ($2) AND status IN ('PENDING', 'LATE')
       AND NOT EXISTS (SELECT 1 FROM fiscal_declaration declaration
                       WHERE declaration.period_id = obligation.period_id
                         AND declaration.form_code = obligation.form_code
                         AND submitted_at IS NOT NULL)
       AND NOT EXISTS (SELECT 1 FROM jsonb_to_recordset($1) AS expected (period_id text, form_code text)
                       WHERE expected.period_id = obligation.period_id
                         AND expected.form_code = obligation.form_code)`,
    [json(expected), periods.filter(({ type }) => type === "EXERCICE").map(({ id }) => id)],
  );
  // Whoever had a look at the other annual return, or at that of another tax, doesn't file it.
  await tx.run(
    `UPDATE fiscal_declaration declaration SET state = 'ARCHIVED'
     FROM ref_fiscal_form form
     WHERE form.code = form_code AND form_type IN ('IS', 'LIASSE') AND submitted_at IS NULL
       AND state <> 'ARCHIVED' AND NOT EXISTS (
         SELECT 1 FROM fiscal_obligation obligation
         WHERE obligation.period_id = declaration.period_id
           AND obligation.form_code
             = CASE declaration.form_code WHEN '2065BIS' THEN '2065' ELSE declaration.form_code END)`,
  );
  return { obligations_created: created, obligations_deleted: deleted };
}
