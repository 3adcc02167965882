import { anyOf, type Reader } from "../core/database";
import type { Row } from "../core/recorded";
import { Refusal } from "../core/refusal";
import { allInWork, Changed, inWork, type TiesOf } from "../core/ties";
import { type Day, formatDay } from "../records/days";

/** What was found out about days, by transaction. */
const known = new WeakMap<Reader, Map<string, unknown>>();

/** For work that closes and opens no period, while it asks about the same days for each piece, and several times. */
export async function whilePeriodsStay<Result>(
  tx: Reader,
  work: () => Promise<Result>,
): Promise<Result> {
  if (known.has(tx)) return work();
  known.set(tx, new Map());
  return work().finally(() => known.delete(tx));
}

/** Asks once for each day, as long as the periods stay. */
export const ofDay =
  <Rest extends readonly unknown[], Found>(
    name: string,
    find: (tx: Reader, day: Day, ...rest: Rest) => Promise<Found>,
  ) =>
  async (tx: Reader, day: Day, ...rest: Rest): Promise<Found> => {
    const days = known.get(tx);
    if (!days) return find(tx, day, ...rest);
    const key = [name, day, ...rest].join(" ");
    if (!days.has(key)) days.set(key, await find(tx, day, ...rest));
    return days.get(key) as Found;
  };

/**
 * The closed period that locks a day. A closed exercise locks everything, a closed VAT period what
 * bears VAT; the periods of corporate tax lock no piece.
 */
export const closedPeriod = ofDay("closed", (tx, day, hasVat: boolean) =>
  tx.first<{ readonly label: string }>(
    `SELECT metadata->>'label' AS label FROM period
     WHERE stage = 'closed' AND $1 BETWEEN start_date AND end_date
       AND (type = 'EXERCICE' OR (type = 'TVA' AND $2))
     ORDER BY type LIMIT 1`,
    [day, hasVat],
  ),
);

/** In SQL: the return of a VAT period was filed, whether anybody closed the period or not. */
export const isFiled = (period: string) => `EXISTS (SELECT 1 FROM fiscal_declaration
  WHERE period_id = ${period} AND form_code IN ('CA3', 'CA12') AND submitted_at IS NOT NULL)`;

/** The entry of such a piece settles a filed return: without it the VAT accounts would keep their balance for good. */
export async function refuseSettling(tx: Reader, pieceIds: readonly string[]): Promise<void> {
  const settled = await tx.first<{ label: string }>(
    `SELECT period.metadata->>'label' AS label FROM document
     JOIN period ON period.id = document.metadata->>'settles'
     WHERE document.id = ${anyOf("$1")} AND ${isFiled("period.id")}`,
    [pieceIds],
  );
  if (!settled) return;
  throw new Refusal(
    `Cette écriture solde une déclaration déposée (${settled.label})\u00a0: préparez une déclaration rectificative, qui la corrigera.`,
  );
}

/** Whether VAT of this day comes too late for its own return. */
export const isVatDeclared = ofDay("declared", async (tx, day) => {
  const sql = `SELECT 1 FROM period
    WHERE type = 'TVA' AND $1 BETWEEN start_date AND end_date AND ${isFiled("period.id")}`;
  return (await tx.first(sql, [day])) !== undefined;
});

/** Whether an entry with VAT comes too late for this day: its return is filed, or its period closed. */
export const isVatOver = async (tx: Reader, day: Day): Promise<boolean> =>
  (await isVatDeclared(tx, day)) || (await closedPeriod(tx, day, true)) !== undefined;

/**
 * First day on which VAT that its own return lacks can still be deducted without correcting that one: the
 * law lets a buyer make up for it in a later return, also in that of the next year. None once the exercise
 * of the purchase is closed itself.
 */
export function laterDeduction(
  tx: Reader,
  day: Day,
): Promise<{ readonly day: Day; readonly in_same_year: boolean } | undefined> {
  return tx.first(
    `SELECT vat.start_date AS day, vat.start_date <= exercise.end_date AS in_same_year
     FROM period vat JOIN period exercise ON exercise.type = 'EXERCICE' AND exercise.stage = 'open'
       AND $1 BETWEEN exercise.start_date AND exercise.end_date
     WHERE vat.type = 'TVA' AND vat.stage = 'open' AND vat.start_date > $1
       AND vat.start_date <= current_date AND NOT ${isFiled("vat.id")} AND NOT EXISTS (
         SELECT 1 FROM period closed WHERE closed.type = 'EXERCICE' AND closed.stage = 'closed'
           AND vat.start_date BETWEEN closed.start_date AND closed.end_date)
     ORDER BY day LIMIT 1`,
    [day],
  );
}

/** The day that a paper bears, where another return tells its VAT than that of an earlier day. */
export const ofLaterReturn = (tx: Reader, day: Day, billed: Day) =>
  tx.first<{ readonly day: Day; readonly in_same_year: boolean }>(
    `SELECT $2::date AS day, $2 <= exercise.end_date AS in_same_year
     FROM period vat JOIN period exercise ON exercise.type = 'EXERCICE'
       AND $1 BETWEEN exercise.start_date AND exercise.end_date
     WHERE vat.type = 'TVA' AND $1 BETWEEN vat.start_date AND vat.end_date AND $2 > vat.end_date LIMIT 1`,
    [day, billed],
  );

/** Until then a buyer may deduct VAT that an earlier return lacks. */
export function lastDeduction(day: Day): Day {
  return `${Number(day.slice(0, 4)) + 2}-12-31`;
}

/** Nothing more is booked in the exercise of this day: it was closed, or somebody else kept it. */
export const isInClosedExercise = ofDay("over", async (tx, day) => {
  const sql = `SELECT 1 WHERE $1 < books_begin() OR EXISTS (SELECT FROM period
    WHERE type = 'EXERCICE' AND stage = 'closed' AND $1 BETWEEN start_date AND end_date)`;
  return (await tx.first(sql, [day])) !== undefined;
});

/**
 * First day of today's exercise whose VAT wasn't declared yet; of the one that follows a day, where what that one's
 * exercise accrued is taken back.
 */
export async function firstOpenDay(tx: Reader, after?: Day): Promise<Day | undefined> {
  const found = await tx.first<{ day: Day }>(
    `SELECT greatest(exercise.start_date, books_begin(), min(vat.start_date)) AS day
     FROM period exercise LEFT JOIN period vat ON vat.type = 'TVA' AND vat.stage = 'open' AND NOT vat.managed_externally
       AND vat.end_date BETWEEN exercise.start_date AND exercise.end_date
       AND NOT EXISTS (SELECT 1 FROM fiscal_obligation filed
         WHERE filed.period_id = vat.id AND filed.form_code IN ('CA3', 'CA12') AND status = 'FILED')
     WHERE exercise.type = 'EXERCICE' AND coalesce((
       SELECT min(start_date) FROM period WHERE type = 'EXERCICE' AND stage = 'open' AND NOT managed_externally
         AND (start_date > $1 OR books_begin() > $1 AND end_date >= books_begin())), current_date)
       BETWEEN exercise.start_date AND exercise.end_date
     GROUP BY exercise.start_date`,
    [after ?? null],
  );
  return found?.day;
}

export async function refuseClosed(
  tx: Reader,
  day: Day,
  hasVat: boolean,
  way = "Choisissez une date ouverte ou rouvrez la période.",
): Promise<void> {
  const closed = await closedPeriod(tx, day, hasVat);
  if (!closed) return;
  throw new Refusal(
    `La date du ${formatDay(day)} appartient à une période clôturée (${closed.label}). ${way}`,
  );
}

/**
 * Closing a period locks what is dated in it, and filing its return leaves VAT to the next one, also that of
 * earlier purchases which came too late for their own; others wait for a period to be there, or open.
 */
export const lockTies: TiesOf = (changed) => [
  [
    [
      ...changed.telling("period", "closed_at", "managed_externally").ids,
      ...changed.telling("fiscal_declaration", "submitted_at").values("period_id"),
    ],
    `SELECT document.id FROM document JOIN period ON
       (doc_date <= end_date AND ${inWork})
       OR document.blocking_reasons @? '$[*].code ? (@ == "period_mismatch" || @ == "posting_error")'
     WHERE period.id = ANY ($)`,
  ],
];

const bringsBooks = ({ nature }: Row) =>
  nature === "OPENING_BALANCES" || nature === "FEC_IMPORT_MANIFEST";

/** Balances that are brought along, and the day of the founding, say where the books begin. */
export const beginningTies: TiesOf = (changed) => [
  allInWork(
    changed
      .telling("document", "nature", "doc_date", "stage")
      .where((change) => new Changed([change]).rows.some(bringsBooks)),
  ),
  allInWork(changed.telling("company", "creation_date")),
];
