import type { Reader } from "../core/database";
import { isLeaving } from "../core/reversed";
import type { ChangeCall } from "../core/tool";
import { findEntries } from "../entries/approve";
import { dayWithinReach } from "../entries/ledger";
import { isReversible, reverseEntries } from "../entries/reverse";
import { cancelGroup, findGroup, type Movement } from "../reconciliation/groups";
import type { Item } from "../reconciliation/items";
import { isForOwnRepair } from "../reconciliation/unpaid-rest";
import { todayIso } from "../records/days";

type Paid = Pick<Movement, "amount" | "date" | "group_id">;
type Part = Pick<Item, "doc_id" | "amount" | "metadata">;

interface Insured {
  readonly id: string;
  readonly repair: string;
}

/** In SQL: what an insurer was said to have paid to a garage. */
const insuredRepair = `
  SELECT recon.id, piece_name(document) AS repair
  FROM reconciliation_group recon JOIN reconciliation_item item ON group_id = recon.id
  JOIN document ON document.id = doc_id`;

const isThere = `source_kind = 'INSURER' AND NOT ${isLeaving("recon.metadata->>'entry_id'")}`;

/** The garage gets it from the company, alone or with the rest. */
const paidByCompany = (tx: Reader, { group_id }: Paid, { doc_id, amount }: Part) =>
  tx.first<Insured>(
    `${insuredRepair} CROSS JOIN LATERAL (SELECT $2 + sum(amount) AS paid FROM v_doc_payment
       WHERE doc_id = $1 AND group_id IS DISTINCT FROM $3) AS with_this
     WHERE doc_id = $1 AND ${isThere}
       AND (item.amount = $2 AND paid > document.amount OR paid - item.amount = document.amount)
     LIMIT 1`,
    [doc_id, amount, group_id],
  );

/** The company gets just that sum from its insurer. */
const paidToCompany = (tx: Reader, { date }: Paid, { amount }: Part) =>
  tx.first<Insured>(
    `${insuredRepair} WHERE item.amount = $1 AND ${isThere} AND abs(document.doc_date - $2) < 200
       AND NOT ${isForOwnRepair("$1", "$2")}
     ORDER BY abs(document.doc_date - $2) LIMIT 1`,
    [amount, date],
  );

/**
 * An insurer was said to have paid a garage, and pays the company instead, which owes it to the garage or pays it
 * there: his money would be its income twice.
 */
export async function replaceInsurer(
  call: ChangeCall,
  movement: Paid,
  parts: readonly Part[],
): Promise<void> {
  const { tx, caller } = call;
  for (const part of parts) {
    const isClaim = part.metadata?.direct_category === "indemnite_assurance";
    const find = movement.amount < 0 ? part.doc_id && paidByCompany : isClaim && paidToCompany;
    const insured = find ? await find(tx, movement, part) : undefined;
    if (!insured) continue;
    if (isClaim) {
      const remark = `L’assurance était notée comme ayant payé «\u00a0${insured.repair}\u00a0»\u00a0: elle vous a versé cette somme, qui reste donc à payer au réparateur.`;
      call.tellAtEnd(async () => ({ to_check: [remark] }));
    }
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
