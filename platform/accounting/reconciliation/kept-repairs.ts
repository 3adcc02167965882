import type { Reader } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import type { Piece } from "../pieces/facts";
import { startOfMonth } from "../records/days";
import { toEuros } from "../records/money";
import { findKeptFees, type Kept, type KeptFees } from "./kept-fees";
import { loadSettlementState } from "./settlement";

/** In SQL: what managers of property still owe of rents that they paid out less their own bill. */
const keptOfRents = `
  SELECT rents.id, recon.id AS group_id, value_date AS day, txn.label, payer_words(txn.label) AS payer,
    concat_ws(' ', party.name, rents.metadata->>'invoice_number') AS closing,
    rents.amount - (SELECT sum(amount) FROM reconciliation_item WHERE doc_id = rents.id) AS amount
  FROM (SELECT DISTINCT source_doc_id AS id FROM journal_entry_line
    JOIN journal_entry_header header ON header.id = header_id WHERE account_code LIKE '752%') AS let
  JOIN document rents ON rents.id = let.id AND rents.nature = 'FACTURE_CLIENT'
  JOIN reconciliation_item item ON item.doc_id = rents.id
  JOIN reconciliation_group recon ON recon.id = item.group_id
  JOIN bank_transaction txn ON txn.id = txn_id
  JOIN third_party party ON party.id = rents.third_party_id
  WHERE EXISTS (SELECT FROM reconciliation_item other JOIN document fee ON fee.id = other.doc_id
    WHERE other.group_id = recon.id AND fee.third_party_id = party.id AND fee.nature = 'FACTURE_FOURNISSEUR')`;

/** A plumber whom the manager has paid from the rents would get his money twice: his bill often comes after them. */
async function findKeptRepair(tx: Reader, piece: Piece): Promise<KeptFees | undefined> {
  const { facts } = piece;
  if (facts.kind !== "invoice" || facts.side !== "purchase" || facts.variant !== "invoice") {
    return undefined;
  }
  if (!facts.total || !facts.date) return undefined;
  const kept = await tx.first<Kept>(
    `SELECT * FROM (${keptOfRents}) AS kept
     WHERE amount = $1 AND $2 BETWEEN day - 62 AND day + 31 ORDER BY day DESC LIMIT 1`,
    [toEuros(facts.total), facts.date],
  );
  if (!kept) return undefined;
  const { due, settled, candidates } = await loadSettlementState(tx, piece);
  if (settled > 0 || candidates.length > 0) return undefined;
  const month = startOfMonth(facts.date);
  return { kept: [kept], billed: due, month, isShare: false, isKnown: false, isRepair: true };
}

/** What payouts kept of a bill already: its sender was paid from rents, or kept his own fees. */
export const findKept = async (tx: Reader, piece: Piece): Promise<KeptFees | undefined> =>
  (await findKeptRepair(tx, piece)) ?? findKeptFees(tx, piece);

/** What a payout leaves of its rents may be what a bill waits for. */
export const keptRepairTies: TiesOf = (changed) => [
  [
    changed.in("reconciliation_item").values("doc_id"),
    `SELECT document.id FROM document rents JOIN document ON ${inWork}
       AND document.nature = 'FACTURE_FOURNISSEUR' AND document.amount < rents.amount
       AND document.doc_date BETWEEN rents.doc_date - 62 AND rents.doc_date + 62
     WHERE rents.id = ANY ($) AND rents.nature = 'FACTURE_CLIENT'
       AND rents.metadata->>'accounting_category' = 'revenus_immeubles'`,
  ],
];
