import type { Transaction } from "../core/database";
import type { Raised } from "../pieces/blocking";
import type { Piece } from "../pieces/facts";
import { findCategoryPayments } from "../reconciliation/category-payments";
import type { PieceBlockingCode } from "../records/blockings";
import { findBilledPayouts } from "../takings/billed-payouts";
import { payByKept } from "../takings/kept-fees";
import { findKept } from "../takings/kept-repairs";
import { findMisplacedPayouts } from "../takings/misplaced-payouts";
import { findNetRefund } from "../takings/net-refunds";
import { findToldPayouts } from "../takings/told-payouts";
import { awaitedQuestions } from "./awaited-bills";
import { countedQuestions } from "./counted-questions";
import {
  billedPayoutQuestion,
  bookedListQuestion,
  categoryPaymentQuestion,
  duplicateQuestion,
  feesQuestion,
  listQuestion,
  misplacedQuestion,
  netRefundQuestion,
  otherTotalQuestion,
  toldPayoutQuestion,
} from "./double-questions";
import { fuelQuestions } from "./fuel-in-mileage";
import { findBookedList, findListedBills } from "./listed-bills";
import { arePaidApart } from "./paid-apart";
import { toldTwiceQuestions } from "./told-twice-question";
import { findOtherTotal, findTwins } from "./twins";
import { unanswered } from "./unanswered";

/** What a piece may tell that the books hold already. */
type Doubt = (tx: Transaction, piece: Piece) => Promise<readonly Raised[]>;

/** Also of a bill that was approved: the last payout of its month often comes later. */
export const feeQuestions: Doubt = async (tx, piece) => {
  const found = await findKept(tx, piece);
  if (!found?.isKnown) return feesQuestion(found);
  await payByKept(tx, piece, found);
  return [];
};

/** What several papers have in common says nothing once the bank shows a payment of each. */
const unlessPaidApart =
  (doubt: Doubt): Doubt =>
  async (tx, piece) => {
    const asked = await doubt(tx, piece);
    const others = asked.flatMap(({ about = [] }) => about);
    return others.length > 0 && (await arePaidApart(tx, [piece.id, ...others])) ? [] : asked;
  };

/** What a closing counts already: what was given back, or money that came before it. Also of pieces that were approved. */
export const countedPaymentQuestions: Doubt = async (tx, piece) => {
  const refund = netRefundQuestion(piece, await findNetRefund(tx, piece));
  if (refund.length > 0) return refund;
  const misplaced = misplacedQuestion(piece, await findMisplacedPayouts(tx, piece));
  return misplaced.length > 0
    ? misplaced
    : toldPayoutQuestion(piece, await findToldPayouts(tx, piece));
};

/** By the question that asks so, the likeliest first. */
export const doubts = new Map<PieceBlockingCode, Doubt>([
  ["duplicate_suspect", async (tx, piece) => duplicateQuestion(piece, await findTwins(tx, piece))],
  [
    "number_used_twice",
    unlessPaidApart(async (tx, piece) => otherTotalQuestion(await findOtherTotal(tx, piece))),
  ],
  [
    "bills_listed",
    unlessPaidApart(async (tx, piece) => listQuestion(piece, await findListedBills(tx, piece))),
  ],
  ["fees_withheld", feeQuestions],
  [
    "list_booked",
    unlessPaidApart(async (tx, piece) =>
      bookedListQuestion(piece, await findBookedList(tx, piece)),
    ),
  ],
  ["bill_expected", awaitedQuestions],
  ["fuel_in_mileage", fuelQuestions],
  ["sales_told_twice", toldTwiceQuestions],
  [
    "payment_counted",
    async (tx, piece) => {
      const asked = await countedPaymentQuestions(tx, piece);
      if (asked.length > 0) return asked;
      return categoryPaymentQuestion(piece, await findCategoryPayments(tx, piece));
    },
  ],
  ["payout_billed", async (tx, piece) => billedPayoutQuestion(await findBilledPayouts(tx, piece))],
  ["invoices_counted", countedQuestions],
]);

/** Given a piece that is new, or was put right: what in the books tells of the same? */
export async function doubleQuestions(tx: Transaction, piece: Piece): Promise<readonly Raised[]> {
  for (const doubt of doubts.values()) {
    const open = unanswered(await doubt(tx, piece), piece);
    if (open.length > 0) return open;
  }
  return [];
}
