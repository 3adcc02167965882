import type { Reader } from "../core/database";
import type { TiesOf } from "../core/ties";
import { answeredAbout } from "../pieces/answers";
import type { InvoiceFacts } from "../pieces/facts";
import { changesMovement } from "../pieces/movements";
import { isNamedBy, isRemittance, namedBy } from "../records/bank-texts";
import { type Day, daysBetween } from "../records/days";
import { groupBy } from "../records/group";

/** What the owner or the till paid has no movement: its papers alone tell whether they are one. */
export const isBankToTell = ({ settlementChannel }: InvoiceFacts): boolean =>
  ["bank", "unknown", "billed_later"].includes(settlementChannel);

/** A movement that paid a paper, or may have. */
interface Payment {
  readonly piece: string;
  readonly dated: Day;
  /** How much further apart than two papers their payments may be. */
  readonly more: number;
  readonly sum: number;
  readonly txn: string;
  readonly moved: Day;
  readonly text: string;
  readonly paid: boolean;
  readonly party: string | null;
  readonly number: string | null;
  /** Of a till's closing, or of the report of a platform. */
  readonly says: string | null;
}

/**
 * In SQL: receipts are paid at once, wages in their month or soon after, invoices within two months; what is bought by
 * the web is often billed later.
 */
const window = (piece: string) => `CASE ${piece}.nature
  WHEN 'FRAIS' THEN daterange(${piece}.doc_date - 3, ${piece}.doc_date + 10)
  WHEN 'BULLETIN_PAIE' THEN daterange(date_trunc('month', ${piece}.doc_date)::date, ${piece}.doc_date + 15)
  ELSE daterange(${piece}.doc_date - 15, ${piece}.doc_date + 75) END`;

/**
 * In SQL: next month's payment is none of a bill that came twice. Two contracts of one month have payslips of its last
 * day.
 */
const daysMore = (piece: string) => `CASE ${piece}.nature WHEN 'BULLETIN_PAIE' THEN 25 ELSE 5 END`;

/** In SQL: a statement whose movements may be told by another one as well. */
const mayBeTold = `(statement.blocking_reasons @@ '$.code like_regex "duplicate"') IS TRUE`;

async function paymentsOf(tx: Reader, ids: readonly string[]): Promise<readonly Payment[]> {
  const found = await tx.all<Payment>(
    `SELECT piece.id AS piece, piece.doc_date AS dated, ${daysMore("piece")} AS more, txn.amount AS sum,
       txn.id AS txn, value_date AS moved, concat_ws(' ', txn.label, reference) AS text,
       paying.doc_id IS NOT NULL AS paid,
       CASE piece.nature WHEN 'AVIS_FISCAL' THEN piece.label ELSE party.name END AS party,
       piece.metadata->>'invoice_number' AS number,
       CASE WHEN is_of_till(party.name) THEN closing_says(piece) END AS says
     FROM document piece
     JOIN bank_transaction txn ON txn.amount = payment_sign(piece) * piece.amount
       AND value_date <@ ${window("piece")}
     JOIN document statement ON statement.id = document_id AND counts(statement) AND NOT ${mayBeTold}
     LEFT JOIN third_party party ON party.id = piece.third_party_id
     LEFT JOIN reconciliation_group recon ON txn_id = txn.id
     LEFT JOIN reconciliation_item paying ON group_id = recon.id AND doc_id = piece.id
     WHERE piece.id = ANY ($1) AND (recon.id IS NULL OR paying.doc_id IS NOT NULL
       OR recon.metadata->>'mode' = 'WAITING_471' AND NOT EXISTS (
         SELECT FROM reconciliation_item WHERE group_id = recon.id AND doc_id IS NOT NULL))
     ORDER BY piece.doc_date, piece.id, paying.doc_id, abs(value_date - piece.doc_date), txn.id`,
    [ids],
  );
  return found.filter(
    ({ text, paid, party, number, says }) =>
      paid ||
      // The bank names none of those who paid by card or cheque.
      isRemittance(text) ||
      (says ? isNamedBy(text, says) : namedBy(text, { thirdParty: party, number })),
  );
}

/**
 * Whether the bank shows that each of these papers was paid by itself, whatever they have in common: then none repeats
 * another one.
 */
export async function arePaidApart(tx: Reader, ids: readonly string[]): Promise<boolean> {
  const papers = groupBy(await paymentsOf(tx, ids), ({ piece }) => piece);
  // What a question was about names more than papers.
  const sql = "SELECT count(*)::int AS number FROM document WHERE id = ANY ($1)";
  const told = papers.size > 0 && (await tx.first<{ number: number }>(sql, [ids]));
  if (!told || papers.size < told.number) return false;
  const taken: Payment[] = [];
  // An invoice may be paid at any time, a receipt by one movement alone.
  const inOrder = [...papers.values()].sort((one, other) => one.length - other.length);
  for (const payments of inOrder) {
    const own = payments.find((payment) =>
      taken.every(
        ({ txn, sum, dated, moved }) =>
          txn !== payment.txn &&
          (sum !== payment.sum ||
            Math.abs(daysBetween(moved, payment.moved)) <=
              Math.abs(daysBetween(dated, payment.dated)) + payment.more),
      ),
    );
    if (!own) return false;
    taken.push(own);
  }
  return true;
}

/** Pieces that were asked about because they look like one of these, or list it. */
export const doublesOf = (ids: string) => `SELECT id FROM document
  WHERE jsonb_path_query_array(blocking_reasons,
      '$[*].details.context.*[*] ? (@.type() == "string")') ?| ${ids}
    AND blocking_reasons IS NOT NULL`;

/** A statement may answer what was asked of papers before it came, or tell that one was put aside for nothing. */
export const paidApartTies: TiesOf = (changed) => {
  const amounts = changed.where(changesMovement).rows.map(({ amount }) => Math.abs(Number(amount)));
  const paid = "ARRAY(SELECT id FROM document WHERE amount = ANY ($))";
  return [
    [amounts, doublesOf(paid)],
    [amounts, answeredAbout(paid)],
    [
      amounts,
      "SELECT id FROM document WHERE amount = ANY ($) AND stage = 'rejected' AND metadata ? 'answers'",
    ],
  ];
};
