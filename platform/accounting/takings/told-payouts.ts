/*
 * Finds bank payouts that were booked as a guess while their closing was missing, and moves them
 * to that closing once it is there. The query gathers money received around the closing's days,
 * both guessed and still unexplained, and keeps what pays out takings. Each guessed payout is then
 * matched in order of date against what the closings still have open. Unexplained money that fits
 * the closing stops the whole search. Taking the payouts runs the same search again and replaces
 * the items of their groups.
 */
import type { Reader } from "../core/database";
import type { ChangeCall } from "../core/tool";
import { toldApart } from "../pieces/answers";
import type { Piece } from "../pieces/facts";
import { type CategoryPayment, joinToldAs, toldAsLabel } from "../reconciliation/category-payments";
import { replaceItems } from "../reconciliation/groups";
import type { Item } from "../reconciliation/items";
import { amountDue, cashTaken } from "../reconciliation/settlement";
import { type Cents, subtract, toCents } from "../records/money";
import { meansBy, paysOutTakings } from "../records/takings";
import {
  afterPayout,
  type CountedPayout,
  closingsAround,
  countedIn,
  type NamedReport,
  openFees,
  type PaidOut,
} from "./payout-shares";

/** A payout that was told without its closing, which was missing. */
export interface ToldPayout extends CategoryPayment {
  /**
   * The group that holds the movement as one item without a document. Its items are what
   * takeToldPayouts replaces.
   */
  readonly group_id: string;
  /** What it pays, now that the closing is there. */
  readonly items: readonly Item[];
}

interface Payout extends PaidOut {
  readonly statement: string;
  /**
   * Null for a movement in no group. One told as WAITING_471 has a group, but its toldAs is null
   * all the same.
   */
  readonly group_id: string | null;
  /** None as long as nothing explains it. */
  readonly toldAs: string | null;
  /** Others of his came before the till was closed. */
  readonly is_often: boolean;
}

/** What such money passes for. */
const guessed = ["produit_exceptionnel", "LOST_DOC"];

/** Payouts of a closing's sales that count already, by the rules that propose closings for payouts. */
export async function findToldPayouts(tx: Reader, piece: Piece): Promise<readonly ToldPayout[]> {
  const { id, facts } = piece;
  if (facts.kind !== "invoice" || facts.side !== "sale") return [];
  const payouts = await payoutsAfter(tx, piece);
  if (payouts.length === 0) return [];
  const notInCash = subtract(amountDue(facts), cashTaken(facts));
  // Payouts can pay only what wasn't taken in cash: of 720 € with 220 € in cash, at most 500 € is
  // open to them. The lower figure wins, so a closing that is partly paid keeps its smaller rest.
  const closings = (await closingsAround(tx, payouts)).map((one) =>
    one.id === id ? { ...one, open: Math.min(one.open, notInCash) as Cents } : one,
  );
  const bills = await openFees(tx, payouts);
  // What nobody has told yet pays it first: while it is asked about, no movement finds it.
  const isFree = payouts.some((one) => {
    // This looks at the closings before any guessed payout has used them up, so a single
    // unexplained movement that fits is enough to give up.
    const found = one.toldAs ? undefined : countedIn(one, closings, bills);
    return found && isFor(id, found);
  });
  if (isFree) return [];
  const told: ToldPayout[] = [];
  // What the closings still have open, reduced after each match so that two payouts can't claim
  // the same sales. It relies on the query's order by date.
  let left: readonly NamedReport[] = closings;
  for (const payout of payouts) {
    const { label, toldAs, group_id } = payout;
    const found = toldAs === null ? undefined : countedIn(payout, left, bills);
    if (!found || toldAs === null || group_id === null) continue;
    const isOwn = isFor(id, found);
    const isAll = found.isWhole && payout.date >= (facts.date ?? "");
    // Cheques name nobody, and any sum is a part of a month.
    const isPart = payout.is_often && meansBy(label, payout) !== "cheque";
    // Skipped before anything is taken off, so a doubtful payout leaves the closing open for the
    // next ones. One of 11 March for a closing of 14 March can't be the whole, and passes only as
    // one of several from the same payer.
    if (isOwn && !isAll && !isPart) continue;
    left = afterPayout(left, payout, found);
    // A payout of another closing isn't reported, but its share had to be taken off first.
    if (!isOwn) continue;
    const amount = toCents(payout.amount);
    told.push({ ...payout, amount, toldAs, group_id, items: found.items });
  }
  return told;
}

const isFor = (closing: string, { parts, isOthers }: CountedPayout) =>
  !isOthers && parts.some((one) => one.closing.id === closing);

/**
 * The days run from the closing's first one to ten days after its last. They are then shortened to
 * the median length of up to twelve closings of the same source: with a last day of 21 March and a
 * median of 7, they start on 15 March, and payouts count from the 16th. For a closing of one day,
 * least() keeps that day itself. Without a source there is no median, and greatest() ignores the
 * null. Movements already answered for this piece are left out if they were guessed.
 */
async function payoutsAfter(tx: Reader, piece: Piece): Promise<readonly Payout[]> {
  const moved = await tx.all<Payout>(
    `WITH closing AS MATERIALIZED (
       SELECT sales_source_id AS source, doc_date AS until, coalesce(sold_since(document), doc_date) AS since
       FROM document JOIN third_party party ON party.id = third_party_id AND is_of_till(party.name)
       WHERE document.id = $1),
     around AS MATERIALIZED (
       SELECT txn.id, txn.label, txn.amount, value_date, document_id AS statement, recon.id AS group_id,
         CASE WHEN told_as = ANY ($2) THEN ${toldAsLabel} END AS passed_as
       FROM closing JOIN bank_transaction txn ON txn.amount > 0 AND value_date BETWEEN since AND until + 10
       JOIN document statement ON statement.id = document_id AND counts(statement)
       LEFT JOIN reconciliation_group recon ON txn_id = txn.id
       LEFT JOIN reconciliation_item item ON group_id = recon.id
       ${joinToldAs}
       WHERE recon.id IS NULL OR doc_id IS NULL AND item.amount = txn.amount
         AND (told_as = 'WAITING_471' OR told_as = ANY ($2) AND txn.id <> ALL ($3))),
     -- The closing after one that is missing seems to count its days too.
     usual AS MATERIALIZED (
       SELECT until, greatest(since, until + 1 - (
         SELECT percentile_disc(0.5) WITHIN GROUP (ORDER BY days)::int FROM (
           SELECT sold_until + 1 - sold_since(paper) AS days FROM document paper
           WHERE sales_source_id = source AND counts(paper) ORDER BY sold_until DESC LIMIT 12) AS last)) AS since
       FROM closing WHERE EXISTS (SELECT FROM around WHERE passed_as IS NOT NULL))
     SELECT around.id, around.label, around.amount, value_date AS date, statement, group_id, passed_as AS "toldAs", others, payer.*,
       EXISTS (SELECT FROM bank_transaction other WHERE other.id <> around.id AND other.amount > 0
         AND other.value_date > since AND other.value_date <= until
         AND payer_words(other.label) = payer_words(around.label)) AS is_often
     -- What comes on the first day was sold before.
     FROM usual JOIN around ON value_date >= least(since + 1, until)
     JOIN other_senders(ARRAY(SELECT id FROM around)) ON movement = around.id
     CROSS JOIN payer_known(around.label, value_date) AS payer ORDER BY value_date, around.id`,
    [piece.id, guessed, toldApart(piece, "payment_counted")],
  );
  const payouts = moved.filter((one) => paysOutTakings(one.label, one));
  // The label filter may have dropped the guessed ones, and without any of them there is nothing
  // to move.
  return payouts.some(({ toldAs }) => toldAs) ? payouts : [];
}

/** They go to the closing, less what was kept of them. Gives whether there were any. */
export async function takeToldPayouts(call: ChangeCall, piece: Piece): Promise<boolean> {
  // The whole list is worked out before the first group changes, so no replacement affects the
  // matching of the next payout.
  const told = await findToldPayouts(call.tx, piece);
  for (const { group_id, items } of told) await replaceItems(call, group_id, items, {});
  return told.length > 0;
}
