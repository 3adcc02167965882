import type { Transaction } from "../core/database";
import { addCorrections, renewMovement } from "./renew-payments";
import type { StoredEntry } from "./store";
import { loadCompanyRules, loadWork } from "./work";

/**
 * Who approves the payment of a bill approves its VAT, also where a later return deducts it: that follows by an entry of
 * its own. Gives the movements that have one to approve.
 */
export async function writeFollowingVat(
  tx: Transaction,
  approved: readonly StoredEntry[],
): Promise<string[]> {
  const paid = approved.filter(
    ({ source_txn_id, basis, reversal_of_header_id }) =>
      source_txn_id && !basis && !reversal_of_header_id,
  );
  if (paid.length === 0) return [];
  const movements = new Set(paid.map(({ source_txn_id }) => source_txn_id));
  const statements = await tx.all<{ id: string }>(
    "SELECT DISTINCT document_id AS id FROM bank_transaction WHERE id = ANY ($1)",
    [[...movements]],
  );
  const ids = statements.map(({ id }) => id);
  const work = await loadWork(tx, ids, await loadCompanyRules(tx));
  if (!work) return [];
  const own = work.settlements.filter(({ txn_id }) => movements.has(txn_id));
  for (const movement of own) await renewMovement(tx, movement, work);
  await addCorrections(tx, work);
  return own.flatMap(({ txn_id }) => txn_id ?? []);
}
