/*
 * Looks for customer invoices whose sale a card service's statement counts as well. It reads the
 * statements of the same sales source around the given one, then the bank payments that share a
 * reconciliation group with them, and hands sums and payments to arePaidOnce. The answer is all or
 * nothing: either every invoice payment that passed the filter comes back, or none does. It only
 * reads, and an unknown statement gives an empty list.
 */
import type { Reader } from "../core/database";
import type { Day } from "../records/days";
import { type Cents, toCents } from "../records/money";
import { arePaidOnce } from "./paid-once";
import { isPaidThrough } from "./partly-told";

export interface CountedInvoice {
  readonly id: string;
  readonly name: string;
  readonly amount: Cents;
}

interface Statement {
  readonly id: string;
  readonly date: Day;
  /** The last day of the month that it tells of. */
  readonly until: Day;
  readonly sold: number;
  readonly says: string;
  /** What it leaves to invoices. */
  readonly left_out: readonly string[] | null;
}

/** All that the card service of this statement has told, also since. */
const statementsBeside = (tx: Reader, id: string) =>
  tx.all<Statement>(
    `SELECT one.id, one.doc_date AS date, one.sold_until AS until,
       one.amount - coalesce((
         SELECT sum(item.amount) FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
         WHERE doc_id = one.id AND txn_id IS NULL), 0) AS sold,
       one.metadata #> '{answers,partly_told,about}' AS left_out, closing_says(one) AS says
     FROM document mine JOIN document one USING (sales_source_id)
     WHERE mine.id = $1 AND one.doc_date BETWEEN mine.doc_date - 400 AND mine.doc_date + 400
       AND (one.id = mine.id OR counts(one))`,
    [id],
  );

/**
 * Invoices that a card service's statements count too, up to this one: somebody said that they don't, but its payouts
 * pay them once. The newest come first.
 */
export async function findCountedInvoices(
  tx: Reader,
  statement: string,
): Promise<readonly CountedInvoice[]> {
  const all = await statementsBeside(tx, statement);
  const mine = all.find(({ id }) => id === statement);
  if (!mine) return [];
  // Later statements give no sums or payments, but `all` is still needed below: an invoice that a
  // later one leaves out is excluded too.
  const statements = all.filter(({ date }) => date <= mine.date);
  // A null `invoiced` marks a payment of a statement itself, a date marks one of an invoice. An
  // invoice paid in two items gives two rows.
  const payments = await tx.all<{
    readonly id: string;
    readonly name: string;
    readonly says: string;
    readonly invoiced: Day | null;
    readonly day: Day;
    readonly amount: number;
  }>(
    `SELECT document.id, coalesce(document.metadata->>'invoice_number', party.name) AS name,
       coalesce(extract_json->>'description', '') AS says, CASE WHEN doc_id <> ALL ($1) THEN doc_date END AS invoiced,
       value_date AS day, item.amount
     FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
     JOIN bank_transaction txn ON txn.id = txn_id
     JOIN document ON document.id = doc_id AND document.nature = 'FACTURE_CLIENT'
     JOIN third_party party ON party.id = third_party_id
     LEFT JOIN source_file file ON file.id = source_file_id
     WHERE group_id IN (SELECT group_id FROM reconciliation_item WHERE doc_id = ANY ($1))
       AND (doc_id = ANY ($1) OR NOT is_of_till(party.name) AND counts(document) AND doc_id <> ALL ($2))
     ORDER BY doc_date DESC, document.id`,
    [statements.map(({ id }) => id), all.flatMap(({ left_out }) => left_out ?? [])],
  );
  // Payments of statements pass unchecked. With `until` on 31 March, an invoice of 2 April is
  // dropped, even if its payment shares a group.
  const paid = payments.flatMap(({ amount, invoiced, ...one }) =>
    !invoiced || (invoiced <= mine.until && isPaidThrough(mine.says, one.says))
      ? [{ ...one, amount: toCents(amount), invoiced: invoiced ?? undefined }]
      : [],
  );
  // `since` is the latest end among statements with a `left_out` list, even an empty one, and
  // undefined where all are null.
  const account = {
    statements: statements.map(({ until, sold }) => ({ until, sold: toCents(sold) })),
    payments: paid,
    since: statements
      .flatMap(({ left_out, until }) => (left_out ? until : []))
      .sort()
      .at(-1),
  };
  return arePaidOnce(account) ? paid.filter(({ invoiced }) => invoiced) : [];
}
