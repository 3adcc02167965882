import type { Transaction } from "../core/database";
import { invoiceOf } from "../deposits/late";
import { depositsIn } from "../deposits/open";
import { remember } from "../pieces/answers";
import { bookAnew } from "../pieces/data";
import type { Answer } from "../pieces/facts";

interface Named {
  readonly id: string;
  readonly told: Answer;
}

/**
 * An invoice that was taken back for a deposit which came after it is booked anew, less that deposit. What the
 * agent answers waits until somebody approved the reversal.
 */
export async function deductLateDeposits(tx: Transaction): Promise<void> {
  const reversed = await tx.all<{ id: string; told: Answer | string | null; deposits: Named[] }>(
    `SELECT invoice.id, invoice.metadata #> '{answers,advance_to_deduct}' AS told,
       jsonb_agg(jsonb_build_object('id', deposit.id,
         'told', deposit.metadata #> '{answers,advance_to_deduct}')) AS deposits
     FROM document invoice JOIN document deposit USING (third_party_id)
     WHERE invoice.stage = 'reversed' AND deposit.nature LIKE 'ACOMPTE_%'
       AND deposit.metadata #>> '{answers,advance_to_deduct,answer}' LIKE '% ' || invoice.id
       AND invoice.id IN (SELECT row_id FROM audit_change
         WHERE correlation_id = current_setting('tolvo.correlation_id') AND table_name = 'document')
     GROUP BY invoice.id`,
  );
  for (const { id, told, deposits } of reversed) {
    const known = depositsIn(told);
    // Whoever takes it back later means the whole invoice.
    const late = deposits.filter((deposit) => !known.includes(deposit.id));
    const [first] = late;
    if (!first) continue;
    const { about = [], others = [] } = typeof told === "object" && told ? told : {};
    await remember(tx, id, "advance_to_deduct", {
      answer: invoiceOf(first.told)?.how ?? "deduct",
      about: [...known, ...late.map((deposit) => deposit.id)],
      // Those that it was said not to take off stay open.
      others: [...about, ...others].filter((deposit) => !known.includes(deposit)),
    });
    await bookAnew(tx, [id]);
  }
}
