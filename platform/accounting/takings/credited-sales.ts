import type { Reader } from "../core/database";
import type { Changed, TiesOf } from "../core/ties";
import type { AmountLine, InvoiceFacts, Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { namedBy } from "../records/bank-texts";
import { negate } from "../records/money";

/** What was given back is less than nothing. */
export const soldLines = ({ variant, lines }: InvoiceFacts): readonly AmountLine[] =>
  variant === "credit_note"
    ? lines.map((line) => ({ ...line, net: negate(line.net), vat: negate(line.vat) }))
    : lines;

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

/** As a whole: F1 isn't in "F12". */
function isIn(text: string, number: string): boolean {
  const [before = "", ...others] = text.split(number);
  const isLetter = (sign = "") => /[\p{L}\d]/u.test(sign);
  return others.some(
    (after, place) => !isLetter([before, ...others][place]?.at(-1)) && !isLetter(after[0]),
  );
}

/**
 * The invoice of which a credit note takes something back, unless its money went back by itself. Where a till counts that
 * sale, its papers are less by what was given back.
 */
export async function creditedInvoice(tx: Reader, piece: Piece): Promise<Piece | undefined> {
  const { id, facts } = piece;
  const found = await tx.all<{ readonly id: string; readonly number: string | null }>(
    `SELECT invoice.id, invoice.metadata->>'invoice_number' AS number FROM document mine JOIN document invoice USING (third_party_id)
     WHERE mine.id = $1 AND invoice.doc_date BETWEEN mine.doc_date - 400 AND mine.doc_date
       AND (invoice.nature = 'FACTURE_CLIENT' AND counts(invoice)
         OR invoice.nature IN ('FACTURE_CLIENT', 'ACOMPTE_CLIENT') AND ${isCountedElsewhere("invoice")})
     ORDER BY invoice.amount >= mine.amount DESC, invoice.doc_date DESC, invoice.id`,
    [id],
  );
  const label = facts.label ?? "";
  const own = found.find(({ number }) => number && isIn(label, number.trim())) ?? found[0];
  if (!own || (await isPaidApart(tx, piece))) return undefined;
  const [invoice] = await loadPieces(tx, [own.id]);
  return invoice;
}

const customersOf = (changed: Changed, ...natures: readonly string[]) =>
  changed
    .telling("document", "nature", "third_party_id", "amount", "stage", "metadata")
    .rows.flatMap((row) =>
      natures.includes(String(row.nature)) ? (row.third_party_id ?? []) : [],
    );

/** It goes and comes back with what it takes back: an invoice returns for its deposit, and the bank may show its money. */
export const creditedSaleTies: TiesOf = (changed) => [
  [
    customersOf(changed, "FACTURE_CLIENT", "ACOMPTE_CLIENT"),
    "SELECT document.id FROM document WHERE third_party_id = ANY ($) AND nature = 'AVOIR_CLIENT'",
  ],
  [
    customersOf(changed, "ACOMPTE_CLIENT"),
    `SELECT document.id FROM document WHERE third_party_id = ANY ($) AND nature = 'FACTURE_CLIENT'
       AND ${isCountedElsewhere("document")}`,
  ],
  [
    changed.in("bank_transaction").ids,
    `SELECT document.id FROM bank_transaction txn JOIN document ON document.amount = -txn.amount AND document.nature = 'AVOIR_CLIENT'
     WHERE txn.id = ANY ($) AND txn.amount < 0 AND document.stage = 'rejected' AND document.metadata->'answers' ? 'invoices_counted'`,
  ],
];
