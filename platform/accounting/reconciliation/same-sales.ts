import type { Reader, Transaction } from "../core/database";
import type { TiesOf } from "../core/ties";
import { toldApart } from "../pieces/answers";
import type { Piece } from "../pieces/facts";
import { namedBy, services } from "../records/bank-texts";
import { groupBy } from "../records/group";
import { type Cents, subtract, toCents, toEuros, total } from "../records/money";
import { findMisplacedPayouts, type MisplacedPayout } from "./misplaced-payouts";

/** What counts sales already that a card service's statement tells once more. */
export interface SameSales {
  readonly pieces: readonly { readonly id: string; readonly name: string }[];
  /** Payouts that were told to these, and may pay the statement. */
  readonly payouts: readonly MisplacedPayout[];
}

interface Counting {
  readonly id: string;
  readonly name: string;
  readonly party: string;
  readonly is_closing: boolean;
  readonly amount: number;
  /** As its paper says, else what it doesn't tell as paid otherwise. */
  readonly by_card: number;
  /** A till's daily closings do, a platform's weeks beside them don't. */
  readonly tells_cards: boolean;
  readonly paid_by: readonly string[] | null;
  /** Nothing is left to pay of it, nor of the statement. */
  readonly is_settled: boolean;
  /** The statement is that of a card reader, as shops have one. */
  readonly is_of_reader: boolean;
}

const serviceWords = services.source.replaceAll("\\b", "\\y");

/**
 * In SQL: sales of passers-by on the paper of a card service, as far as it says so. Others aren't compared: the round
 * prices of a market add up to anything.
 */
const isStatement = (piece: string) =>
  `(${piece}.nature = 'FACTURE_CLIENT' AND NOT ${piece}.metadata ? 'sequence'
    AND closing_says(${piece}) !~ '\\y(z\\d*|caisse)\\y'
    AND closing_says(${piece}) ~ '\\y(lecteur|terminal|tpe|cartes?|cb|relev[eé]s?)\\y|${serviceWords}')`;

/** In SQL: the month that a statement tells of; some bear the day on which they were written. */
const monthOf = (statement: string) => `date_trunc('month', ${statement}.doc_date - 3)::date`;

/** In SQL: whether a sale may be among those of a statement. Invoices are often paid some weeks later. */
const isAround = (sale: string, statement: string) => `${sale}.id <> ${statement}.id
  AND ${sale}.nature IN ('FACTURE_CLIENT', 'ACOMPTE_CLIENT')
  AND ${sale}.doc_date >= ${monthOf(statement)} - 45
  AND ${sale}.doc_date < ${monthOf(statement)} + interval '1 month'`;

/** Few enough to try all of their sums. */
const mostParts = 12;

/**
 * The sales on a card service's statement stand in a till's closings or on invoices as well, unless it alone tells of
 * them. Their sums say so, or its payouts, where these were told to other pieces.
 */
export async function findSameSales(tx: Reader, piece: Piece): Promise<SameSales | undefined> {
  const { facts } = piece;
  if (facts.kind !== "invoice" || facts.side !== "sale") return undefined;
  // What a deposit was too high goes back: those are no sales.
  if (!facts.total || facts.total < 0) return undefined;
  const around = await tx.all<Counting>(
    `SELECT sale.id, coalesce(sale.metadata->>'invoice_number', party.name) AS name, party.name AS party,
       is_of_till(party.name) AS is_closing, sale.amount, paid_by,
       coalesce((means->>'card')::numeric, sale.amount - coalesce(in_cash, 0)
         - coalesce((means->>'vouchers')::numeric, 0) - coalesce((means->>'cheque')::numeric, 0)) AS by_card,
       means->>'card' IS NOT NULL AS tells_cards,
       balance.left_to_pay <= 0 AND own_balance.left_to_pay <= 0 AS is_settled,
       closing_says(mine) ~ '\\y(lecteur|terminal|tpe)\\y' AS is_of_reader
     FROM document mine JOIN third_party own ON own.id = mine.third_party_id AND is_of_till(own.name)
     LEFT JOIN v_open_doc_balance own_balance ON own_balance.id = mine.id
     JOIN document sale ON ${isAround("sale", "mine")} AND counts(sale)
     JOIN third_party party ON party.id = sale.third_party_id
     LEFT JOIN v_open_doc_balance balance ON balance.id = sale.id
     CROSS JOIN LATERAL closing_means(sale) AS means
     CROSS JOIN LATERAL (
       SELECT sum(item.amount) FILTER (WHERE txn_id IS NULL) AS in_cash, array_agg(label) FILTER (WHERE txn_id IS NOT NULL) AS paid_by
       FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
       LEFT JOIN bank_transaction txn ON txn.id = txn_id WHERE doc_id = sale.id) AS paid
     WHERE mine.id = $1 AND ${isStatement("mine")} AND sale.id <> ALL ($2)
       AND (NOT is_of_till(party.name) OR sale.doc_date >= ${monthOf("mine")})
       -- Of two statements one asks.
       AND (NOT is_of_till(party.name) OR NOT ${isStatement("sale")} OR stands_before(sale, mine))
     ORDER BY is_closing DESC, abs(sale.doc_date - mine.doc_date), sale.id`,
    [piece.id, toldApart(piece, "payment_counted")],
  );
  const pieces = sameSum(facts.total, around) ?? ofReader(facts.total, around);
  if (pieces) return { pieces, payouts: [] };
  const payouts = await findMisplacedPayouts(tx, piece);
  if (payouts.length === 0) return undefined;
  const told = new Map(payouts.map(({ closing, toldAs }) => [closing, toldAs]));
  return { pieces: [...told].map(([id, name]) => ({ id, name })), payouts };
}

/** Whose sum this is: those of closings, and of invoices that no customer paid by a transfer of his own. */
function sameSum(sold: Cents, around: readonly Counting[]): readonly Counting[] | undefined {
  const closings = around.filter((one) => one.is_closing).map((one) => [one]);
  const invoices = around.flatMap((one) =>
    one.is_closing || one.paid_by?.some((label) => namedBy(label, { thirdParty: one.party }))
      ? []
      : [[one]],
  );
  const byPaper = [...groupBy(closings.flat(), (one) => one.tells_cards).values()];
  const ofTill = closings.length > mostParts / 2 ? byPaper : closings;
  const parts = [...ofTill, ...invoices].slice(0, mostParts);
  // One that tells this very sum is likelier than several that come to it.
  const found = parts.find((part) => byCard(part) === sold) ?? partsOf(sold, parts)?.flat();
  return found?.every((one) => one.is_settled) ? undefined : found;
}

type Part = readonly Counting[];

const byCard = (part: Part) => total(part.map(({ by_card }) => by_card));

/** The first ones that add up to this. */
function partsOf(sum: Cents, [first, ...others]: readonly Part[]): readonly Part[] | undefined {
  if (sum === 0) return [];
  if (!first || sum < 0) return undefined;
  const amount = byCard(first);
  const rest = amount > 0 ? partsOf(subtract(sum, amount), others) : undefined;
  return rest ? [first, ...rest] : partsOf(sum, others);
}

/** Who has a till types into it what he takes with his reader. */
function ofReader(sold: Cents, around: readonly Counting[]): readonly Counting[] | undefined {
  const closings = around.filter((one) => one.is_closing && one.is_of_reader);
  return total(closings.map(({ amount }) => amount)) >= sold ? closings : undefined;
}

/** Its payouts, with the fees that were kept from them, pay what counts its sales. */
export async function passPayoutsOn(tx: Transaction, statement: string, to: SameSales) {
  const payments = await tx.all<{ id: string; group_id: string; amount: number }>(
    `SELECT item.id, group_id, item.amount FROM reconciliation_item item
     JOIN reconciliation_group recon ON recon.id = group_id JOIN bank_transaction txn ON txn.id = txn_id
     WHERE doc_id = $1 ORDER BY value_date, txn.id`,
    [statement],
  );
  const owed = await tx.all<{ id: string; left: number }>(
    `SELECT id, left_to_pay AS left FROM v_open_doc_balance JOIN document USING (id)
     WHERE id = ANY ($1) AND left_to_pay > 0 ORDER BY doc_date, id`,
    [to.pieces.map(({ id }) => id)],
  );
  const open = owed.map(({ id, left }) => ({ id, left: toCents(left) }));
  for (const { id, group_id, amount } of payments) {
    let rest = toCents(amount);
    for (const piece of open) {
      const part = Math.min(rest, piece.left) as Cents;
      if (part === 0) continue;
      piece.left = subtract(piece.left, part);
      rest = subtract(rest, part);
      await tx.run(
        `INSERT INTO reconciliation_item (group_id, item_no, role, doc_id, amount)
         SELECT group_id, max(item_no) + 1, 'PAYMENT', $2, $3 FROM reconciliation_item WHERE group_id = $1
         GROUP BY group_id`,
        [group_id, piece.id, toEuros(part)],
      );
    }
    // What nobody owes stays with the statement, whose end opens it again.
    if (rest > 0)
      await tx.run("UPDATE reconciliation_item SET amount = $2 WHERE id = $1", [id, toEuros(rest)]);
    else await tx.run("DELETE FROM reconciliation_item WHERE id = $1", [id]);
  }
}

/** Whether all that it was put aside for still counts. */
export async function isStillTold(tx: Reader, about: readonly string[]): Promise<boolean> {
  const ids = about.filter((one) => !one.includes(" "));
  const found = await tx.first<{ all: boolean }>(
    'SELECT count(*) = $2 AS "all" FROM document WHERE id = ANY ($1) AND counts(document)',
    [ids, ids.length],
  );
  return ids.length > 0 && found?.all === true;
}

/** Whichever of both comes first, and also once the statement was approved. */
export const sameSalesTies: TiesOf = (changed) => [
  [
    [
      ...changed.telling("document", "amount", "doc_date", "nature", "stage", "third_party_id").ids,
      ...changed.in("reconciliation_item").values("doc_id"),
    ],
    `SELECT document.id FROM document sale JOIN document ON ${isAround("sale", "document")} AND counts(document)
       -- The same in other words, for the index.
       AND document.doc_date BETWEEN sale.doc_date - 31 AND sale.doc_date + 80
     JOIN third_party party ON party.id = document.third_party_id
     -- Few are, and what a paper says takes longest to find out.
     WHERE sale.id = ANY ($) AND CASE WHEN is_of_till(party.name) THEN ${isStatement("document")} END`,
  ],
];
