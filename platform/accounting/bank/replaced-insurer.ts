import { isLeaving } from "../core/reversed";
import type { ChangeCall } from "../core/tool";
import { findEntries } from "../entries/approve";
import { dayWithinReach } from "../entries/ledger";
import { isReversible, reverseEntries } from "../entries/reverse";
import { cancelGroup, findGroup, type Movement } from "../reconciliation/groups";
import type { Item } from "../reconciliation/items";
import { todayIso } from "../records/days";

/**
 * An insurer was said to have paid a garage, which gets that from the company now, alone or with the rest: he pays the
 * company instead, and his money would be its income twice.
 */
export async function replaceInsurer(
  call: ChangeCall,
  movement: Pick<Movement, "amount" | "date" | "group_id">,
  items: readonly Pick<Item, "doc_id" | "amount">[],
): Promise<void> {
  const { tx, caller } = call;
  if (movement.amount > 0) return;
  for (const { doc_id, amount } of items) {
    if (!doc_id) continue;
    const insured = await tx.first<{ id: string }>(
      `SELECT recon.id FROM reconciliation_group recon JOIN reconciliation_item item ON group_id = recon.id
       JOIN document ON document.id = doc_id
       CROSS JOIN LATERAL (SELECT $2 + sum(amount) AS paid FROM v_doc_payment
         WHERE doc_id = $1 AND group_id IS DISTINCT FROM $3) AS with_this
       WHERE source_kind = 'INSURER' AND doc_id = $1 AND NOT ${isLeaving("recon.metadata->>'entry_id'")}
         AND (item.amount = $2 AND paid > document.amount OR paid - item.amount = document.amount)
       LIMIT 1`,
      [doc_id, amount, movement.group_id],
    );
    if (!insured) continue;
    const group = await findGroup(tx, insured.id);
    const booked = await findEntries(tx, `header.id = $1 AND ${isReversible}`, [group.entry_id]);
    if (booked.length > 0) {
      const day = movement.date ?? todayIso();
      await reverseEntries(call, booked, await dayWithinReach(tx, day, true, todayIso()));
      // It goes with its entry, once somebody approves that.
      if (caller.actor !== "USER") continue;
    }
    await cancelGroup(call, group);
  }
}
