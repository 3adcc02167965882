/*
 * Asks whether an invoice that was paid at the desk is part of a till's closing, and so would
 * count twice. `soldAtTillQuestions` sifts by the facts of the piece first, then reads its
 * customer and payments, picks one closing by day and compares what this still holds with the
 * total. Earlier invoices rejected for the same closing lower what it holds. `soldAtTillTies` goes
 * the other way, from changed closings to the invoices whose question may change with them.
 */
import type { Reader } from "../core/database";
import type { TiesOf } from "../core/ties";
import { answerSql } from "../pieces/answers";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Piece } from "../pieces/facts";
import { namedBy, saysPaidByCard } from "../records/bank-texts";
import { type Day, daysBetween, formatDay } from "../records/days";
import { formatAmount, noCents, subtract, toCents } from "../records/money";
import { dayIn } from "../records/till-reports";

interface Closing {
  readonly id: string;
  readonly name: string;
  readonly date: Day;
  readonly amount: number;
  /**
   * Null when the closing doesn't tell its card payments. An invoice paid otherwise than in cash
   * is then compared with the whole amount, and the question names no means of payment.
   */
  readonly by_card: number | null;
  readonly in_cash: number;
  /** Of other customers who got an invoice for it. */
  readonly invoiced: number;
  readonly is_settled: boolean;
}

interface Invoice {
  readonly party: string;
  /**
   * Labels of the bank movements reconciled with the invoice; empty as long as there are none.
   */
  readonly paid_by: readonly string[];
  /** What was said of the last one that a till might have counted. */
  readonly last: "keep" | "reject" | null;
}

/** In SQL: sold to a customer who has a name. */
const isBilled = (piece: string) => `${piece}.nature = 'FACTURE_CLIENT' AND EXISTS (
  SELECT FROM third_party WHERE id = ${piece}.third_party_id AND NOT is_of_till(name))`;

/** In SQL: how far the day of an invoice is from that of its sale, and this from its closing's. */
const isAround = (invoice: string, closing: string) =>
  `${invoice}.doc_date BETWEEN ${closing}.doc_date - 31 AND ${closing}.doc_date + 10`;

/**
 * An invoice of 12 March sees closings from 2 March to 12 April. They must stay sorted by day,
 * because `closingOf` searches them from both ends. `invoiced` leaves out this invoice and others
 * with the same customer and number, so that a copy doesn't use up the sum it is itself compared
 * with.
 */
const closingsAround = (tx: Reader, id: string) =>
  tx.all<Closing>(
    `SELECT closing.id, coalesce(closing.metadata->>'invoice_number', party.name) AS name,
       closing.doc_date AS date, closing.amount, (means->>'card')::numeric AS by_card, in_cash, (
         SELECT coalesce(sum(other.amount), 0) FROM document other WHERE other.id <> invoice.id
           AND other.stage IN ('rejected', 'reversed') AND ${isAround("other", "closing")}
           -- Brought once more, an invoice tells no other sale.
           AND (other.third_party_id, other.metadata->>'invoice_number')
             IS DISTINCT FROM (invoice.third_party_id, invoice.metadata->>'invoice_number')
           AND other.metadata #> '{answers,sold_at_till,about}' ? closing.id) AS invoiced,
       coalesce(balance.left_to_pay <= 0, false) AS is_settled
     FROM document invoice JOIN document closing ON closing.nature = 'FACTURE_CLIENT'
       AND ${isAround("invoice", "closing")} AND counts(closing)
     JOIN third_party party ON party.id = closing.third_party_id AND is_of_till(party.name)
     CROSS JOIN LATERAL closing_means(closing) AS means
     CROSS JOIN LATERAL (
       SELECT coalesce(sum(item.amount), 0) AS in_cash FROM reconciliation_item item
       JOIN reconciliation_group recon ON recon.id = group_id AND txn_id IS NULL
       WHERE doc_id = closing.id) AS cash
     LEFT JOIN v_open_doc_balance balance ON balance.id = closing.id
     -- What a card service or a platform counts asks about invoices itself.
     WHERE invoice.id = $1 AND (means->>'card' IS NOT NULL OR in_cash > 0
       OR closing_says(closing) ~ '\\y(z\\d*|caisse)\\y')
     ORDER BY closing.doc_date, closing.id`,
    [id],
  );

/**
 * Gives no row when the customer is the till itself, and then nothing is asked. `last` comes from
 * whichever other document with an answer has the latest date, even one dated after this invoice,
 * but none from 400 or more days before it.
 */
const invoiceOf = (tx: Reader, id: string) =>
  tx.first<Invoice>(
    `SELECT party.name AS party, ARRAY(
         SELECT label FROM reconciliation_item JOIN reconciliation_group recon ON recon.id = group_id
         JOIN bank_transaction txn ON txn.id = txn_id WHERE doc_id = invoice.id) AS paid_by,
       (SELECT ${answerSql("other", "sold_at_till")} FROM document other
        WHERE other.id <> invoice.id AND other.metadata->'answers' ? 'sold_at_till'
          AND other.doc_date > invoice.doc_date - 400 ORDER BY other.doc_date DESC, other.id LIMIT 1) AS last
     FROM document invoice JOIN third_party party ON party.id = third_party_id
     WHERE invoice.id = $1 AND ${isBilled("invoice")}`,
    [id],
  );

/** Of its day; who closes by the week or the month has it in the next one. */
function closingOf(day: Day, closings: readonly Closing[]): Closing | undefined {
  const next = closings.find(({ date }) => date >= day);
  const last = closings.findLast(({ date }) => date < day);
  // Closings of the 8th and the 15th lie 7 days apart, so a sale of the 12th belongs to the 15th.
  // Those of the 11th and the 13th are daily, and the 12th then has none. With a neighbour on one
  // side only, the next closing is taken if there is one.
  const isDaily = next && last && daysBetween(last.date, next.date) < 6;
  return next?.date === day || !isDaily ? next : undefined;
}

/** Who pays at the desk may want an invoice too: the till's closing counts its sale already. */
export async function soldAtTillQuestions(
  tx: Reader,
  { id, facts, answers, data }: Piece,
  isBooked = false,
): Promise<Raised[]> {
  if (facts.kind !== "invoice" || facts.side !== "sale" || facts.variant !== "invoice") return [];
  const { date, total = noCents, settlementChannel } = facts;
  const says = String(data?.description);
  const isInCash = settlementChannel === "company_cash_530";
  // `Object` turns a missing `facture` into an empty object, so that reading `is_paid` cannot
  // throw. The database is asked only for paid invoices with a total above zero.
  const isPaid = isInCash || saysPaidByCard(says) || Object(data?.facture).is_paid === true;
  const invoice = isPaid && total > 0 ? await invoiceOf(tx, id) : undefined;
  if (!date || !invoice) return [];
  const { party, paid_by, last } = invoice;
  // A payment that names the customer came from him directly and not through the till.
  if (paid_by.some((label) => namedBy(label, { thirdParty: party }))) return [];
  // A day told in the description goes before the invoice's date, which may be later than the
  // sale.
  const day = dayIn(says, date) ?? date;
  const closing = closingOf(day, await closingsAround(tx, id));
  // Here both have their money already: the closing has nothing left to pay, and the invoice has a
  // bank movement of its own.
  if (!closing || (closing.is_settled && paid_by.length > 0)) return [];
  // An invoice in cash is held against the cash alone, even when that is 0. With 660 told and 420
  // invoiced to others, `held` is 240.
  const told = toCents((isInCash ? closing.in_cash : closing.by_card) ?? closing.amount);
  const held = subtract(told, toCents(closing.invoiced));
  const isAll = held === total;
  // After a "keep" for another invoice, a closing that merely has room is no reason to ask; one
  // with exactly this sum is. An answer on this invoice itself lifts that silence, so its question
  // is still raised.
  if (held < total || (last === "keep" && !isAll && !answers.sold_at_till)) return [];
  const how = isInCash ? " en espèces" : closing.by_card === null ? "" : " par carte";
  const same = {
    value: "reject",
    label: `Oui, ne la compter qu’une fois${isBooked ? "\u00a0: contrepasser cette facture" : ""}`,
  };
  const apart = { value: "keep", label: "Non, c’est une autre vente" };
  // The likelier answer is offered first: the one given last time, or without one, "reject" only
  // where the sums are equal.
  const isLikely = last ? last === "reject" : isAll;
  return [
    raise(
      "sold_at_till",
      `«\u00a0${closing.name}\u00a0» du ${formatDay(closing.date)} compte déjà ${formatAmount(told)}${how}. Cette vente en fait-elle partie\u00a0?`,
      {
        about: [closing.id],
        details: { context: { other_document_id: closing.id } },
        ...choices(...(isLikely ? [same, apart] : [apart, same])),
      },
    ),
  ];
}

/** Closings often come after the invoice, also after its approval. */
export const soldAtTillTies: TiesOf = (changed) => [
  [
    changed.telling("document", "amount", "doc_date", "stage", "third_party_id").ids,
    `SELECT document.id FROM document closing
     JOIN third_party party ON party.id = closing.third_party_id AND is_of_till(party.name)
     JOIN document ON ${isAround("document", "closing")} AND document.stage <> 'reversed' AND ${isBilled("document")}
     JOIN source_file file ON file.id = document.source_file_id
     WHERE closing.id = ANY ($) AND (extract_json->>'settlement_channel' = 'company_cash_530'
       OR extract_json #>> '{facture,is_paid}' = 'true' OR extract_json->>'description' ~* 'carte|\\mcb\\M|pay')`,
  ],
];
