import { isDeepStrictEqual } from "node:util";
import type { Transaction } from "../core/database";
import { type Row, type RowChange, rowOf } from "../core/recorded";
import { restingReturns } from "../periods/resting-returns";
import { addDays, type Day } from "../records/days";
import { type DeclarationState, isInstalment } from "../records/declarations";
import { type Changed, evensOut } from "./evens-out";
import { findFiling } from "./filing";
import { loadReturn } from "./load-return";
import type { Payload } from "./return";

interface StoredReturn {
  readonly id: string;
  readonly period_id: string;
  readonly form_code: string;
  readonly state: DeclarationState;
  readonly submitted_at: string | null;
  readonly payload_json: Payload;
  readonly payable?: number | null;
  /** What the next return of VAT tells of this one. */
  readonly told_later: Euros | null;
  /** What an update counts otherwise than the version by which it was filed. */
  readonly recounted: Euros | null;
}

/** By box. */
type Euros = Readonly<Record<string, number>>;

interface PlacedReturn extends StoredReturn {
  readonly of_vat: boolean;
  readonly end_date: Day;
}

/** Returns whose credit or loss the next one takes over. */
const handsOn = /^(CA3|CA12|LIASSE_RN|LIASSE_RSI)$/;

/** Boxes from which no tax follows, such as exempt sales and exports. */
const untaxed: Readonly<Record<string, RegExp>> = {
  CA3: /^[EF]\d_/,
  CA12: /^(0[1-4]|3[AB]|4[BD])_/,
};

/** Returns whose figures are no longer those of the books have to be looked at again. */
export async function reviseDeclarations(
  tx: Transaction,
  changes: readonly RowChange[],
): Promise<void> {
  const days = changes.flatMap((change) =>
    change.table === "journal_entry_header" &&
    change.op !== "delete" &&
    change.after.decision === "APPROVED"
      ? [String(change.after.entry_date)]
      : [],
  );
  const answered = changes.flatMap((change) =>
    change.table === "fiscal_input" ? [String(rowOf(change).period_id)] : [],
  );
  if (answered.length > 0) days.push(...(await lastDays(tx, answered)));
  days.push(
    ...changes.flatMap((change) => (changesYear(change) ? String(change.after.end_date) : [])),
  );
  const touched: StoredReturn[] = days.length > 0 ? await firstReturns(tx, [...new Set(days)]) : [];
  if (changes.some(changesTax)) touched.push(...(await unfiledTax(tx)));
  for (const change of changes) {
    // Reopened and closed again, a period may say the same as before.
    if (
      change.table === "period" &&
      change.op === "update" &&
      change.before.stage === "open" &&
      change.after.stage === "closed"
    ) {
      touched.push(...(await tx.all<StoredReturn>(restingReturns, [change.id])));
    }
    if (change.table !== "fiscal_declaration" || change.op === "delete") continue;
    const { form_code, period_id } = change.after;
    // Sent before the books changed, it may have to be corrected from its first day on.
    if (change.op === "update" && change.before.state === "NEEDS_REVISION" && isNoted(change)) {
      touched.push(...(await tx.all<StoredReturn>(storedReturn, [change.id])));
    }
    if (isFiled(change.after) && handsOn.test(String(form_code))) {
      touched.push(...(await returnsAfter(tx, String(period_id))));
    }
  }
  await judgeAll(tx, touched);
}

/** These returns, and the next ones where they take something else over now. */
async function judgeAll(tx: Transaction, touched: StoredReturn[]): Promise<void> {
  const outdated = new Set<string>();
  for (const one of touched) {
    if (outdated.has(one.id)) continue;
    const wasOutdated = one.state === "NEEDS_REVISION";
    const { isOutdated, isPassedOn } = await judge(tx, one);
    if (isOutdated) outdated.add(one.id);
    if ((isOutdated || wasOutdated || isPassedOn) && handsOn.test(one.form_code)) {
      touched.push(...(await returnsAfter(tx, one.period_id)));
    }
  }
}

/**
 * What was to be corrected by a version that asked for it also where no tax changes, and what was prepared by one that
 * told it in other boxes.
 */
export async function reviseOpenVat(tx: Transaction): Promise<void> {
  const open = await tx.all<StoredReturn>(
    `SELECT * FROM fiscal_declaration WHERE form_code IN ('CA3', 'CA12')
       AND state = CASE WHEN submitted_at IS NULL THEN 'PREPARED' ELSE 'NEEDS_REVISION' END`,
  );
  await judgeAll(tx, open);
}

/**
 * An update may count the same entries in other boxes. Without a note of it, the next approval of anything in that
 * month would ask for a correction of what was sent.
 */
export async function noteRecounted(tx: Transaction): Promise<void> {
  const sent = await tx.all<StoredReturn>(
    `SELECT declaration.* FROM fiscal_declaration declaration JOIN period ON period.id = period_id
     WHERE state IN ('SUBMITTED', 'RECTIFIED') AND form_code ~ '^(CA3|CA12|LIASSE)' AND stage = 'open'`,
  );
  for (const one of sent) {
    const changed = await changedBoxes(tx, { ...one, recounted: null });
    if (changed.length === 0 && !one.recounted) continue;
    const recounted = Object.fromEntries(
      changed.map(({ box, by }) => [box, by - (one.told_later?.[box] ?? 0)]),
    );
    await tx.update("fiscal_declaration", one.id, { recounted });
  }
}

/** Somebody has just told that it was sent. */
const isNoted = ({ before, after }: RowChange & { readonly op: "update" }) =>
  before.submitted_at === null && after.submitted_at !== null;

const storedReturn = "SELECT * FROM fiscal_declaration WHERE id = $1";

const isFiled = ({ state }: Row) => state === "SUBMITTED" || state === "RECTIFIED";

/** An exercise begins on another day, or got the other kind of annual return, which its tax rests on. */
function changesYear(change: RowChange): change is RowChange & { readonly op: "update" } {
  const regimeOf = ({ metadata }: Row) => Object(metadata).regime_fiscal;
  return (
    change.table === "period" &&
    change.op === "update" &&
    (regimeOf(change.before) !== regimeOf(change.after) ||
      change.before.start_date !== change.after.start_date)
  );
}

/** An answer, a setting such as the right to the reduced rate, or the tax that the next instalments rest on. */
function changesTax(change: RowChange): boolean {
  if (change.table === "fiscal_input") return true;
  if (change.op === "delete") return false;
  if (change.table === "fiscal_declaration") {
    return change.after.form_code === "2572" && isFiled(change.after);
  }
  return change.table === "fiscal_settings" && change.op === "update";
}

interface Judgement {
  /** It has to be corrected. */
  readonly isOutdated: boolean;
  /** The next one tells something else of it than before. */
  readonly isPassedOn: boolean;
}

/** Whether a return has to be corrected; it is told so, or no longer. */
async function judge(tx: Transaction, one: StoredReturn): Promise<Judgement> {
  // What was paid with it counts in its correction: it is compared as the return that it was.
  await tx.run(
    `UPDATE fiscal_declaration SET state = CASE
       WHEN submitted_at IS NULL THEN 'PREPARED' WHEN replaces_id IS NULL THEN 'SUBMITTED'
       ELSE 'RECTIFIED' END
     WHERE id = $1 AND state = 'NEEDS_REVISION'`,
    [one.id],
  );
  const isPaid = one.submitted_at !== null && /^(2571|3514)$/.test(one.form_code);
  const changed = isPaid ? [] : await changedBoxes(tx, one);
  // What changes no tax isn't worth a correction.
  const free = changed.filter(({ box }) => untaxed[one.form_code]?.test(box));
  const taxed = changed.filter((box) => !free.includes(box));
  const isRight = one.submitted_at !== null && evensOut(one.form_code, taxed);
  const isOutdated = changed.length > 0 && !isRight;
  const told_later =
    isRight && free.length > 0 ? Object.fromEntries(free.map(({ box, by }) => [box, by])) : null;
  const isPassedOn = !isDeepStrictEqual(told_later, one.told_later);
  if (isPassedOn) await tx.update("fiscal_declaration", one.id, { told_later });
  if (isOutdated) await tx.update("fiscal_declaration", one.id, { state: "NEEDS_REVISION" });
  return { isOutdated, isPassedOn };
}

/**
 * Of VAT, of the result and of the formalities, the first returns that count each of these
 * days: those of its period, or what a later one took over from there.
 */
function firstReturns(tx: Transaction, days: readonly Day[]): Promise<PlacedReturn[]> {
  return tx.all(
    `WITH newest AS (
       SELECT DISTINCT ON (period_id, form_code) declaration.id, period_id, form_code,
         form_type = 'TVA' AS of_vat, form_type = 'FORMALITE' AS is_formality, end_date, state,
         submitted_at, replaces_id, payload_json, told_later, recounted
       FROM fiscal_declaration declaration JOIN ref_fiscal_form form ON form.code = form_code
       JOIN period ON period.id = period_id
       WHERE state <> 'ARCHIVED' AND form_code NOT IN ('2571', '3514')
       ORDER BY period_id, form_code, declaration.created_at DESC, declaration.id DESC)
     SELECT * FROM newest
     WHERE EXISTS (SELECT 1 FROM unnest($1::date[]) AS day
       WHERE end_date = (SELECT min(end_date) FROM newest other
           WHERE other.of_vat = newest.of_vat AND other.is_formality = newest.is_formality
             AND other.end_date >= day)
         -- People declare by calendar years, whenever their company closes.
         OR (form_code = 'REVENU_DIRIGEANT'
           AND extract(year FROM day) = extract(year FROM end_date))
         -- Instalments may be paid until those of the next exercise, and what a correction takes off at
         -- any time.
         OR (form_code = '2572' AND day >= end_date AND (
           day <= end_date + 92 OR (replaces_id IS NOT NULL AND submitted_at IS NULL))))
     ORDER BY end_date`,
    [days],
  );
}

async function lastDays(tx: Transaction, periodIds: readonly string[]): Promise<Day[]> {
  const periods = await tx.all<{ end_date: Day }>(
    "SELECT end_date FROM period WHERE id = ANY ($1)",
    [periodIds],
  );
  return periods.map(({ end_date }) => end_date);
}

/** Returns of corporate and income tax that can still be prepared anew: what was filed had its own rate. */
function unfiledTax(tx: Transaction): Promise<StoredReturn[]> {
  return tx.all(
    `SELECT declaration.* FROM fiscal_declaration declaration
     JOIN fiscal_obligation USING (period_id, form_code)
     WHERE form_code IN ('2065', '2571', '2572', 'REVENU_DIRIGEANT')
       AND submitted_at IS NULL AND state <> 'ARCHIVED'`,
  );
}

async function returnsAfter(tx: Transaction, periodId: string): Promise<StoredReturn[]> {
  const period = await tx.first<{ type: string; end_date: Day }>(
    "SELECT type, end_date FROM period WHERE id = $1",
    [periodId],
  );
  if (!period) return [];
  const next = await firstReturns(tx, [addDays(period.end_date, 1)]);
  return next.filter(
    ({ of_vat, end_date }) => of_vat === (period.type === "TVA") && end_date > period.end_date,
  );
}

/** What the books tell otherwise than a return. */
async function changedBoxes(
  tx: Transaction,
  { period_id, form_code, payload_json, payable, submitted_at, recounted }: StoredReturn,
): Promise<readonly Changed[]> {
  const filing = await findFiling(tx, period_id, form_code);
  const { summary } = await loadReturn(tx, filing);
  // Whatever tax it rests on, an instalment of nothing isn't filed. That tax is unknown while its year is open again.
  if (isInstalment(form_code) && payable === 0 && !summary.payable) return [];
  const joined = Object.keys(summary.payload).filter((form) => !Object.hasOwn(payload_json, form));
  // A form that joined its return since wasn't filed with it, but can still be.
  if (submitted_at === null && joined.length > 0) return joined.map((box) => ({ box, by: 0 }));
  // Two forms of an annual return may have a box of one name.
  const nameOf = (form: string, box: string) => (form === form_code ? box : `${form} ${box}`);
  const boxesOf = (payload: Payload) =>
    Object.fromEntries(
      Object.keys(payload_json).flatMap((form) =>
        Object.entries(payload[form] ?? {}).map(([box, cell]) => [nameOf(form, box), cell]),
      ),
    );
  return changesOf(boxesOf(summary.payload), boxesOf(payload_json), recounted ?? {});
}

/** Nobody corrects a return for one euro, which may come from the rounding of the one before. */
function changesOf(
  now: Payload[string],
  then: Payload[string],
  recounted: Euros,
): readonly Changed[] {
  return [...new Set([...Object.keys(now), ...Object.keys(then)])].flatMap((box) => {
    const [cell, known] = [now[box], then[box]];
    const by = (cell?.amount ?? 0) - (known?.amount ?? 0) - (recounted[box] ?? 0);
    // What the form didn't have when it was filed is no change of it.
    const isReworded = known && (cell?.text_value ?? "") !== (known.text_value ?? "");
    return Math.abs(by) > 1 || isReworded ? { box, by } : [];
  });
}
