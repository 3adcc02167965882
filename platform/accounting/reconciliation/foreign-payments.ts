/*
 * Splits the payment of a foreign invoice anew when a correction changes what it comes to in
 * euros. For each correction it looks for the one bank reconciliation that paid this piece alone,
 * and replaces its items with new ones for the same money and day. Corrections without such a
 * payment are passed over.
 */
import type { Transaction } from "../core/database";
import { isReversed } from "../core/reversed";
import type { Correction } from "../pieces/corrections";
import { forgetRates } from "../pieces/settlements";
import type { Day } from "../records/days";
import { abs, toCents } from "../records/money";
import { writeItems } from "./items";
import { itemsFor } from "./settle-piece";
import { amountDue } from "./settlement";

/** What a foreign bill comes to in euros may be put right after its payment: the difference in rates is another. */
export async function followRates(
  tx: Transaction,
  corrections: readonly Correction[],
): Promise<void> {
  for (const { piece, readBefore } of corrections) {
    // Both readings count: a bill first read in euros becomes foreign only by its correction, or
    // the other way round.
    const isForeign = [piece.facts, readBefore].some(
      (facts) => facts.kind === "invoice" && facts.foreign,
    );
    const due = amountDue(piece.facts);
    if (!isForeign || due === 0 || due === amountDue(readBefore)) continue;
    // An approved entry that still stands keeps its items. A second item for the piece, even in
    // the same group, makes the array longer, so it no longer matches.
    const paid = await tx.first<{ id: string; amount: number; day: Day }>(
      `SELECT recon.id, sum(item.amount) AS amount, value_date AS day
       FROM reconciliation_group recon JOIN reconciliation_item item ON group_id = recon.id
       JOIN bank_transaction txn ON txn.id = txn_id
       WHERE NOT EXISTS (SELECT FROM journal_entry_header header
           WHERE source_txn_id = txn.id AND decision = 'APPROVED' AND NOT ${isReversed("header.id")})
         -- The only payment, and for nothing else.
         AND (SELECT array_agg(group_id) FROM reconciliation_item WHERE doc_id = $1) = ARRAY[recon.id]
       GROUP BY recon.id, value_date
       HAVING bool_and(role = 'FX_DIFF' OR role = 'PAYMENT' AND doc_id = $1)`,
      [piece.id],
    );
    if (!paid) continue;
    await forgetRates(tx, [paid.id], []);
    // The sum takes in an earlier FX_DIFF: of 120 paid for 114, all 120 are split again once
    // 110.40 is due.
    const items = await itemsFor(tx, piece, abs(due), toCents(paid.amount), paid.day);
    await tx.run("DELETE FROM reconciliation_item WHERE group_id = $1", [paid.id]);
    await writeItems(tx, paid.id, items);
  }
}
