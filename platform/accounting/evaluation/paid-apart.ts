import type { Reader } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import { answeredAbout } from "../pieces/answers";
import type { InvoiceFacts } from "../pieces/facts";
import { changesMovement } from "../pieces/movements";
import { isByCard, isNamedBy, isRemittance, namedBy } from "../records/bank-texts";
import { type Day, daysBetween } from "../records/days";
import { groupBy } from "../records/group";

/** What the owner or the till paid has no movement: its papers alone tell whether they are one. */
export const isBankToTell = ({ settlementChannel }: InvoiceFacts): boolean =>
  ["bank", "unknown", "billed_later"].includes(settlementChannel);

/** A movement that paid a paper, or may have. */
interface Payment {
  readonly piece: string;
  /** Others of its party and price only need their own payments. */
  readonly is_asked: boolean;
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

/** In SQL: another paper of the same days that waits for a payment of that sum by the bank. */
const alsoWaits = `other.third_party_id = asked.third_party_id AND other.amount = asked.amount
  AND payment_sign(other) = payment_sign(asked) AND counts(other)
  AND other.doc_date BETWEEN asked.doc_date - 15 AND asked.doc_date + 15
  AND NOT EXISTS (SELECT FROM reconciliation_item WHERE doc_id = other.id)
  AND NOT EXISTS (SELECT FROM source_file WHERE id = other.source_file_id
    AND extract_json->>'settlement_channel' IN ('manager_personal_455', 'company_cash_530'))`;

async function paymentsOf(tx: Reader, ids: readonly string[]): Promise<readonly Payment[]> {
  const found = await tx.all<Payment>(
    `WITH papers AS (
       SELECT id, true AS is_asked FROM document WHERE id = ANY ($1)
       UNION SELECT other.id, false FROM document asked JOIN document other ON ${alsoWaits}
       WHERE asked.id = ANY ($1) AND other.id <> ALL ($1))
     SELECT piece.id AS piece, is_asked, piece.doc_date AS dated, ${daysMore("piece")} AS more, txn.amount AS sum,
       txn.id AS txn, value_date AS moved, concat_ws(' ', txn.label, reference) AS text,
       paying.doc_id IS NOT NULL AS paid,
       CASE piece.nature WHEN 'AVIS_FISCAL' THEN piece.label ELSE party.name END AS party,
       piece.metadata->>'invoice_number' AS number,
       CASE WHEN is_of_till(party.name) THEN closing_says(piece) END AS says
     FROM papers JOIN document piece USING (id)
     JOIN bank_transaction txn ON txn.amount = payment_sign(piece) * piece.amount
       AND value_date <@ ${window("piece")}
     JOIN document statement ON statement.id = document_id AND counts(statement) AND NOT ${mayBeTold}
     LEFT JOIN third_party party ON party.id = piece.third_party_id
     LEFT JOIN reconciliation_group recon ON txn_id = txn.id
     LEFT JOIN reconciliation_item paying ON group_id = recon.id AND doc_id = piece.id
     WHERE recon.id IS NULL OR paying.doc_id IS NOT NULL
       OR recon.metadata->>'mode' = 'WAITING_471' AND NOT EXISTS (
         SELECT FROM reconciliation_item WHERE group_id = recon.id AND doc_id IS NOT NULL)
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

/** Papers of one sum are paid at about the same distance; what was bought in a day leaves the card in `cardDays`. */
function isInStep(one: Payment, other: Payment, cardDays: number): boolean {
  const apart = Math.abs(daysBetween(one.dated, other.dated));
  const more = apart === 0 && isByCard(one.text) ? cardDays : Math.max(one.more, other.more);
  return Math.abs(daysBetween(one.moved, other.moved)) <= apart + more;
}

/** How many papers find a movement of their own, when each takes the one that suits all. */
function countPaid(payments: readonly Payment[]): number {
  const papers = groupBy(payments, ({ piece }) => piece);
  const takenBy = new Map<string, string>();
  const place = (piece: string, tried: Set<string>): boolean =>
    (papers.get(piece) ?? []).some(({ txn }) => {
      if (tried.has(txn)) return false;
      tried.add(txn);
      const other = takenBy.get(txn);
      if (other !== undefined && !place(other, tried)) return false;
      takenBy.set(txn, piece);
      return true;
    });
  return [...papers.keys()].filter((piece) => place(piece, new Set())).length;
}

/** Whether these papers of one sum have a payment each, beyond those that others need. */
function haveOwn(payments: readonly Payment[], papers: number, cardDays: number): boolean {
  const [first] = payments.filter((one) => one.is_asked);
  return payments
    .filter(({ piece }) => piece === first?.piece)
    .some((own) => {
      const others = payments.filter(
        (one) => one.piece !== own.piece && isInStep(one, own, cardDays),
      );
      const needed = countPaid(others.filter((one) => !one.is_asked));
      return countPaid([own, ...others]) === papers + needed;
    });
}

/**
 * Whether the bank shows that each of these papers was paid by itself, whatever they have in common: then none repeats
 * another one. A movement proves one paper, and a third one may need it.
 */
export async function arePaidApart(
  tx: Reader,
  ids: readonly string[],
): Promise<"surely" | "maybe" | undefined> {
  // What a question was about names more than papers.
  const sql = "SELECT id, payment_sign(document) * amount AS sum FROM document WHERE id = ANY ($1)";
  const papers = await tx.all<{ id: string; sum: number }>(sql, [ids]);
  if (papers.length === 0) return undefined;
  const payments = groupBy(await paymentsOf(tx, ids), ({ sum }) => sum);
  const sums = [...groupBy(papers, ({ sum }) => sum)];
  const isWithin = (cardDays: number) =>
    sums.every(([sum, own]) => haveOwn(payments.get(sum) ?? [], own.length, cardDays));
  // Banks rarely part the purchases of a day.
  return isWithin(0) ? "surely" : isWithin(1) ? "maybe" : undefined;
}

/** Pieces that were asked about because they look like one of these, or list it. */
export const doublesOf = (ids: string) => `SELECT id FROM document
  WHERE jsonb_path_query_array(blocking_reasons,
      '$[*].details.context.*[*] ? (@.type() == "string")') ?| ${ids}
    AND blocking_reasons IS NOT NULL`;

/** In SQL: somebody was asked whether it tells the same as another one. */
const mayBeDouble = `(document.metadata->'answers' ?| '{duplicate_suspect,called_double}'
  OR document.blocking_reasons @> '[{"code": "duplicate_suspect"}]') IS TRUE`;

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
    // A third paper needs a payment, or has got its own.
    [
      [
        ...changed.telling("document", "amount", "doc_date", "third_party_id", "stage").ids,
        ...changed.in("reconciliation_item").values("doc_id"),
      ],
      `SELECT document.id FROM document third JOIN document USING (third_party_id, amount)
       WHERE third.id = ANY ($) AND (${inWork} OR document.stage = 'rejected') AND ${mayBeDouble}`,
    ],
  ];
};
