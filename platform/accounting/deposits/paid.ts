import type { Reader } from "../core/database";
import { isInFormerBooks } from "../core/taken-over";
import { takesOff } from "../pieces/amount-lines";
import { answerSql } from "../pieces/answers";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Data, Piece } from "../pieces/facts";
import { readPrinted } from "../pieces/read-facts";
import { namedBy, saysAdvance, tellsSum } from "../records/bank-texts";
import { type Day, formatDay } from "../records/days";
import type { Nature } from "../records/labels";
import { abs, add, type Cents, formatAmount, subtract, toCents } from "../records/money";
import { rounding } from "./open";
import { findPayouts, paidByCard } from "./paid-by-card";
import { depositsOfOthers, type EarlyPayment, onlyPaid } from "./taken-off";

/** In days: kitchens and machines are ordered months before they are billed. */
const ORDERED_AHEAD = 366;
/** In days after a bill. */
const PAID_LATE = 75;

/**
 * Who asks for a deposit on a quote or a pro-forma often writes no bill for it. Before his invoice the bank shows what
 * was paid, to him or to nobody that it names, and nothing else explains it. The last payment comes first.
 */
export const findEarlyPayments = async (
  tx: Reader,
  piece: Piece,
): Promise<readonly EarlyPayment[]> => [
  ...(await findPayments(tx, piece, [-ORDERED_AHEAD, -1])),
  ...(await findPayouts(tx, piece, ORDERED_AHEAD)),
];

/** In SQL: of two payments for one piece of this party, that which it needn't have. A month's bill may cost as much. */
const paidTwice = (
  party: string,
) => `SELECT (array_agg(txn_id ORDER BY other.value_date, other.id))[1]
  FROM document piece JOIN reconciliation_item item ON doc_id = piece.id
  JOIN reconciliation_group own ON own.id = group_id JOIN bank_transaction other ON other.id = txn_id
  WHERE piece.third_party_id = ${party} AND counts(piece) AND sign(other.amount) = payment_sign(piece)
  GROUP BY piece.id HAVING sum(item.amount) >= 2 * piece.amount AND count(*) > 1`;

/** What pays a piece, or may, within these days from its own. */
async function findPayments(
  tx: Reader,
  { id, read, thirdPartyId }: Piece,
  [first, last]: readonly [number, number],
): Promise<readonly EarlyPayment[]> {
  if (read.kind !== "invoice" || !thirdPartyId) return [];
  const paid = await tx.all<{
    readonly id: string;
    readonly label: string;
    readonly payee: string | null;
    readonly party: string;
    readonly amount: number;
    readonly is_own: boolean;
    readonly is_of_another: boolean;
  }>(
    `SELECT txn.id, concat_ws(' ', txn.label, reference) AS label, payer_words(txn.label) AS payee, party.name AS party,
       coalesce(own_part, abs(txn.amount)) AS amount, coalesce(is_own, false) AS is_own, 
       txn.id = ANY (ARRAY(${depositsOfOthers("$2")})) AS is_of_another
     FROM bank_transaction txn JOIN document statement ON statement.id = document_id
     JOIN third_party party ON party.id = $1
     LEFT JOIN reconciliation_group recon ON txn_id = txn.id
     CROSS JOIN LATERAL (SELECT bool_or(doc_id = $2) AS is_own, count(doc_id) AS pieces,
         -- With other sales, or less a fee.
         CASE WHEN count(*) > 1 THEN sum(item.amount) FILTER (WHERE doc_id = $2) END AS own_part,
         bool_and(piece.stage = 'reversed') AS is_taken_back
       FROM reconciliation_item item LEFT JOIN document piece ON piece.id = doc_id WHERE group_id = recon.id) AS told
     WHERE sign(txn.amount) = $4 AND value_date BETWEEN $3::date + ${first} AND $3::date + ${last}
       AND counts(statement) AND NOT ${isInFormerBooks("txn")}
       AND (recon.id IS NULL OR is_own OR is_taken_back OR pieces = 0 AND recon.metadata @> '{"mode": "WAITING_471"}'
         OR txn.id = ANY (ARRAY(${paidTwice("$1")})))
     ORDER BY value_date DESC, txn.id`,
    [thirdPartyId, id, read.date, read.side === "sale" ? 1 : -1],
  );
  return paid.flatMap(({ id, label, payee, party, amount, is_own: isOwn, is_of_another }) => {
    const isNamed = namedBy(label, { thirdParty: party }) !== undefined;
    const isFree = (payee === null || saysAdvance(label)) && !is_of_another;
    const isLikely = isOwn || isNamed || isFree;
    return isLikely ? { id, label, amount: abs(toCents(amount)), isOwn, isNamed } : [];
  });
}

/** The payments that one deposit was: a single one, else all that this party got or paid. */
export function paymentsOf(
  deposit: Cents,
  paid: readonly EarlyPayment[],
  currency?: string,
): readonly EarlyPayment[] {
  // Nobody knows its worth in euros but the bank, which mostly names both sums.
  if (currency) return paid.filter(({ label }) => tellsSum(label, deposit, currency)).slice(0, 1);
  const paidWhole = paid.filter(({ service }) => !service);
  const comeTo = (some: readonly EarlyPayment[]) =>
    Math.abs(subtract(add(...some.map(({ amount }) => amount)), deposit)) <= rounding;
  // Who ordered twice for one price paid as much for another invoice, and what was left of that one.
  const alike = paidWhole.filter((one) => comeTo([one]));
  const named = alike.filter(({ isNamed }) => isNamed);
  const single =
    alike.find(({ isOwn }) => isOwn) ??
    named.findLast(({ label }) => saysAdvance(label)) ??
    named.at(-1) ??
    alike[0];
  const his = paidWhole.filter(({ isOwn, isNamed }) => isOwn || isNamed);
  if (single) return [single];
  return comeTo(his) ? his : paidByCard(deposit, paid);
}

/**
 * The bill of a deposit that came after all. Its invoice counts the deposit with its VAT, and is approved or has its
 * payment: this one says the same.
 */
export async function countedDepositQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  const { id, facts, thirdPartyId } = piece;
  if (facts.kind !== "invoice" || !facts.total) return [];
  if (!["invoice", "advance"].includes(facts.variant)) return [];
  const whole = await tx.all<{
    readonly id: string;
    readonly nature: Nature;
    readonly number: string | null;
    readonly day: Day;
    readonly data: Data;
    readonly deposits: readonly string[];
  }>(
    `SELECT document.id, nature, document.metadata->>'invoice_number' AS number, doc_date AS day, extract_json AS data,
       document.metadata #> '{answers,deposit_invoiced,about}' AS deposits
     FROM document JOIN source_file file ON file.id = source_file_id
     WHERE third_party_id = $1 AND document.id <> $2 AND doc_date >= $3 AND counts(document)
       AND ${answerSql("document", "deposit_invoiced")} = '${onlyPaid}'
       AND (EXISTS (SELECT FROM journal_entry_header WHERE source_doc_id = document.id AND decision = 'APPROVED')
         OR EXISTS (SELECT FROM reconciliation_item WHERE doc_id = document.id))
     ORDER BY doc_date, document.id`,
    [thirdPartyId, id, facts.date],
  );
  const total = facts.foreign?.total ?? facts.total;
  const invoice = whole.find(({ nature, data }) => {
    const printed = readPrinted(nature, data);
    const lines = printed.kind === "invoice" ? printed.lines.filter(takesOff) : [];
    return lines.some(({ net, vat }) => Math.abs(add(net, vat, total)) <= rounding);
  });
  if (!invoice) return [];
  const { number, day, deposits } = invoice;
  // A month's bill may cost as much as the deposit: the bank shows a payment of each.
  const payments = await findPayments(tx, piece, [0, PAID_LATE]);
  const isPaidApart = payments.some(
    ({ id, amount, isNamed }) => isNamed && amount === facts.total && !deposits.includes(id),
  );
  if (isPaidApart) return [];
  return [
    raise(
      "deposit_invoiced",
      `La facture ${number ?? ""} du ${formatDay(day)} compte déjà l’acompte de ${formatAmount(facts.total)} qu’elle déduit. Cette pièce est-elle celle de cet acompte\u00a0?`,
      {
        about: [invoice.id],
        details: { context: { other_document_id: invoice.id } },
        ...choices(
          { value: "reject", label: "Oui, l’écarter" },
          { value: "keep", label: "Non, c’est une autre facture" },
        ),
      },
    ),
  ];
}
