import type { Transaction } from "../core/database";
import type { RowChange } from "../core/recorded";
import { Changed } from "../core/ties";
import { removeGroups } from "../pieces/settlements";

/**
 * A receipt that was put aside, or taken back, told how its invoice was paid. That goes with the receipt, and when this
 * says otherwise, unless its entry was approved. Tells whether anything went.
 */
export async function followReceipts(
  tx: Transaction,
  changes: readonly RowChange[],
): Promise<boolean> {
  const changed = new Changed(changes);
  const outdated = await tx.all<{ id: string }>(
    `SELECT recon.id FROM reconciliation_group recon
     LEFT JOIN document receipt ON receipt.id = recon.metadata #>> '{of_receipt,id}'
     LEFT JOIN source_file file ON file.id = source_file_id
     WHERE recon.metadata ? 'of_receipt'
       AND (recon.metadata #>> '{of_receipt,id}' = ANY ($1) OR source_file_id = ANY ($2))
       AND (stage IN ('rejected', 'reversed') AND extract_json->>'settlement_channel' = recon.metadata #>> '{of_receipt,channel}')
         IS NOT TRUE
       AND NOT EXISTS (SELECT FROM journal_entry_header
         WHERE id = recon.metadata->>'entry_id' AND decision = 'APPROVED')`,
    [changed.in("document").ids, changed.in("source_file").ids],
  );
  if (outdated.length === 0) return false;
  await removeGroups(tx, "id = ANY ($1)", [outdated.map(({ id }) => id)]);
  return true;
}
