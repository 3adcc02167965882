import type { Reader } from "../core/database";
import { convert, takesOff } from "../pieces/amount-lines";
import type { Piece } from "../pieces/facts";
import { readPrinted } from "../pieces/read-facts";
import { add, negate, subtract } from "../records/money";
import { depositsLeft } from "./open";
import { findEarlyPayments, paymentsOf } from "./paid";
import { invoiceData, onlyPaid, ownData, type TakenOff } from "./taken-off";

/** Of a sum: rates differ by less from an order to its delivery. */
const MOST_DRIFT = 0.1;

/**
 * The deposit of an invoice in dollars. Paid on a pro-forma it is a payment, which the bank tells in both currencies.
 * With a bill of its own it comes off at that one's rate: else some euros would stay on 4091 for good.
 */
export async function takenOffAbroad(
  tx: Reader,
  piece: Piece,
  currency: string,
): Promise<TakenOff | undefined> {
  const own = await ownData(tx, piece);
  const printed = readPrinted(piece.nature, own);
  if (printed.kind !== "invoice" || printed.total === undefined) return undefined;
  const [taken, another] = printed.lines.filter(takesOff);
  if (!taken || another) return undefined;
  const { has_taxes } = Object(own.montants);
  const sold = printed.lines.filter((line) => line !== taken);
  const price = negate(add(taken.net, taken.vat));

  const payments = paymentsOf(price, await findEarlyPayments(tx, piece), currency);
  const isTold =
    piece.answers.deposit_invoiced?.answer === onlyPaid && payments.some(({ isOwn }) => isOwn);
  const [deposit, other] = (await depositsLeft(tx, piece)).values();
  if (isTold || (!deposit && payments.length > 0)) {
    const data = invoiceData(sold, has_taxes, add(printed.total, price));
    return { answer: onlyPaid, payments: payments.map(({ id }) => id), data };
  }
  const rate = Number(own.booking_rate);
  const worth = deposit && rate ? convert(deposit, 1 / rate) : price;
  const drift = subtract(worth, price);
  if (other || drift === 0 || Math.abs(drift) > price * MOST_DRIFT) return undefined;
  const [first, ...rest] = sold;
  const lines = [
    ...(first ? [{ ...first, net: add(first.net, drift) }] : []),
    ...rest,
    { ...taken, net: negate(worth) },
  ];
  return { answer: "billed", payments: [], data: invoiceData(lines, has_taxes, printed.total) };
}
