import type { Reader } from "../core/database";
import { endsOrReturns, type TiesOf } from "../core/ties";
import { isUnbilled } from "../core/unbilled";
import { type Raised, raise } from "../pieces/blocking";
import type { Piece } from "../pieces/facts";
import { findListedBills } from "./listed-bills";
import { arePaidApart } from "./paid-apart";
import type { Aside } from "./put-aside";

const code = "delivery_unbilled";

export const isFuel = (piece: string) =>
  `${piece}.metadata->>'accounting_category' = 'carburant_vehicule'`;

/** In SQL: pumps have other names than the card that pays there, and bills it. */
const isOfFuelCard = `bill.nature = 'FACTURE_FOURNISSEUR' AND ${isFuel("bill")} AND ${isFuel("note")}
  AND note.doc_date BETWEEN bill.doc_date - 45 AND bill.doc_date`;

/**
 * In SQL: bills of a month list its deliveries, at about their price. Taken for the wrong one, a delivery changes no
 * figure. Who paid at once has a receipt of just that price.
 */
const listsNote = `(note.third_party_id = bill.third_party_id OR ${isOfFuelCard}) AND note.id <> bill.id AND counts(bill)
  AND (bill.nature = 'FACTURE_FOURNISSEUR' AND bill.doc_date BETWEEN note.doc_date AND note.doc_date + 45
      AND bill.amount >= note.amount * 0.9
    OR bill.nature = 'FRAIS' AND bill.amount = note.amount AND NOT ${isUnbilled("bill")}
      AND bill.doc_date BETWEEN note.doc_date AND note.doc_date + 15)`;

const isPaid = "EXISTS (SELECT FROM reconciliation_item WHERE doc_id = note.id)";

/** A bill that was put aside as a mere list of what counts already leaves all of it to count. */
const isListed = async (tx: Reader, id: string) =>
  (await tx.first(
    `SELECT FROM document WHERE stage = 'rejected' AND nature = 'FACTURE_FOURNISSEUR'
       AND metadata #> '{answers,bills_listed,about}' ? $1 LIMIT 1`,
    [id],
  )) !== undefined;

/** What was delivered on account. Where a paper tells nothing of its payment, those of its supplier before it do. */
async function isDelivery(tx: Reader, { id, facts, thirdPartyId, skipped }: Piece) {
  if (facts.kind !== "invoice" || facts.variant !== "expense") return false;
  if (skipped.some((one) => one.code === code)) return false;
  if (facts.settlementChannel !== "unknown") {
    return facts.settlementChannel === "billed_later" && !(await isListed(tx, id));
  }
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
  return known !== undefined && !(await isListed(tx, id));
}

interface Billed {
  readonly note: string;
  readonly bill: string;
  readonly number: string | null;
  readonly is_same_price: boolean;
}

/** Bills that may list some deliveries. */
const findBills = (tx: Reader, which: string, id: string) =>
  tx.all<Billed>(
    `SELECT DISTINCT ON (note.id) note.id AS note, bill.id AS bill, bill.metadata->>'invoice_number' AS number,
       bill.amount = note.amount AS is_same_price
     FROM document note JOIN document bill ON ${listsNote}
     WHERE ${which} ORDER BY note.id, bill.doc_date, bill.id`,
    [id],
  );

/** What was bought there by card has a movement of its own; one delivery alone has the price of its bill. */
const isPaidAlone = (tx: Reader, { note, bill, is_same_price }: Billed) =>
  arePaidApart(tx, is_same_price ? [note, bill] : [note]);

/** Where some of what it lists counts already, the bill asks, and the others wait for its answer. */
async function isAsking(tx: Reader, { note, bill }: Billed): Promise<boolean> {
  const listed = await findListedBills(tx, { id: bill });
  const counting = `SELECT FROM document WHERE id = ANY ($1) AND id <> $2 AND NOT ${isUnbilled("document")}`;
  return listed.includes(note) && (await tx.first(counting, [listed, note])) !== undefined;
}

/** The bill with which a delivery counts. */
export async function billOf(tx: Reader, piece: Piece): Promise<Aside | undefined> {
  if (!(await isDelivery(tx, piece))) return undefined;
  const [billed] = await findBills(tx, `note.id = $1 AND NOT ${isPaid}`, piece.id);
  if (!billed || (await isPaidAlone(tx, billed)) || (await isAsking(tx, billed))) return undefined;
  const reason = `Compris dans la facture ${billed.number ?? ""}`.trim();
  return { code, about: [billed.bill], reason };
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

/** Who says of one that its bill will follow says so of all from this supplier, and a bill may be none. */
export const deliveryTies: TiesOf = (changed) => [
  // Its bill may come after it.
  [
    changed.telling("document", "nature", "amount", "doc_date", "third_party_id").ids,
    `SELECT note.id FROM document bill JOIN document note ON ${listsNote}
     WHERE bill.id = ANY ($) AND ${isUnbilled("note")}`,
  ],
  [
    changed.in("document").where(endsOrReturns).ids,
    `SELECT note.id FROM document bill JOIN document note USING (third_party_id)
     WHERE bill.id = ANY ($) AND ${isUnbilled("note")}`,
  ],
  [
    changed.telling("source_file", "extract_json").ids,
    `SELECT document.id FROM document JOIN document other USING (third_party_id)
     WHERE other.source_file_id = ANY ($) AND other.nature = 'FRAIS'
       AND document.blocking_reasons @> '[{"code": "payment_method_undetermined"}]'`,
  ],
];
