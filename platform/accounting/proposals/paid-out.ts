import { isNamedBy, isOfTreasury, namesPerson, saysAdvance } from "../records/bank-texts";
import { toCents, total } from "../records/money";
import { isOfTill } from "../records/settling";
import { isKnownToPayOut, meansBy } from "../records/takings";
import { proposeOrders } from "./card-orders";
import { closingsOfDay, proposeClosings } from "./closings";
import { isBilled, isFormerDebt, type Known, type Movement } from "./known";
import { proposeLessFee } from "./less-fee";
import { type Likely, likelyFor } from "./likely";
import { choicesOf, isDoubtful, type Proposal } from "./proposal";

const isSameSale = (one: Proposal, other: Proposal) =>
  one.lines.some(({ choice }) => choice && other.lines.some((line) => line.choice === choice));

/**
 * Sales for which a service, a platform or the bank's terminal sent the money: invoices that were paid by card, closings
 * that count what was sold, and one sale less its fee. Each sale is told once, and none that stands among `together`.
 */
export function proposePaidOut(likely: Likely, together: readonly Proposal[]) {
  const { movement, payable, payer, isTakings } = likely;
  const isApart = (one: Proposal) => !together.some((other) => isSameSale(one, other));
  const ofDay = closingsOfDay(likely);
  const isOfCustomer =
    isOfTreasury(movement.label) ||
    namesPerson(movement.label) ||
    // Who owes an invoice himself pays none of others.
    (!isTakings && payable.some((one) => one.isNamed && isBilled(one)));
  /** Its day is told, and what was sold then holds all of it: nothing else was paid by these cards. */
  const isHeldByDay =
    ofDay.length > 0 && total(ofDay.map(({ open }) => open)) >= toCents(movement.amount);
  const orders = (isOfCustomer || isHeldByDay ? [] : proposeOrders(likely)).filter(isApart);
  const ordered = choicesOf(orders);
  const lessFee = (isOfCustomer ? [] : proposeLessFee(likely, ofDay)).filter(
    ({ lines }) => !ordered.has(lines[0]?.choice ?? ""),
  );
  const isKnownPayer = isKnownToPayOut(movement.label, payer);
  /** "VIR SUMUP PAYMENTS" for "SumUp, ventes de mars". */
  const isNamed = ({ lines }: Proposal) =>
    payable.some(
      ({ id, says }) =>
        lines.some(({ choice }) => choice === id) && isNamedBy(movement.label, says),
    );
  /** Beside what he owed when the books began: that alone would leave the rest of his money to nobody. */
  const isBesideDebt = ({ lines }: Proposal) =>
    payable.some(
      (one) => one.isNamed && isFormerDebt(one) && lines.some(({ choice }) => choice === one.id),
    );
  /** Other cards of that closing were paid out already, and left just this. */
  const isRest = ({ lines }: Proposal) =>
    lines.length === 1 &&
    payable.some(({ id, isExact, paid }) => id === lines[0]?.choice && isExact && paid > 0);
  const counting = (isTakings ? proposeClosings(likely, ofDay) : [])
    // A service that is new here may pay out another shop's sales than the till's, unless they come to its amount.
    .filter(
      (one) =>
        isKnownPayer ||
        isNamed(one) ||
        isBesideDebt(one) ||
        isRest(one) ||
        one.state === "sure" ||
        one.lines.some(({ kind }) => kind === "FEE"),
    )
    // Told more exactly by what went back or was billed, it keeps its place.
    .map((one) => lessFee.find((other) => isSameSale(one, other)) ?? one)
    .filter(isApart);
  // Others' alone stand beside the question where the money comes from: his own is missing, or told already.
  const closings = counting.every((one) => isDoubtful(one) && !isBesideDebt(one))
    ? []
    : [...new Set(counting)];
  /** A closing that this money would only be a part of says less than invoices that come to it, unless he paid such before. */
  const isPart =
    payer.told !== "takings" &&
    payable.some(({ id, open }) =>
      closings[0]?.lines.some(({ choice, amount }) => choice === id && amount < open),
    );
  const isOne = ({ lines }: Proposal) => lines.length === 1;
  const several = orders.filter((one) => !isOne(one));
  const isOfDay = ({ state }: Proposal) => ofDay.length > 0 && (state === "sure" || isHeldByDay);
  const awaited = closings.filter((one) => isOfDay(one) || isRest(one));
  const counted = closings.filter((one) => !awaited.includes(one));
  /** Closings and invoices in a row. */
  const [likeliest, ...others] = isPart ? [...several, ...counted] : [...counted, ...several];
  return {
    all: [...orders, ...lessFee, ...closings],
    ofDay,
    /** "REMISE CB DU 10/09": the closing of that day has this sum. An invoice of this price may wait for a transfer. */
    awaited,
    /** The oldest of the invoices that have just this price. */
    order: orders.filter(isOne),
    closings,
    likeliest: likeliest ? [likeliest] : [],
    others,
    lessFee: lessFee.filter((one) => !closings.includes(one)),
    /** An invoice that was paid by card. */
    isInvoiced: [...orders, ...lessFee].some(({ lines }) =>
      payable.some(({ id, party }) => id === lines[0]?.choice && !isOfTill(party)),
    ),
  };
}

export type PaidOut = ReturnType<typeof proposePaidOut>;

/** Closings that money from somebody unknown may be a part of, beside what was proposed for it. */
export function closingsBeside(
  known: Known,
  movement: Movement,
  proposed: readonly Proposal[] = [],
): readonly Proposal[] | "above" {
  const { payer } = known;
  // Who kept a fee of invoices is no customer, nor is an insurer: he may pay for a closing next.
  const isCustomer =
    payer.told === "other" && payer.kept === null && meansBy(movement.label, payer) !== "insurer";
  if (isCustomer || movement.amount <= 0 || saysAdvance(movement.label)) return [];
  const told = choicesOf(proposed);
  const found = proposeClosings(likelyFor(known, movement));
  const others = found.filter(
    ({ lines }) => !lines.some(({ choice }) => choice && told.has(choice)),
  );
  return found.length > 0 && others.length === 0 ? "above" : others;
}
