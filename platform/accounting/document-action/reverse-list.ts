/*
 * Reverses a list of bills that was booked as a bill itself, and moves its payments to the bills
 * it lists. The bills and the list's full payments are read first, then the items of each payment
 * group are replaced, and the list's entries are reversed last.
 */
import { changedMeanwhile } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { reverseDocument } from "../entries/reverse";
import { findBookedList } from "../evaluation/listed-bills";
import type { Piece } from "../pieces/facts";
import { replaceItems } from "../reconciliation/groups";
import { todayIso } from "../records/days";
import { subtract, toCents, toEuros, total } from "../records/money";

/** Takes back a list that was approved as a bill; what paid it as a whole pays its bills. */
export async function reverseList(call: ChangeCall, piece: Piece): Promise<void> {
  const { tx } = call;
  const list = await findBookedList(tx, piece);
  if (!list) throw changedMeanwhile("Cette pièce a");
  const bills = await tx.all<{ doc_id: string; role: "PAYMENT" | "CREDIT_NOTE"; amount: number }>(
    `SELECT id AS doc_id, amount, CASE nature WHEN 'AVOIR_FOURNISSEUR' THEN 'CREDIT_NOTE' ELSE 'PAYMENT' END AS role
     FROM document WHERE id = ANY ($1) ORDER BY doc_date, id`,
    [list.bills],
  );
  // Takes only groups in which the list is the sole item and is paid in full; partial or shared
  // payments are not moved.
  const payments = await tx.all<{ id: string; amount: number }>(
    `SELECT group_id AS id, item.amount FROM reconciliation_item item JOIN document ON document.id = doc_id
     WHERE doc_id = $1 AND item.amount = document.amount AND NOT EXISTS (
       SELECT 1 FROM reconciliation_item other
       WHERE other.group_id = item.group_id AND other.id <> item.id)`,
    [list.id],
  );
  // Credit notes lower the sum: bills of 200 and 150 with a credit note of 50 make 300.
  const billed = total(bills.map(({ role, amount }) => (role === "PAYMENT" ? amount : -amount)));
  for (const { id, amount } of payments) {
    // A payment of 300.01 against these 300 leaves a `ROUNDING` item of 0.01; an exact one adds
    // none.
    const cents = toEuros(subtract(toCents(amount), billed));
    const rounding = cents === 0 ? [] : [{ role: "ROUNDING", amount: cents } as const];
    await replaceItems(call, id, [...bills, ...rounding], {});
  }
  await reverseDocument(call, list.id, todayIso());
}
