import { json, type Transaction } from "../core/database";
import type { Piece } from "../pieces/facts";
import { regularInstalments } from "../records/instalments";
import { toEuros, total } from "../records/money";

const usualLabels = { LEASE: "Bail", LOAN: "Emprunt", GUARANTEE: "Garantie", OTHER: "Engagement" };

/**
 * A contract binds as soon as it was read: forecast and closing know what it makes due, by its printed list
 * or else by its terms. Once only: a commitment that someone deletes does not come back. What was due before
 * the books was paid elsewhere, and the leases of an SCI are paid to it.
 */
export async function recordContract(tx: Transaction, piece: Piece): Promise<void> {
  const { id, facts, thirdPartyId } = piece;
  if (facts.kind !== "commitment") return;
  const { type, instalments, terms } = facts;
  const listed = instalments.map(({ date, total }) => ({
    due_date: date,
    amount: toEuros(total),
  }));
  const days = listed.map(({ due_date }) => due_date).sort();
  const start_date = days[0] ?? facts.date;
  if (!start_date) return;
  const isListed = listed.length > 0;
  const end_date = terms.end_date && terms.end_date >= start_date ? terms.end_date : null;
  const due = isListed ? listed : regularInstalments({ ...terms, start_date, end_date });
  const commitment = await tx.first<{ id: string }>(
    `INSERT INTO commitment (type, label, third_party_id, source_doc_id, start_date, end_date,
       frequency, period_amount, metadata)
     SELECT $2, $3, $4, document.id, $5, $6, $7, $8, '{"automatic": true}' FROM document
     WHERE id = $1 AND NOT metadata ? 'contract_recorded'
       AND NOT EXISTS (SELECT 1 FROM commitment WHERE source_doc_id = document.id)
       AND NOT ($2 = 'LEASE'
         AND EXISTS (SELECT FROM fiscal_settings WHERE categorie_activite = 'SCI'))
     RETURNING id`,
    [
      ...[id, type, facts.label ?? facts.partner ?? usualLabels[type], thirdPartyId, start_date],
      ...(isListed ? [days.at(-1), null, null] : [end_date, terms.frequency, terms.period_amount]),
    ],
  );
  if (!commitment) return;
  await tx.run(
    `UPDATE document SET metadata = metadata || '{"contract_recorded": true}' WHERE id = $1`,
    [id],
  );
  const kept = await tx.all<{ amount: number }>(
    `INSERT INTO commitment_schedule (commitment_id, due_date, amount)
     SELECT $1, due_date, amount FROM jsonb_to_recordset($2) AS due (due_date date, amount numeric)
     WHERE due_date >= (SELECT books_begin()) RETURNING amount`,
    [commitment.id, json(due)],
  );
  const sum = total(kept.map(({ amount }) => amount));
  await tx.update("commitment", commitment.id, { total_amount: toEuros(sum) });
}
