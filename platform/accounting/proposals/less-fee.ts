import { isNamedBy, namedBy, signsOf } from "../records/bank-texts";
import { endOfMonth } from "../records/days";
import { toCents } from "../records/money";
import { isOfTill } from "../records/settling";
import { isUsualFee, usualFee } from "../records/takings";
import { inEuros, inFewWords, joined } from "../records/texts";
import { isHeldBack } from "./factored";
import { type PayablePiece, pieceName } from "./known";
import type { Likely } from "./likely";
import type { LikelyPiece } from "./likely-piece";
import { feeLine, type Proposal, stateBy, wholePieceLine } from "./proposal";

/** Whoever pays by card is not named by the transfer that the service makes of it, less its fee. */
export function proposeLessFee(likely: Likely, ofDay: readonly LikelyPiece[]): readonly Proposal[] {
  const { movement, open, payable, payer, isTakings } = likely;
  const { kept } = payer;
  const most = usualFee(movement.label, payer);
  if (movement.amount <= 0) return [];
  const monthsEnd = endOfMonth(movement.operation_date ?? "9999-12-31");
  /** The closing of a month comes after its payouts. */
  const isLater = (piece: LikelyPiece) =>
    !piece.isBefore && isOfTill(piece.party) && (piece.date ?? "") <= monthsEnd;
  /** Platforms pay as a guest comes, and his invoice bears the day on which he leaves. */
  const isAhead = (piece: LikelyPiece) =>
    !piece.isBefore && !isOfTill(piece.party) && piece.apart <= 31;
  const sales = (ofDay.length > 0 ? ofDay : payable)
    .filter(
      (piece) => !piece.isNamed && !piece.is_foreign && !piece.isRestated && !isHeldBack(piece),
    )
    .filter((piece) => piece.isBefore || isLater(piece) || isAhead(piece));
  const against = open.filter(({ sign }) => sign < 0);
  /** Where the bank names nobody, fees are billed by whoever sends no money under his own name. */
  const isUnnamed = ({ category, party: thirdParty }: PayablePiece) =>
    category === "services_bancaires" &&
    signsOf(movement.label).length === 0 &&
    !payer.others.some((label) => namedBy(label, { thirdParty }));
  const found = sales.flatMap((sale): readonly Proposal[] => {
    // A platform tells by name whom it paid back.
    const refunds = against.filter(
      (piece) =>
        piece.isBefore &&
        (isNamedBy(movement.label, piece.says) ||
          (piece.party !== null && piece.party === sale.party)),
    );
    const differs = (fee: number) => Math.abs(fee / sale.open - (kept ?? 0));
    const [likeliest] = [refunds, []].flatMap((taken) => {
      const back = taken.reduce((sum, one) => sum + toCents(one.open), 0);
      const cents = toCents(sale.open) - back - toCents(movement.amount);
      const fee = cents / 100;
      const bills = against.filter((one) => !taken.includes(one));
      // Billed, it counts there already, and the bill is paid by it.
      const bill = bills.find((one) => one.open === fee && (one.isNamed || isUnnamed(one)));
      // A month's bill is for several payouts.
      const monthly = back > 0 ? bills.find((one) => one.isNamed && one.open > fee) : undefined;
      // A platform that brings the customers keeps more, and bills it.
      const isBilled = bill?.isNamed === true;
      // A bill tells the fees of all payouts: the last one leaves just its sum of the closing.
      const sold = bill ? sale.open + sale.paid : sale.open;
      const isTold = isAhead(sale) ? isBilled : bill !== undefined || !isLater(sale);
      // What else is kept of a till's sales goes with those of the other days.
      const isOwn = bill !== undefined || back > 0 || !isTakings || !isOfTill(sale.party);
      // What was paid back too late for this payout comes off the next one.
      const isOfNow = back === 0 || kept === null || differs(fee) <= differs(fee + back / 100);
      const isUsual =
        cents > 0 && isTold && isOwn && (isBilled || isUsualFee(toCents(fee), toCents(sold), most));
      return isUsual && isOfNow ? [{ taken, back: back / 100, fee, bill: bill ?? monthly }] : [];
    });
    if (!likeliest) return [];
    const { taken, back, fee, bill } = likeliest;
    const isFirstFee = bill === undefined && kept === null;
    return [
      {
        label: pieceName(sale),
        description: joined(
          sale.date && inFewWords(sale.date),
          inEuros(sale.open),
          `Moins ${back > 0 ? `${inEuros(back)} d’avoirs et ` : ""}${inEuros(fee)} de frais${bill ? " facturés" : "\u00a0?"}`,
        ),
        lines: [
          ...[sale, ...taken].map(wholePieceLine),
          bill ? { ...wholePieceLine(bill), amount: fee } : feeLine(fee),
        ],
        state: stateBy(bill?.open === fee, isFirstFee && !(isTakings && isOfTill(sale.party))),
      },
    ];
  });
  return found.toSorted(
    (one, other) => Number(other.state === "sure") - Number(one.state === "sure"),
  );
}
