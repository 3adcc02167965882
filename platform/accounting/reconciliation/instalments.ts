import type { Transaction } from "../core/database";

interface Pair {
  readonly instalment: number;
  readonly txn_id: string;
}

/**
 * Keeps the instalments of commitments in line with the bank: a reconciled payment to the same
 * party, of the same amount and near its day, settles one. Loans are paid without piece.
 */
export async function settleInstalments(tx: Transaction): Promise<void> {
  await tx.run(
    `UPDATE commitment_schedule SET paid_at = NULL, paid_txn_id = NULL
     WHERE paid_txn_id IS NOT NULL AND NOT EXISTS (
       SELECT 1 FROM reconciliation_group WHERE txn_id = paid_txn_id
         AND metadata->>'mode' IS DISTINCT FROM 'WAITING_471')`,
  );
  const pairs = await tx.all<Pair>(
    `SELECT part.id AS instalment, txn.id AS txn_id
     FROM commitment_schedule part JOIN commitment ON commitment.id = commitment_id
     JOIN bank_transaction txn ON txn.amount = -part.amount
       AND value_date BETWEEN due_date - 10 AND due_date + 20
     JOIN reconciliation_group recon ON txn_id = txn.id
       AND recon.metadata->>'mode' IS DISTINCT FROM 'WAITING_471'
     WHERE paid_at IS NULL AND status <> 'CANCELLED'
       AND NOT EXISTS (SELECT 1 FROM commitment_schedule WHERE paid_txn_id = txn.id)
       AND EXISTS (
         SELECT 1 FROM reconciliation_item item LEFT JOIN document ON document.id = doc_id
         WHERE group_id = recon.id AND (document.third_party_id = commitment.third_party_id
           OR type = 'LOAN' AND item.metadata->>'direct_category' = 'emprunt_versement'))
     ORDER BY abs(value_date - due_date), due_date, part.id, txn.id`,
  );
  const taken = new Set<unknown>();
  for (const { instalment, txn_id } of pairs) {
    if (taken.has(instalment) || taken.has(txn_id)) continue;
    taken.add(instalment).add(txn_id);
    await tx.run(
      `UPDATE commitment_schedule SET paid_txn_id = txn.id, paid_at = value_date
       FROM bank_transaction txn WHERE commitment_schedule.id = $1 AND txn.id = $2`,
      [instalment, txn_id],
    );
  }
}
