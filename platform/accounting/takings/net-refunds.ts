import type { Reader } from "../core/database";
import type { TiesOf } from "../core/ties";
import { toldApart } from "../pieces/answers";
import type { Piece } from "../pieces/facts";

/** In SQL: what left an account may be what a credit note gave back. */
const isGivenBack = (txn: string, note: string) => `${txn}.amount = -${note}.amount
  AND ${txn}.value_date BETWEEN ${note}.doc_date - 31 AND ${note}.doc_date + 31`;

/** The closing that a refund was told to, which took it off its sales: a credit note would do so once more. */
export const findNetRefund = (tx: Reader, piece: Piece) =>
  tx.first<{ readonly id: string; readonly name: string }>(
    `SELECT closing.id, coalesce(closing.metadata->>'invoice_number', party.name) AS name
     FROM document note JOIN bank_transaction txn ON ${isGivenBack("txn", "note")}
     JOIN reconciliation_group recon ON txn_id = txn.id
     JOIN reconciliation_item item ON group_id = recon.id
     JOIN document closing ON closing.id = doc_id AND closing.nature = 'FACTURE_CLIENT' AND counts(closing)
     JOIN third_party party ON party.id = closing.third_party_id AND is_of_till(party.name)
     WHERE note.id = $1 AND note.nature = 'AVOIR_CLIENT' AND closing.id <> ALL ($2)
       AND NOT EXISTS (SELECT FROM reconciliation_item WHERE doc_id = note.id)
     ORDER BY abs(value_date - note.doc_date), txn.id LIMIT 1`,
    [piece.id, toldApart(piece, "payment_counted")],
  );

/** The refund may be explained after its credit note was read, or approved. */
export const netRefundTies: TiesOf = (changed) => [
  [
    changed.in("reconciliation_group").values("txn_id"),
    `SELECT document.id FROM bank_transaction txn
     JOIN document ON document.nature = 'AVOIR_CLIENT' AND counts(document) AND ${isGivenBack("txn", "document")}
     WHERE txn.id = ANY ($) AND txn.amount < 0`,
  ],
];
