import type { Reader, Transaction } from "../core/database";
import type { TiesOf } from "../core/ties";
import type { Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { subtract, toCents, toEuros } from "../records/money";
import { namedBy } from "../records/settling";
import { isUsualFee } from "../records/takings";
import { loadSettlementState } from "./settlement";
import { findWithheldFees } from "./withheld-fees";

/** What payouts left of a closing: to the cent what a bill of fees asks for. */
export interface ClosingRest {
  readonly closing: string;
  readonly name: string;
  readonly amount: number;
  /** Its part of the last payout. */
  readonly item: string;
  readonly group_id: string;
}

/** Nobody pays it any more: the service kept it, and may bill it under another name than it pays by. */
export async function findClosingRest(tx: Reader, piece: Piece): Promise<ClosingRest | undefined> {
  const { id, facts } = piece;
  if (facts.kind !== "invoice" || facts.side !== "purchase" || facts.variant === "credit_note") {
    return undefined;
  }
  const rests = await tx.all<ClosingRest & { readonly sold: number; readonly label: string }>(
    `SELECT closing.id AS closing, coalesce(closing.metadata->>'invoice_number', party.name) AS name,
       left_to_pay AS amount, closing.amount AS sold, payout.*
     FROM document bill JOIN document closing ON closing.nature = 'FACTURE_CLIENT' AND counts(closing)
       AND closing.doc_date BETWEEN bill.doc_date - 45 AND bill.doc_date + 10
     JOIN third_party party ON party.id = closing.third_party_id AND is_of_till(party.name)
     JOIN v_open_doc_balance balance ON balance.id = closing.id AND left_to_pay > 0
     CROSS JOIN LATERAL (
       SELECT item.id AS item, group_id, label
       FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
       JOIN bank_transaction txn ON txn.id = txn_id AND txn.amount > 0
       WHERE doc_id = closing.id ORDER BY value_date DESC, txn.id LIMIT 1) AS payout
     WHERE bill.id = $1 AND bills_fees(bill)
     ORDER BY abs(closing.doc_date - bill.doc_date), closing.id`,
    [id],
  );
  if (rests.length === 0) return undefined;
  const { due, settled, candidates } = await loadSettlementState(tx, piece);
  const thirdParty = facts.sender?.name;
  const found = rests.find(
    ({ amount, sold, label }) =>
      toCents(amount) === subtract(due, settled) &&
      (isUsualFee(toCents(amount), toCents(sold)) || namedBy(label, { thirdParty })),
  );
  const isPaidOtherwise = candidates.length > 0 || (found && (await findWithheldFees(tx, piece)));
  return isPaidOtherwise ? undefined : found;
}

/** The last payout then was for all that was left, less the bill. */
export async function payByRest(tx: Transaction, bill: string): Promise<void> {
  const [piece] = await loadPieces(tx, [bill]);
  const rest = piece && (await findClosingRest(tx, piece));
  if (!rest) return;
  const amount = toEuros(toCents(rest.amount));
  await tx.run("UPDATE reconciliation_item SET amount = amount + $2 WHERE id = $1", [
    rest.item,
    amount,
  ]);
  await tx.run(
    `INSERT INTO reconciliation_item (group_id, item_no, role, doc_id, amount, metadata)
     SELECT group_id, max(item_no) + 1, 'PAYMENT', $2, $3, '{"is_fee": true}'
     FROM reconciliation_item WHERE group_id = $1 GROUP BY group_id`,
    [rest.group_id, bill, amount],
  );
}

/** Also of bills that were approved: the last payout often comes later. */
export const closingRestTies: TiesOf = (changed) => [
  [
    [
      ...changed.in("reconciliation_item").values("doc_id"),
      ...changed.telling("document", "amount", "stage").ids,
    ],
    `SELECT bill.id FROM document closing
     JOIN third_party party ON party.id = closing.third_party_id AND is_of_till(party.name)
     JOIN document bill ON bill.nature = 'FACTURE_FOURNISSEUR'
       AND bill.doc_date BETWEEN closing.doc_date - 10 AND closing.doc_date + 45
     WHERE closing.id = ANY ($) AND bills_fees(bill)`,
  ],
];
