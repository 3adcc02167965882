import type { Reader, Transaction } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import { toldApart } from "../pieces/answers";
import type { Piece } from "../pieces/facts";
import { movementsTold } from "../pieces/movements";
import type { CategoryPayment } from "../reconciliation/category-payments";
import { loadSettlementState } from "../reconciliation/settlement";
import { isNamedBy } from "../records/bank-texts";
import { subtract, toCents } from "../records/money";

/** A part of a payout that counts as another piece's. */
export interface MisplacedPayout extends CategoryPayment {
  readonly item: string;
  readonly closing: string;
}

/** In SQL: on a day from which a closing has payouts; platforms take a week or more. */
const isPaidOut = (closing: string) =>
  `value_date BETWEEN date_trunc('month', ${closing}.doc_date) AND ${closing}.doc_date + 10`;

/**
 * Payouts often come before the closing that they are for, and are told to the only one there, as that of the till. They
 * are this one's when it bears the name of who sent them, and the other one doesn't.
 */
export async function findMisplacedPayouts(
  tx: Reader,
  piece: Piece,
): Promise<readonly MisplacedPayout[]> {
  const { id, facts } = piece;
  if (facts.kind !== "invoice" || facts.side !== "sale") return [];
  const told = await tx.all<
    Omit<MisplacedPayout, "amount"> & {
      readonly amount: number;
      readonly says: string;
      readonly other_says: string;
    }
  >(
    // Most pieces are no closing, and spare the look at all payments.
    `WITH closing AS MATERIALIZED (
       SELECT document.id, doc_date, closing_says(document) AS says
       FROM document JOIN third_party own ON own.id = third_party_id AND is_of_till(own.name)
       WHERE document.id = $1 AND nature = 'FACTURE_CLIENT')
     SELECT txn.id, txn.label, value_date AS date, txn.document_id AS statement, item.id AS item, item.amount,
       other.id AS closing, coalesce(other.metadata->>'invoice_number', party.name) AS "toldAs",
       says, closing_says(other) AS other_says
     FROM closing JOIN bank_transaction txn ON txn.amount > 0 AND ${isPaidOut("closing")}
     JOIN reconciliation_group recon ON txn_id = txn.id
     JOIN reconciliation_item item ON group_id = recon.id AND item.role = 'PAYMENT'
     JOIN document other ON other.id = doc_id AND other.id <> closing.id AND other.id <> ALL ($2)
       AND other.nature = 'FACTURE_CLIENT'
       -- The first days of a month pay the last ones of the month before.
       AND (other.doc_date >= date_trunc('month', closing.doc_date)
         OR value_date >= date_trunc('month', closing.doc_date)::date + 5)
     JOIN third_party party ON party.id = other.third_party_id AND is_of_till(party.name)
     ORDER BY value_date, txn.id`,
    [id, toldApart(piece, "payment_counted")],
  );
  const own = told.filter(
    ({ label, says, other_says }) => isNamedBy(label, says) && !isNamedBy(label, other_says),
  );
  if (own.length === 0) return [];
  const { due, settled } = await loadSettlementState(tx, piece);
  let left = subtract(due, settled);
  return own.flatMap(({ says, other_says, ...one }) => {
    const amount = toCents(one.amount);
    if (amount > left) return [];
    left = subtract(left, amount);
    return [{ ...one, amount }];
  });
}

/** They go to the closing that names their payer. Gives whether there were any. */
export async function takeMisplacedPayouts(tx: Transaction, piece: Piece): Promise<boolean> {
  const payouts = await findMisplacedPayouts(tx, piece);
  for (const { item } of payouts) {
    await tx.run("UPDATE reconciliation_item SET doc_id = $2 WHERE id = $1", [item, piece.id]);
  }
  for (const closing of new Set(payouts.map((one) => one.closing))) await fillUp(tx, closing);
  return payouts.length > 0;
}

/** Another payout may have found less left of a closing than it paid of it. */
async function fillUp(tx: Transaction, closing: string): Promise<void> {
  const short = await tx.all<{ id: string; untold: number }>(
    "SELECT id, untold FROM v_doc_payment WHERE doc_id = $1 AND untold > 0",
    [closing],
  );
  for (const { id, untold } of short) {
    await tx.run(
      `UPDATE reconciliation_item SET amount = amount + least($2, left_to_pay)
       FROM v_open_doc_balance balance WHERE reconciliation_item.id = $1 AND balance.id = doc_id AND left_to_pay > 0`,
      [id, untold],
    );
  }
}

/** A payout may be told to the wrong one while the right one is there, or was approved when it bears its name. */
export const misplacedPayoutTies: TiesOf = (changed) => [
  [
    [
      ...changed.in("reconciliation_item").values("group_id"),
      ...changed.in("reconciliation_group").values("txn_id"),
    ],
    `SELECT document.id FROM bank_transaction txn
     JOIN document ON document.nature = 'FACTURE_CLIENT' AND ${isPaidOut("document")}
       AND (${inWork} OR document.stage = 'done'
         AND closing_says(document) ~ ('\\m(' || replace(payer_words(txn.label), ' ', '|') || ')\\M'))
     JOIN third_party party ON party.id = third_party_id AND is_of_till(party.name)
     WHERE txn.amount > 0 AND txn.id IN ${movementsTold}`,
  ],
];
