import type { Transaction } from "../core/database";

/** Removes the reconciliations that a condition in SQL tells. */
export async function removeGroups(tx: Transaction, which: string, values: readonly unknown[]) {
  const groups = await tx.all<{ id: string }>(
    `SELECT id FROM reconciliation_group WHERE ${which}`,
    values,
  );
  if (groups.length === 0) return;
  const ids = groups.map(({ id }) => id);
  await forgetRates(tx, ids, []);
  await tx.run("DELETE FROM reconciliation_group WHERE id = ANY ($1)", [ids]);
}

/** What explains these movements goes, on both sides of a transfer: half of one means nothing alone. */
export const removeExplanations = (tx: Transaction, movements: readonly string[]) =>
  removeGroups(tx, "txn_id = ANY ($1) OR metadata->>'paired_txn_id' = ANY ($1)", [movements]);

/** The rate of a payment goes with it. */
export async function forgetRates(
  tx: Transaction,
  groupIds: readonly string[],
  kept: readonly { readonly doc_id?: string | undefined }[],
): Promise<void> {
  await tx.run(
    `UPDATE document SET settlement_rate = NULL, settlement_rate_date = NULL,
       settlement_rate_source = NULL
     WHERE settlement_rate_source = 'reconciliation' AND id <> ALL ($2)
       AND id IN (SELECT doc_id FROM reconciliation_item WHERE group_id = ANY ($1))`,
    [groupIds, kept.flatMap(({ doc_id }) => doc_id ?? [])],
  );
}
