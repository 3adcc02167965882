import type { Reader } from "../core/database";
import type { TiesOf } from "../core/ties";
import type { Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { namedBy } from "../records/bank-texts";

/** In SQL: it was put aside because a till, a card service or a shop counts its sale. */
const isCountedElsewhere = (invoice: string) =>
  `${invoice}.stage = 'rejected' AND ${invoice}.metadata->'answers' ?| '{invoices_counted,sold_at_till}'`;

/** Whether its money went back beside what was sold, by a transfer or as somebody told. */
async function isPaidApart(tx: Reader, { id, facts }: Piece): Promise<boolean> {
  if (facts.kind === "invoice" && /\bvirement\b/i.test(facts.label ?? "")) return true;
  const paid = await tx.all<{ readonly label: string | null; readonly party: string }>(
    `SELECT txn.label, party.name AS party FROM document mine JOIN third_party party ON party.id = mine.third_party_id
     JOIN bank_transaction txn ON txn.amount = -mine.amount AND value_date BETWEEN mine.doc_date - 10 AND mine.doc_date + 90
     WHERE mine.id = $1
     UNION SELECT NULL, '' FROM reconciliation_item WHERE doc_id = $1`,
    [id],
  );
  return paid.some(({ label, party }) => !label || namedBy(label, { thirdParty: party }));
}

/**
 * The invoice of which a credit note takes something back, unless its money went back by itself. Where a till counts that
 * sale, its papers are less by what was given back.
 */
export async function creditedInvoice(tx: Reader, piece: Piece): Promise<Piece | undefined> {
  const { id, facts } = piece;
  const found = await tx.all<{ readonly id: string; readonly number: string | null }>(
    `SELECT invoice.id, invoice.metadata->>'invoice_number' AS number FROM document mine JOIN document invoice USING (third_party_id)
     WHERE mine.id = $1 AND invoice.nature = 'FACTURE_CLIENT' AND invoice.amount >= mine.amount
       AND invoice.doc_date BETWEEN mine.doc_date - 400 AND mine.doc_date
       AND (counts(invoice) OR ${isCountedElsewhere("invoice")})
     ORDER BY invoice.doc_date DESC, invoice.id`,
    [id],
  );
  const words = (facts.label ?? "").split(/[\s,;:()«»]+/);
  const named = found.find(({ number }) => number && words.includes(number.trim()));
  const own = named ?? found[0];
  if (!own || (await isPaidApart(tx, piece))) return undefined;
  const [invoice] = await loadPieces(tx, [own.id]);
  return invoice;
}

/** It goes and comes back with its invoice, and once the bank shows its money. */
export const creditedSaleTies: TiesOf = (changed) => [
  [
    changed
      .telling("document", "stage", "metadata")
      .rows.flatMap(({ nature, third_party_id }) =>
        nature === "FACTURE_CLIENT" ? (third_party_id ?? []) : [],
      ),
    `SELECT document.id FROM document WHERE third_party_id = ANY ($) AND nature = 'AVOIR_CLIENT' AND stage <> 'done'`,
  ],
  [
    changed.in("bank_transaction").ids,
    `SELECT document.id FROM bank_transaction txn JOIN document ON document.amount = -txn.amount AND document.nature = 'AVOIR_CLIENT'
     WHERE txn.id = ANY ($) AND txn.amount < 0 AND document.stage = 'rejected' AND document.metadata->'answers' ? 'invoices_counted'`,
  ],
];
