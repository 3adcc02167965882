import { json, type Transaction } from "../core/database";
import type { Day } from "../records/days";
import { holds, type Span } from "../records/exercise";
import {
  overlaps,
  type PlannedPeriod,
  periodLabel,
  periodsOfExercise,
  vatRegimeAt,
} from "./calendar";
import { expectedForms, type FiscalSettings } from "./obligations";
import { exercisesSince, planPeriods, type StoredPeriod } from "./planned-periods";
import { calendarRules, loadObligationRules, loadSettings, type StoredSettings } from "./settings";

interface PlanOutcome {
  readonly obligations_created: number;
  readonly obligations_deleted: number;
}

/** Brings periods and obligations in line with the fiscal settings, and entries under their exercises. */
export async function applyPlan(
  tx: Transaction,
): Promise<PlanOutcome & { readonly exercises_changed: boolean }> {
  const settings = await loadSettings(tx);
  if (!settings) {
    return { obligations_created: 0, obligations_deleted: 0, exercises_changed: false };
  }
  const rules = { ...calendarRules(settings), creationDate: await firstDay(tx, settings) };
  const plan = planPeriods(settings.today, rules, await loadCalendar(tx, rules.creationDate));
  const changed = [...plan.add, ...plan.remove, ...plan.move];
  const exercises_changed = changed.some(({ type }) => type === "EXERCICE");
  const removed = plan.remove.map(({ id }) => id);
  const elsewhere = await tx.all<Span>(
    `SELECT start_date AS start, end_date AS "end" FROM period
     WHERE type = 'EXERCICE' AND managed_externally AND id = ANY ($1)`,
    [removed],
  );
  const told = await tx.all(
    `SELECT type, end_date, metadata->'told' AS told FROM period
     WHERE id = ANY ($1) AND type <> 'EXERCICE' AND metadata ? 'told'`,
    [removed],
  );
  const gone = await tx.run("DELETE FROM fiscal_obligation WHERE period_id = ANY ($1)", [removed]);
  // Nobody filed these: they are prepared anew, for other days.
  await tx.run("DELETE FROM fiscal_declaration WHERE period_id = ANY ($1)", [removed]);
  await tx.run("SET CONSTRAINTS journal_entry_header_exercise_id_fkey DEFERRED");
  await tx.run("DELETE FROM period WHERE id = ANY ($1)", [removed]);
  for (const { id, start } of plan.move) await tx.update("period", id, { start_date: start });
  // A month that becomes the year which ends with it has that one's returns.
  const moved = plan.move.flatMap(({ id, type }) => (type === "TVA" ? id : []));
  await tx.run(
    "DELETE FROM fiscal_obligation WHERE period_id = ANY ($1) AND status IN ('PENDING', 'LATE')",
    [moved],
  );
  for (const period of plan.add) await addPeriod(tx, period);
  if (exercises_changed) await takeEntriesAlong(tx);
  await tx.run("SET CONSTRAINTS journal_entry_header_exercise_id_fkey IMMEDIATE");
  if (elsewhere.length > 0) await keepElsewhere(tx, elsewhere);
  if (told.length > 0) await keepTold(tx, told);
  const outcome = await planObligations(tx, settings);
  return {
    ...outcome,
    obligations_deleted: outcome.obligations_deleted + gone,
    exercises_changed,
  };
}

/** Entries that were approved for days before the company's own stay where they are, in an exercise. */
async function firstDay(tx: Transaction, { creation_date }: StoredSettings) {
  if (!creation_date) return undefined;
  const first = await tx.first<{ day: Day }>(
    `SELECT least($1, min(entry_date)) AS day FROM journal_entry_header WHERE decision = 'APPROVED'`,
    [creation_date],
  );
  return first?.day;
}

/**
 * Entries go under the exercise that holds their day now. Approved ones get its numbers, in their old order;
 * all else of them stays. What nobody approved and no exercise holds is written anew from its piece.
 */
async function takeEntriesAlong(tx: Transaction): Promise<void> {
  await tx.run(
    `DELETE FROM journal_entry_header header WHERE decision <> 'APPROVED' AND NOT EXISTS (
       SELECT FROM period WHERE type = 'EXERCICE' AND entry_date BETWEEN start_date AND end_date)`,
  );
  await tx.run(
    `UPDATE journal_entry_header header
     SET exercise_id = exercise, ecriture_num = CASE WHEN decision = 'APPROVED' THEN number::text END
     FROM (
       SELECT entry.id AS entry, exercise.id AS exercise, row_number() OVER (
         PARTITION BY exercise.id, decision
         ORDER BY approved_at, length(ecriture_num), ecriture_num, entry.id) AS number
       FROM journal_entry_header entry JOIN period exercise ON exercise.type = 'EXERCICE'
         AND entry_date BETWEEN exercise.start_date AND exercise.end_date
       WHERE exercise_id <> exercise.id) placed
     WHERE header.id = entry`,
  );
}

/** What somebody else kept stays his, by the new exercises: whole ones, else the returns of those days. */
async function keepElsewhere(tx: Transaction, former: readonly Span[]): Promise<void> {
  await tx.run(
    `UPDATE period SET managed_externally = true
     FROM jsonb_to_recordset($1) AS former (start date, "end" date)
     WHERE end_date BETWEEN former.start AND former."end" AND NOT managed_externally
       AND stage = 'open' AND (type = 'EXERCICE' OR NOT EXISTS (
         SELECT FROM period exercise WHERE exercise.type = 'EXERCICE'
           AND period.end_date BETWEEN exercise.start_date AND exercise.end_date
           AND exercise.end_date BETWEEN former.start AND former."end"))`,
    [json(former)],
  );
}

/** What was told of a month counts for the quarter that takes its place. */
const keepTold = (tx: Transaction, former: readonly object[]) =>
  tx.run(
    `UPDATE period SET metadata = metadata || jsonb_build_object('told', former.told)
     FROM jsonb_to_recordset($1) AS former (type text, end_date date, told jsonb)
     WHERE period.type = former.type AND former.end_date BETWEEN start_date AND period.end_date`,
    [json(former)],
  );

export function addPeriod(tx: Transaction, period: PlannedPeriod): Promise<string> {
  return tx.insert("period", {
    type: period.type,
    start_date: period.start,
    end_date: period.end,
    metadata: { label: periodLabel(period) },
  });
}

/**
 * Once the simplified VAT regime has ended, the settings tell the quarters by which a company declares since. Where the exercise is no calendar year, its owner has to ask.
 */
export const endSimplifiedVat = (tx: Transaction) =>
  tx.run(
    `UPDATE fiscal_settings settings SET regime_tva = now.regime_tva,
       metadata = metadata || jsonb_build_object('former',
         coalesce(metadata->'former', '{}') || jsonb_build_object('regime_tva', jsonb_strip_nulls(
           jsonb_build_object('was', settings.regime_tva, 'on', current_date, 'until', simplified_vat_ends(),
             'before', metadata#>'{former,regime_tva}'))))
     FROM settings_on(current_date) AS now
     WHERE settings.regime_tva = 'SIMPLIFIE' AND now.regime_tva = 'TRIMESTRIEL'`,
  );

/** Adds the exercises that began since the last one, up to today's, with their periods. */
export async function planNextExercises(tx: Transaction): Promise<void> {
  const settings = await loadSettings(tx);
  if (!settings) return;
  const exercises = await tx.all<Span>(
    `SELECT start_date AS start, end_date AS "end" FROM period WHERE type = 'EXERCICE'`,
  );
  const next = exercisesSince(exercises, settings.today, calendarRules(settings));
  for (const exercise of next) await addExercise(tx, exercise, settings);
  await endSimplifiedVat(tx);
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

function loadCalendar(tx: Transaction, firstDay?: Day): Promise<StoredPeriod[]> {
  return tx.all(
    `WITH filed AS (
       SELECT id, type, start_date, end_date FROM period
       WHERE EXISTS (SELECT FROM fiscal_obligation WHERE period_id = period.id AND status = 'FILED')
         OR EXISTS (SELECT FROM fiscal_declaration
                    WHERE period_id = period.id AND submitted_at IS NOT NULL))
     SELECT id, type, start_date AS start, end_date AS "end", stage = 'closed' AS closed,
       stage = 'closed' OR (managed_externally AND type <> 'EXERCICE') OR EXISTS (
         SELECT FROM filed WHERE filed.id = period.id
           -- A return of the whole year rests on its exercise.
           OR (period.type = 'EXERCICE' AND filed.start_date = period.start_date
             AND filed.end_date = period.end_date)) AS fixed,
       CASE WHEN type = 'EXERCICE' THEN (
         SELECT jsonb_build_object('start', min(day), 'end', max(day)) FROM (
           SELECT entry_date AS day FROM journal_entry_header WHERE exercise_id = period.id
           UNION ALL
           SELECT doc_date FROM document WHERE doc_date BETWEEN start_date AND end_date) work
         WHERE day >= coalesce($1::date, '-infinity') HAVING count(*) > 0) END AS worked
     FROM period ORDER BY start_date, type`,
    [firstDay ?? null],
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
  const periods = await tx.all<PlannedPeriod & { id: string; own: FiscalSettings }>(
    `SELECT id, type, start_date AS start, end_date AS "end", to_jsonb(own) AS own
     FROM period, settings_on(end_date) AS own WHERE stage = 'open' AND NOT managed_externally`,
  );
  const exercises: Span[] = await tx.all(
    `SELECT start_date AS start, end_date AS "end" FROM period WHERE type = 'EXERCICE'`,
  );
  const calendar = calendarRules(settings);
  const expected = periods.flatMap(({ id, own, ...period }) => {
    const exercise = exercises.find((one) => holds(one, period.end));
    const isVat = exercise && period.type === "TVA";
    const regime_tva = isVat ? vatRegimeAt(period.end, calendar, exercise) : settings.regime_tva;
    const assujetti_tva = regime_tva !== "FRANCHISE";
    const { simplifiedVatEnds } = calendar;
    const then = { ...own, regime_tva, assujetti_tva, simplifiedVatEnds };
    return expectedForms(period, exercises, then, rules).map((form_code) => ({
      period_id: id,
      form_code,
    }));
  });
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
