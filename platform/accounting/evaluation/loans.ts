import { json, type Transaction } from "../core/database";
import type { Piece } from "../pieces/facts";
import { toEuros } from "../records/money";

/**
 * A loan is owed as soon as its contract was read: forecast and closing know its instalments. Once only:
 * a commitment that someone deletes does not come back. What was due before the books was paid elsewhere.
 */
export async function recordLoan(tx: Transaction, piece: Piece): Promise<void> {
  const { id, facts, thirdPartyId } = piece;
  if (facts.kind !== "commitment" || facts.instalments.length === 0) return;
  const days = facts.instalments.map(({ date }) => date).sort();
  const commitment = await tx.first<{ id: string }>(
    `INSERT INTO commitment (type, label, third_party_id, source_doc_id, start_date, end_date, metadata)
     SELECT 'LOAN', $2, $3, document.id, $4, $5, '{"automatic": true}' FROM document
     WHERE id = $1 AND NOT metadata ? 'loan_recorded'
       AND NOT EXISTS (SELECT 1 FROM commitment WHERE source_doc_id = document.id)
     RETURNING id`,
    [id, facts.label ?? facts.partner ?? "Emprunt", thirdPartyId, days[0], days.at(-1)],
  );
  if (!commitment) return;
  await tx.run(
    `UPDATE document SET metadata = metadata || '{"loan_recorded": true}' WHERE id = $1`,
    [id],
  );
  await tx.run(
    `INSERT INTO commitment_schedule (commitment_id, due_date, amount)
     SELECT $1, day, euros FROM jsonb_to_recordset($2) AS instalment (day date, euros numeric)
     WHERE day >= (SELECT books_begin())`,
    [
      commitment.id,
      json(facts.instalments.map(({ date, total }) => ({ day: date, euros: toEuros(total) }))),
    ],
  );
  await tx.run(
    `UPDATE commitment SET total_amount =
       (SELECT coalesce(sum(amount), 0) FROM commitment_schedule WHERE commitment_id = $1)
     WHERE id = $1`,
    [commitment.id],
  );
}
