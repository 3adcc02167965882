import type { Reader } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import type { Piece } from "../pieces/facts";
import { loadSettlementState } from "../reconciliation/settlement";
import { startOfMonth } from "../records/days";
import { toEuros } from "../records/money";
import { findKeptFees, type Kept, type KeptFees } from "./kept-fees";

/** In SQL: what managers of property, who don't send the bill ($3), still owe of rents that they paid out less their own bill. */
const keptOfRents = `
  SELECT rents.id, recon.id AS group_id, value_date AS day, txn.label, payer_words(txn.label) AS payer,
    piece_name(rents) AS closing,
    rents.amount - (SELECT sum(amount) FROM reconciliation_item WHERE doc_id = rents.id) AS amount
  FROM (SELECT DISTINCT source_doc_id AS id FROM journal_entry_line
    JOIN journal_entry_header header ON header.id = header_id WHERE account_code LIKE '752%') AS let
  JOIN document rents ON rents.id = let.id AND rents.nature = 'FACTURE_CLIENT'
  JOIN reconciliation_item item ON item.doc_id = rents.id
  JOIN reconciliation_group recon ON recon.id = item.group_id
  JOIN bank_transaction txn ON txn.id = txn_id
  JOIN third_party party ON party.id = rents.third_party_id
  WHERE party.id IS DISTINCT FROM $3 AND EXISTS (SELECT FROM reconciliation_item other JOIN document fee ON fee.id = other.doc_id
    WHERE other.group_id = recon.id AND fee.third_party_id = party.id AND fee.nature = 'FACTURE_FOURNISSEUR')`;

/** In SQL: what the sender of a bill kept of its amount from invoices that he paid, but for a guarantee of a twentieth. */
const keptByCustomer = `
  SELECT invoice.id, recon.id AS group_id, value_date AS day, txn.label, payer_words(txn.label) AS payer,
    piece_name(invoice) AS closing, $1::numeric AS amount
  FROM document invoice JOIN third_party party ON party.id = invoice.third_party_id
  JOIN reconciliation_item item ON item.doc_id = invoice.id AND item.role = 'PAYMENT'
  JOIN reconciliation_group recon ON recon.id = item.group_id
  JOIN bank_transaction txn ON txn.id = txn_id AND txn.amount > 0
  WHERE invoice.third_party_id = $3 AND invoice.nature = 'FACTURE_CLIENT' AND counts(invoice)
    AND NOT is_of_till(party.name)
    AND invoice.amount - $1 - (SELECT sum(amount) FROM reconciliation_item WHERE doc_id = invoice.id)
      IN (0, round(invoice.amount / 20, 2))`;

const keptBy = { manager: keptOfRents, customer: keptByCustomer };

/**
 * A plumber whom the manager has paid from the rents would get his money twice, and so would a builder who kept the
 * common costs of the site: their bills often come after the payment.
 */
async function findKeptBill(
  tx: Reader,
  piece: Piece,
  keeper: keyof typeof keptBy,
): Promise<KeptFees | undefined> {
  const { facts, thirdPartyId } = piece;
  if (facts.kind !== "invoice" || facts.side !== "purchase" || facts.variant !== "invoice") {
    return undefined;
  }
  if (!facts.total || !facts.date) return undefined;
  const kept = await tx.first<Kept>(
    `SELECT * FROM (${keptBy[keeper]}) AS kept
     WHERE amount = $1 AND $2 BETWEEN day - 62 AND day + 31 ORDER BY day DESC LIMIT 1`,
    [toEuros(facts.total), facts.date, thirdPartyId],
  );
  if (!kept) return undefined;
  const { due, settled, candidates } = await loadSettlementState(tx, piece);
  if (settled > 0 || candidates.length > 0) return undefined;
  const month = startOfMonth(facts.date);
  return { kept: [kept], billed: due, month, isShare: false, isKnown: false, keeper };
}

/** What payouts kept of a bill already: its sender was paid from rents, or kept his own fees or costs. */
export const findKept = async (tx: Reader, piece: Piece): Promise<KeptFees | undefined> =>
  (await findKeptBill(tx, piece, "manager")) ??
  (await findKeptFees(tx, piece)) ??
  (await findKeptBill(tx, piece, "customer"));

/** What a payout leaves of its rents may be what a bill waits for. */
export const keptRepairTies: TiesOf = (changed) => [
  [
    changed.in("reconciliation_item").values("doc_id"),
    `SELECT document.id FROM document rents JOIN document ON ${inWork}
       AND document.nature = 'FACTURE_FOURNISSEUR' AND document.amount < rents.amount
       AND document.doc_date BETWEEN rents.doc_date - 62 AND rents.doc_date + 62
     WHERE rents.id = ANY ($) AND rents.nature = 'FACTURE_CLIENT'
       AND (rents.metadata->>'accounting_category' = 'revenus_immeubles'
         OR rents.third_party_id = document.third_party_id)`,
  ],
];
