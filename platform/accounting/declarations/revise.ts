import type { Transaction } from "../core/database";
import type { RowChange } from "../core/recorded";
import { addDays, type Day } from "../records/days";
import type { DeclarationState } from "../records/declarations";
import { loadCells } from "./cells";
import { findFiling } from "./filing";
import { type Payload, summarize } from "./return";

interface StoredReturn {
  readonly id: string;
  readonly period_id: string;
  readonly form_code: string;
  readonly of_vat: boolean;
  readonly end_date: Day;
  readonly state: DeclarationState;
  readonly payload_json: Payload;
}

/** Returns whose credit or loss the next one takes over. */
const handsOn = /^(CA3|CA12|LIASSE_RN|LIASSE_RSI)$/;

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
  const touched = days.length > 0 ? await firstReturns(tx, [...new Set(days)]) : [];
  for (const change of changes) {
    if (change.table !== "fiscal_declaration" || change.op === "delete") continue;
    const { state, form_code, period_id } = change.after;
    const isFiled = state === "SUBMITTED" || state === "RECTIFIED";
    if (isFiled && handsOn.test(String(form_code))) {
      touched.push(...(await returnsAfter(tx, String(period_id))));
    }
  }
  const outdated = new Set<string>();
  for (const one of touched) {
    if (outdated.has(one.id)) continue;
    if (one.state !== "NEEDS_REVISION") {
      if (await saysTheSame(tx, one)) continue;
      await tx.update("fiscal_declaration", one.id, { state: "NEEDS_REVISION" });
    }
    outdated.add(one.id);
    if (handsOn.test(one.form_code)) touched.push(...(await returnsAfter(tx, one.period_id)));
  }
}

/**
 * Of VAT and of the result, the first returns that count each of these days: those of its period, or
 * what a later one took over from there.
 */
function firstReturns(tx: Transaction, days: readonly Day[]): Promise<StoredReturn[]> {
  return tx.all(
    `WITH newest AS (
       SELECT DISTINCT ON (period_id, form_code) declaration.id, period_id, form_code,
         form_type = 'TVA' AS of_vat, end_date, state, payload_json
       FROM fiscal_declaration declaration JOIN ref_fiscal_form form ON form.code = form_code
       JOIN period ON period.id = period_id
       WHERE state <> 'ARCHIVED' AND form_type <> 'FORMALITE' AND form_code NOT IN ('2571', '3514')
       ORDER BY period_id, form_code, declaration.created_at DESC, declaration.id DESC)
     SELECT * FROM newest
     WHERE EXISTS (SELECT 1 FROM unnest($1::date[]) AS day
       WHERE end_date = (SELECT min(end_date) FROM newest other
           WHERE other.of_vat = newest.of_vat AND other.end_date >= day)
         -- The last instalment may be paid in the month after the exercise.
         OR (form_code = '2572' AND day BETWEEN end_date AND end_date + 31))
     ORDER BY end_date`,
    [days],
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

async function saysTheSame(
  tx: Transaction,
  { period_id, form_code, payload_json }: StoredReturn,
): Promise<boolean> {
  const filing = await findFiling(tx, period_id, form_code);
  const cells = await loadCells(tx, period_id, filing.members);
  return isSameReturn(summarize(filing, filing.members, cells).payload, payload_json);
}

/** Nobody corrects a return for one euro: the cents that another one left may bring it. */
function isSameReturn(now: Payload, then: Payload): boolean {
  const forms = new Set([...Object.keys(now), ...Object.keys(then)]);
  return [...forms].every((form) => {
    const [cells, former] = [now[form] ?? {}, then[form] ?? {}];
    return [...new Set([...Object.keys(cells), ...Object.keys(former)])].every((ref) => {
      const [cell, known] = [cells[ref], former[ref]];
      return (
        Math.abs((cell?.amount ?? 0) - (known?.amount ?? 0)) <= 1 &&
        (cell?.text_value ?? "") === (known?.text_value ?? "")
      );
    });
  });
}
