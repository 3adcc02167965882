import { isDeepStrictEqual } from "node:util";
import type { Transaction } from "../core/database";
import type { RowChange } from "../core/recorded";
import { loadCells } from "./cells";
import { findFiling } from "./filing";
import { type Payload, summarize } from "./return";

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
  if (days.length === 0) return;
  const touched = await tx.all<{
    id: string;
    period_id: string;
    form_code: string;
    payload_json: Payload;
  }>(
    `SELECT * FROM (
       SELECT DISTINCT ON (period_id, form_code) declaration.id, period_id, form_code, state,
         payload_json
       FROM fiscal_declaration declaration JOIN ref_fiscal_form form ON form.code = form_code
       JOIN period ON period.id = period_id
       WHERE state <> 'ARCHIVED' AND form_type <> 'FORMALITE' AND form_code NOT IN ('2571', '3514')
         AND EXISTS (SELECT 1 FROM unnest($1::date[]) AS day
           -- The last instalment may be paid in the month after the exercise.
           WHERE day BETWEEN start_date AND end_date + CASE form_code WHEN '2572' THEN 31 ELSE 0 END)
       ORDER BY period_id, form_code, declaration.created_at DESC, declaration.id DESC) newest
     WHERE state <> 'NEEDS_REVISION'`,
    [[...new Set(days)]],
  );
  for (const { id, period_id, form_code, payload_json } of touched) {
    const filing = await findFiling(tx, period_id, form_code);
    const cells = await loadCells(tx, period_id, filing.members);
    const { payload } = summarize(filing, filing.members, cells);
    if (isDeepStrictEqual(payload, payload_json)) continue;
    await tx.update("fiscal_declaration", id, { state: "NEEDS_REVISION" });
  }
}
