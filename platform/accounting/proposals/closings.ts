import { isNamedBy, isRemittance, namedBy } from "../records/bank-texts";
import { add, type Cents, noCents, subtract, toCents, toEuros, total } from "../records/money";
import { isOfTill } from "../records/settling";
import { isUsualFee, meansBy, usualFee } from "../records/takings";
import { inEuros, inFewWords, joined } from "../records/texts";
import { waysToCount } from "../records/till-reports";
import { distance, isFormerDebt, type PayablePiece, pieceName } from "./known";
import type { LikelyPieces } from "./likely-pieces";
import { billedFee, feeLine, type Proposal, wholePieceLine } from "./proposal";

/** "REMISE CB 24/11" */
const saysDay = (text: string, date: string | null) =>
  date !== null && new RegExp(`\\b${date.slice(8)}[/.-]?${date.slice(5, 7)}`).test(text);

/** Closings of the day that is told apart. Card services write the day on which they pay. */
export const closingsOfDay = ({ movement, payable, isTakings }: LikelyPieces) =>
  payable.filter(
    ({ party, date }) =>
      isTakings && isRemittance(movement.label) && isOfTill(party) && saysDay(movement.label, date),
  );

type Ways = ReturnType<typeof waysToCount<PayableClosing>>;
type PayableClosing = Omit<PayablePiece, "open"> & {
  readonly piece: PayablePiece;
  readonly open: Cents;
};

const isWhole = ([way]: Ways) =>
  way?.shares.every(({ closing, amount }) => closing.open === amount) === true;

/** What a customer got back was paid out first, though the closing no longer tells it. */
function withRefund(ways: Ways, refunded: Cents): Ways | undefined {
  const [way] = ways;
  const [first, ...others] = way?.shares ?? [];
  return way && first && isWhole(ways)
    ? [{ ...way, shares: [{ ...first, amount: add(first.amount, refunded) }, ...others] }]
    : undefined;
}

/** The closing of a till or a platform that counts what was paid out, or those of several days, for each of them. */
export function proposeClosings(
  likely: LikelyPieces,
  ofDay: readonly PayablePiece[] = [],
): readonly Proposal[] {
  const { movement, moved, open, payable, closings, named, payer, refunded, isTakings, isExact } =
    likely;
  const { amount, label, operation_date: date } = movement;
  if (amount <= 0 || !date) return [];
  const kept = billedShare(likely);
  const told = open
    .filter((one) => one.sign < 0 && named.has(one) && distance(one.date, date) <= 31)
    .map((one) => toCents(one.open));
  const invoices = besideClosings(likely);
  const invoiced = total(invoices.map((one) => one.open));
  const share = payer.billed.find(({ name }) => namedBy(label, { thirdParty: name }))?.share ?? 0;
  // What was kept of them isn't what is kept of the closings.
  const ofInvoices = Math.round(invoiced * (1 - share)) as Cents;
  const gross = subtract(add(toCents(moved), kept?.fee ?? noCents), kept ? invoiced : ofInvoices);
  const isGross = kept !== undefined || payer.debits;
  const waysFor = (amount: Cents) =>
    waysToCount(
      {
        amount,
        date,
        label,
        payer,
        isGross,
        // A week whose commission was more than its sales is taken off the next one.
        billed: isGross ? [] : [...told, ...(told.length > 1 ? [total(told)] : [])],
        beside: likely.beside,
      },
      (ofDay.length > 0 ? ofDay : closings).map((piece) => ({
        ...piece,
        piece,
        open: toCents(piece.open),
      })),
    );
  const usual = waysFor(gross);
  const ways =
    isWhole(usual) || refunded === 0
      ? usual
      : (withRefund(waysFor(subtract(gross, refunded)), refunded) ?? usual);
  return ways.flatMap(({ shares, isOthers, isPart }): readonly Proposal[] => {
    const [first, ...others] = shares.map(({ closing }) => closing.piece);
    if (!first) return [];
    const fee = subtract(add(invoiced, ...shares.map((one) => one.amount)), toCents(moved));
    const days = shares.flatMap(({ closing }) => closing.date ?? []).toSorted();
    const sold = add(...shares.map(({ closing }) => closing.open));
    const isAll = sold === toCents(moved);
    // Customers with an invoice of their own pay by card too.
    const isSure =
      isTakings && isAll && !isOthers && payable.every((one) => !isExact(one) || one === first);
    // His next payouts go by this one.
    const isFirst = payer.told === null && !isSure;
    const billed = billedFee(fee, kept ? [kept.bill] : open, named);
    return [
      {
        label: [
          others.length > 0 ? joined(first.party, `${shares.length} pièces`) : pieceName(first),
          ...invoices.map(pieceName),
        ].join(" et "),
        description: joined(
          days.map(inFewWords).join(", "),
          inEuros(toEuros(sold)),
          invoiced > 0 &&
            `${inEuros(toEuros(invoiced))} ${invoices.every(isFormerDebt) ? "d’avant" : "de factures"}`,
          isAll && "Montant exact",
          isPart && "Une partie de ce versement",
          fee > 0 &&
            `Moins ${inEuros(toEuros(fee))} de frais${billed.length > 0 ? " facturés" : "\u00a0?"}`,
          isFirst && "Premier versement\u00a0: est-ce bien pour ces ventes\u00a0?",
        ),
        lines: [
          ...invoices.map(wholePieceLine),
          ...shares.map((one) => ({
            kind: "PIECE" as const,
            choice: one.closing.id,
            amount: toEuros(one.amount),
          })),
          ...billed,
          ...(fee > 0 && billed.length === 0 ? [feeLine(toEuros(fee))] : []),
        ],
        isSure,
        isDoubtful: isOthers,
        isFirst,
      },
    ];
  });
}

/**
 * Invoices that the service's own statement tells among its sales, and what it owed by the former books, as far as this
 * payout can hold them.
 */
function besideClosings({ movement, payable, named }: LikelyPieces) {
  let left = movement.amount;
  return payable.filter((piece) => {
    const { party, says, open, date } = piece;
    const isHeld =
      !isOfTill(party) &&
      (isNamedBy(movement.label, says) || (isFormerDebt(piece) && named.has(piece))) &&
      (date ?? "") <= (movement.operation_date ?? "") &&
      open < left;
    if (isHeld) left -= open;
    return isHeld;
  });
}

/**
 * What an issuer of vouchers kept of them, or a platform of its orders, by the bill. Closings don't show it where several
 * have a part of each day's, and what one kept would be awaited from the next.
 */
function billedShare({ movement, open, named, payer, isOfSharedOrders }: LikelyPieces) {
  const { label, amount, operation_date } = movement;
  const isShared = isOfSharedOrders || meansBy(label, payer) === "vouchers";
  if (!isShared || payer.debits) return undefined;
  const paid = toCents(amount);
  const most = usualFee(label, payer);
  const bills = open.filter(
    (one) => one.sign < 0 && named.has(one) && distance(one.date, operation_date) <= 31,
  );
  const isKept = (fee: Cents) => isUsualFee(fee, add(paid, fee), most);
  const whole = bills.find((one) => isKept(toCents(one.open)));
  if (whole) return { bill: whole, fee: toCents(whole.open) };
  // A month's bill is for several payouts, by their share.
  const [bill] = bills;
  const share = payer.billed.find(({ name }) => name === bill?.party)?.share;
  if (!bill || share === undefined) return undefined;
  const fee = Math.round((paid * share) / (1 - share)) as Cents;
  return isKept(fee) ? { bill, fee } : undefined;
}
