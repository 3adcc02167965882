import type { Transaction } from "../core/database";
import type { Day } from "../records/days";
import type { PeriodType } from "../records/periods";

/** Of one period, and of those before it too when they go the same way; tells how many these are. */
export async function sayWhoDeclared(
  tx: Transaction,
  id: string,
  isElsewhere: boolean,
  withEarlier = false,
): Promise<number> {
  // Whoever answers for those before it draws a line: what follows it in its exercise is declared here.
  const period = await tx.first<{ type: PeriodType; end_date: Day }>(
    `UPDATE period SET managed_externally = $2,
       metadata = metadata - 'given_with' || jsonb_build_object('told', $3::text)
     WHERE id = $1 RETURNING type, end_date`,
    [id, isElsewhere, withEarlier ? "onwards" : "alone"],
  );
  if (period?.type === "EXERCICE") await noteKeptHere(tx, period.end_date, !isElsewhere);
  if (isElsewhere) return withEarlier ? giveEarlier(tx, id) : 0;
  if (withEarlier) return takeEarlierBack(tx, id);
  await leaveEarlier(tx, id);
  return 0;
}

/** Who declared a month elsewhere did so with those before it, unless they were filed here; with a year too. */
const giveEarlier = (tx: Transaction, id: string) =>
  tx.run(
    `UPDATE period SET managed_externally = true,
       metadata = period.metadata - 'told' || jsonb_build_object('given_with', chosen.id)
     FROM period chosen LEFT JOIN period exercise ON exercise.type = 'EXERCICE'
       AND chosen.end_date BETWEEN exercise.start_date AND exercise.end_date
     WHERE chosen.id = $1 AND period.type = chosen.type AND period.end_date < chosen.end_date
       AND (chosen.type = 'EXERCICE' OR period.end_date >= exercise.start_date)
       AND period.stage = 'open' AND NOT period.managed_externally AND NOT EXISTS (
         SELECT FROM fiscal_declaration
         WHERE period_id = period.id AND submitted_at IS NOT NULL)`,
    [id],
  );

/** Whoever takes back what he said of a month said nothing of those that went with it. */
const takeEarlierBack = (tx: Transaction, id: string) =>
  tx.run(
    `UPDATE period SET managed_externally = false, metadata = metadata - 'given_with'
     WHERE metadata->>'given_with' = $1`,
    [id],
  );

/** From now on they go with the last of them. */
const leaveEarlier = (tx: Transaction, id: string) =>
  tx.run(
    `UPDATE period SET metadata = metadata || jsonb_build_object('given_with', (
       SELECT id FROM period WHERE metadata->>'given_with' = $1 ORDER BY end_date DESC LIMIT 1))
     WHERE metadata->>'given_with' = $1`,
    [id],
  );

/** Of the exercise that holds a day. */
const noteKeptHere = (tx: Transaction, day: Day, isHere: boolean) =>
  tx.run(
    `UPDATE fiscal_settings
     SET metadata = fiscal_settings.metadata || jsonb_build_object('kept_here', told)
     FROM period CROSS JOIN LATERAL (SELECT
       kept_here() ${isHere ? "+" : "-"} datemultirange(daterange(start_date, end_date, '[]')) AS told) AS next
     WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date AND told <> kept_here()`,
    [day],
  );

/** Until which day somebody else kept the exercise that holds a day: of the yearly VAT regime no period tells it. */
const noteKeptElsewhere = (tx: Transaction, day: Day, until: Day | undefined) =>
  tx.run(
    `UPDATE fiscal_settings
     SET metadata = fiscal_settings.metadata || jsonb_build_object('kept_elsewhere', told)
     FROM period CROSS JOIN LATERAL (SELECT
       kept_elsewhere() - datemultirange(daterange(start_date, end_date, '[]'))
         + CASE WHEN $2::date BETWEEN start_date AND end_date - 1
           THEN datemultirange(daterange(start_date, $2, '[]')) ELSE '{}' END AS told) AS next
     WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date AND told <> kept_elsewhere()`,
    [day, until ?? null],
  );

/**
 * One answer for an exercise, or for those of its periods that were due before the company came: what was told
 * of others stays. Whoever isn't asked and says that nobody else kept it takes that back, too. `until` is the last
 * day that somebody else kept: what ends later is left to the work here, and a whole year that has no entry goes
 * with its returns.
 */
export async function sayWhoKept(tx: Transaction, day: Day, isElsewhere: boolean, until?: Day) {
  // "Elsewhere" after "here" is for the periods that the former answer was for: that one goes first.
  if (isElsewhere) await noteKeptHere(tx, day, false);
  await noteKeptElsewhere(tx, day, isElsewhere ? until : undefined);
  // Of a year that is asked about as a whole, the rest is kept here then.
  const isBeginning =
    isElsewhere &&
    (await tx.first(
      `SELECT 1 FROM period WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date
         AND $2::date < end_date AND is_unclaimed(period)`,
      [day, until ?? null],
    )) !== undefined;
  const told = await tx.all<{ label: string; is_elsewhere: boolean }>(
    `WITH exercise AS (
       SELECT *, is_unclaimed(period) AS is_asked FROM period
       WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date
     ), part AS (
       SELECT period.id, period.type, period.end_date, period.managed_externally,
         was_due_before_company(period) AS was_due,
         period.type <> 'IS_SOLDE' AND NOT was_told(period) AND NOT EXISTS (SELECT FROM fiscal_declaration
           WHERE period_id = period.id AND submitted_at IS NOT NULL) AS is_free
       FROM period JOIN exercise
         ON period.end_date BETWEEN exercise.start_date AND exercise.end_date
       WHERE period.type <> 'EXERCICE' AND (NOT is_asked OR $4)
     ), asked AS (
       SELECT id, first_value(id) OVER (PARTITION BY type, is_given ORDER BY end_date DESC) AS latest, is_given
       FROM part CROSS JOIN LATERAL (SELECT $2 AND coalesce(end_date <= $3, true) AS is_given) AS said
       WHERE was_due OR ($3 IS NOT NULL AND is_given AND is_free)
         OR (NOT $2 AND managed_externally AND NOT EXISTS (SELECT FROM part WHERE was_due))
     ), told AS (
       SELECT * FROM asked UNION ALL SELECT id, id, $2 FROM exercise
       WHERE NOT $4 AND (managed_externally OR NOT EXISTS (SELECT FROM asked)
         OR (end_date <= $3 AND NOT EXISTS (
           SELECT FROM journal_entry_header WHERE exercise_id = exercise.id)))
       -- Who kept the beginning of a year kept those before it.
       UNION ALL SELECT former.id, former.id, true FROM period former JOIN exercise
         ON former.end_date < exercise.start_date
       WHERE $2 AND former.type = 'EXERCICE' AND is_unclaimed(former)
     )
     UPDATE period SET managed_externally = is_given, metadata = metadata - '{given_with,told}'::text[]
       || CASE WHEN is_given THEN jsonb_build_object('given_with', latest)
         WHEN $2 THEN '{"told": "alone"}' ELSE '{}' END
     FROM told WHERE period.id = told.id
     RETURNING metadata->>'label' AS label, is_given AS is_elsewhere`,
    [day, isElsewhere, until ?? null, isBeginning],
  );
  if (!isElsewhere || isBeginning) await noteKeptHere(tx, day, true);
  const labelsOf = (elsewhere: boolean) =>
    told.flatMap(({ label, is_elsewhere }) => (is_elsewhere === elsewhere ? label : []));
  return { elsewhere: labelsOf(true), here: labelsOf(false) };
}
