import type { Transaction } from "../core/database";

/**
 * Opening balances that were taken back are mostly entered anew, with one account put right: what was paid of a
 * debt since is paid of the same one there.
 */
export async function followOpening(tx: Transaction, pieces: readonly string[]): Promise<void> {
  // Hardly any piece is one, and each comes by here: to plan the statement alone takes milliseconds.
  const opening = await tx.first(
    "SELECT 1 FROM document WHERE id = ANY ($1) AND nature = 'OPENING_BALANCES' LIMIT 1",
    [pieces],
  );
  if (!opening) return;
  await tx.run(
    `UPDATE reconciliation_item item SET doc_id = opening.id,
       metadata = item.metadata || jsonb_build_object('third_party_id', debt.third_party_id)
     FROM document opening
     JOIN journal_entry_header balance ON balance.source_doc_id = opening.id AND balance.decision <> 'REJECTED'
     JOIN journal_entry_line debt ON debt.header_id = balance.id AND debt.account_code ~ '^4[01]'
     JOIN journal_entry_line paid ON paid.account_code = debt.account_code
       AND paid.third_party_id = debt.third_party_id
     JOIN journal_entry_header payment ON payment.id = paid.header_id AND payment.decision <> 'REJECTED'
     JOIN reconciliation_group recon ON recon.txn_id = payment.source_txn_id
     WHERE opening.id = ANY ($1) AND opening.nature = 'OPENING_BALANCES' AND item.group_id = recon.id
       AND paid.debit + paid.credit = item.amount
       AND sign(debt.debit - debt.credit) = -sign(paid.debit - paid.credit)
       AND coalesce(item.metadata->>'third_party_id' = debt.third_party_id, true)
       AND item.doc_id IN (
         SELECT id FROM document WHERE nature = 'OPENING_BALANCES' AND stage = 'reversed')`,
    [pieces],
  );
}
