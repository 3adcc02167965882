import type { Reader, Transaction } from "../core/database";
import type { TiesOf } from "../core/ties";
import { isUnbilled } from "../core/unbilled";
import { type Raised, raise } from "../pieces/blocking";
import type { Piece } from "../pieces/facts";
import { putAside } from "./put-aside";

const code = "delivery_unbilled";

const isFuel = (piece: string) =>
  `${piece}.metadata->>'accounting_category' = 'carburant_vehicule'`;

/** In SQL: pumps have other names than the card that pays there, and bills it. */
const isOfFuelCard = `bill.nature = 'FACTURE_FOURNISSEUR' AND ${isFuel("bill")} AND ${isFuel("note")}
  AND note.doc_date BETWEEN bill.doc_date - 45 AND bill.doc_date`;

/**
 * In SQL: bills of a month list its deliveries, at about their price. Taken for the wrong one, a delivery changes no
 * figure. Who paid at once has a receipt of just that price.
 */
const isBilled = `(note.third_party_id = bill.third_party_id OR ${isOfFuelCard}) AND note.id <> bill.id AND counts(bill)
  AND (bill.nature = 'FACTURE_FOURNISSEUR' AND bill.doc_date BETWEEN note.doc_date AND note.doc_date + 45
      AND bill.amount >= note.amount * 0.9
    OR bill.nature = 'FRAIS' AND bill.amount = note.amount AND NOT ${isUnbilled("bill")}
      AND bill.doc_date BETWEEN note.doc_date AND note.doc_date + 15)`;

const isPaid = "EXISTS (SELECT FROM reconciliation_item WHERE doc_id = note.id)";

/** What was delivered on account. Where a paper tells nothing of its payment, those of its supplier before it do. */
async function isDelivery(tx: Reader, { id, facts, thirdPartyId, skipped }: Piece) {
  if (facts.kind !== "invoice" || facts.variant !== "expense") return false;
  if (skipped.some((one) => one.code === code)) return false;
  if (facts.settlementChannel !== "unknown") return facts.settlementChannel === "billed_later";
  const known = await tx.first(
    `SELECT FROM document note JOIN source_file file ON file.id = source_file_id
     WHERE third_party_id = $1 AND nature = 'FRAIS' AND note.id <> $2
       AND extract_json->>'settlement_channel' = 'billed_later'
     UNION ALL
     SELECT FROM document list
     CROSS JOIN jsonb_array_elements_text(list.metadata #> '{answers,bills_listed,about}') AS listed (id)
     JOIN document note ON note.id = listed.id AND note.nature = 'FRAIS' AND note.id <> $2
     WHERE list.third_party_id = $1 AND list.stage = 'rejected'
     LIMIT 1`,
    [thirdPartyId, id],
  );
  return known !== undefined;
}

/** Puts deliveries aside for the bill that lists them, whichever came last. Tells whether this piece is one. */
export async function leaveToBill(tx: Transaction, piece: Piece): Promise<boolean> {
  if (piece.nature !== "FACTURE_FOURNISSEUR" && piece.nature !== "FRAIS") return false;
  const isNote = await isDelivery(tx, piece);
  const billed = await tx.all<{ note: string; bill: string; number: string | null }>(
    `SELECT DISTINCT ON (note.id) note.id AS note, bill.id AS bill, bill.metadata->>'invoice_number' AS number
     FROM document note JOIN document bill ON ${isBilled}
     WHERE ${isNote ? "note.id = $1" : `bill.id = $1 AND ${isUnbilled("note")}`} AND NOT ${isPaid}
     ORDER BY note.id, bill.doc_date, bill.id`,
    [piece.id],
  );
  for (const { note, bill, number } of billed) {
    await putAside(tx, note, code, [bill], `Compris dans la facture ${number ?? ""}`.trim());
  }
  return isNote && billed.length > 0;
}

/** Of a delivery that was put aside for its bill. */
export async function isStillBilled(tx: Reader, piece: Piece): Promise<boolean> {
  const sql = `SELECT FROM document note JOIN document bill ON ${isBilled} WHERE note.id = $1 LIMIT 1`;
  return (await isDelivery(tx, piece)) && (await tx.first(sql, [piece.id])) !== undefined;
}

/** Only an invoice gives its VAT back, and it may bill less, or more than the papers that were kept. */
export async function deliveryQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  if (!(await isDelivery(tx, piece))) return [];
  if (await tx.first(`SELECT FROM document note WHERE id = $1 AND ${isPaid}`, [piece.id]))
    return [];
  return [
    raise(
      code,
      "Cette livraison comptera avec la facture du fournisseur, ou dès qu’elle est payée.",
      {
        skip_consequence: "La livraison comptera dès maintenant, sans attendre de facture.",
      },
    ),
  ];
}

/** Who says of one that its bill will follow says so of all from this supplier. */
export const deliveryTies: TiesOf = (changed) => [
  [
    changed.telling("source_file", "extract_json").ids,
    `SELECT document.id FROM document JOIN document other USING (third_party_id)
     WHERE other.source_file_id = ANY ($) AND other.nature = 'FRAIS'
       AND document.blocking_reasons @> '[{"code": "payment_method_undetermined"}]'`,
  ],
];
