import { type Day, daysBetween } from "./days";
import { abs, type Cents, negate, toCents } from "./money";

/** What payments go by in a piece. */
export interface Payable {
  /** Side of the money that settles what is open: above zero for what comes in, 0 where any does. */
  readonly sign: number;
  readonly open: number;
  /** What was paid of it, and may come back. */
  readonly paid: number;
}

/** Money the other way gives back what was paid: with nothing paid, it belongs to something else. */
export function effectOf(
  { sign, paid }: Pick<Payable, "sign" | "paid">,
  moved: number,
): "payment" | "refund" | undefined {
  if (sign * moved >= 0) return "payment";
  return paid > 0 ? "refund" : undefined;
}

/** "Clients de passage", "Clientèle du marché", in any case. */
export const tillNames = "^\\s*client(s|[eè]le)?(?!\\p{L})";
const tillName = new RegExp(tillNames, "iu");

/** "Clients de passage", "Clients du restaurant": who paid at the till is nobody's debtor. */
export const isOfTill = (party: string | null | undefined) => tillName.test(party ?? "");

interface Priced extends Pick<Payable, "sign"> {
  readonly date: Day | null;
  readonly due: Day | null;
  readonly party: string | null | undefined;
}

/** A customer pays when it is told. What was bought, or sold at the till, was mostly paid at once. */
export const isPaidAtOnce = ({ sign, date, due, party }: Priced) =>
  sign < 0 || (date !== null && due !== null && due <= date) || isOfTill(party);

interface Fit {
  readonly piece: Payable & { readonly date: Day | null };
  readonly movement: { readonly amount: number; readonly date: Day | null };
  /** It pays somebody else, whatever its sum. */
  readonly isStrangers?: boolean;
}

/**
 * Payments before refunds, then what comes nearest to the amount, then to the day. Each is looked at once:
 * large books offer thousands.
 */
export function sortedByFit<One>(all: readonly One[], fitOf: (one: One) => Fit): One[] {
  return all
    .map((one) => ({ one, ranks: ranksOf(fitOf(one)) }))
    .sort(({ ranks: first }, { ranks: second }) => {
      const index = first.findIndex((rank, place) => rank !== second[place]);
      return (first[index] ?? 0) - (second[index] ?? 0);
    })
    .map(({ one }) => one);
}

function ranksOf({ piece, movement, isStrangers }: Fit): readonly number[] {
  const isPayment = effectOf(piece, movement.amount) === "payment";
  const expected = isPayment ? piece.open : piece.paid;
  const isKnown = piece.date && movement.date;
  return [
    isPayment ? 0 : 1,
    // What is paid already is rarely paid twice.
    expected > 0 ? 0 : 1,
    isStrangers
      ? Number.MAX_SAFE_INTEGER
      : Math.abs(toCents(Math.abs(movement.amount)) - toCents(expected)),
    isKnown ? Math.abs(daysBetween(piece.date, movement.date)) : Number.MAX_SAFE_INTEGER,
  ];
}

/** Whether as much was paid before, once or more: the next instalment of a piece. Cents may not divide. */
export function isRepeated(amount: Cents, paid: Cents): boolean {
  const times = Math.round(paid / Math.abs(amount));
  return times > 0 && Math.abs(paid - times * Math.abs(amount)) <= times;
}

/** A part of a movement. */
export interface Part {
  readonly amount: Cents;
  /** Its piece asks for money of the other side. */
  readonly isAgainst: boolean;
  /** Tells where money went, unlike a fee or a rounding. */
  readonly isPurpose: boolean;
}

/** A fee is a cost, whichever sign it is told with: it was taken off money that came in, and added to what went out. */
export const feeOn = (moved: number, fee: Cents): Cents =>
  moved > 0 ? negate(abs(fee)) : abs(fee);

/** What runs against a movement is taken off the rest, as a credit note is; alone, it is a refund. */
export const isTakenOff = (part: Part, parts: readonly Part[]) =>
  part.isAgainst && parts.some(({ isAgainst, isPurpose }) => isPurpose && !isAgainst);

export const sumOfParts = (parts: readonly Part[]) =>
  parts.reduce(
    (sum, part) => sum + (isTakenOff(part, parts) ? negate(part.amount) : part.amount),
    0,
  ) as Cents;
