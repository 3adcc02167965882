/*
 * Plays an owner who keeps the books of an invented business, to see what becomes of each payout.
 * On each day that papers are handed in, `keepBooks` adds the new pieces, then goes through the
 * payouts that are told but not yet settled and asks for proposals. `outcomeOf` reads the first
 * proposal, and where the owner is asked, `linesOf` gives the true lines instead. Each settled
 * payout lowers what is open and joins `told`, from which `payerKnown` draws for the next, so the
 * order of payouts matters.
 */
import { nothingKnown, type PayablePiece } from "../../platform/accounting/proposals/known";
import { isDoubtful, type Proposal } from "../../platform/accounting/proposals/proposal";
import {
  afterPayments,
  proposedFor,
} from "../../platform/accounting/reconciliation/proposed-payments";
import { type Day, endOfMonth } from "../../platform/accounting/records/days";
import {
  add,
  type Cents,
  noCents,
  toCents,
  toEuros,
} from "../../platform/accounting/records/money";
import type { Business, Parts, Payout } from "./business";
import { payerKnown, type Told } from "./payer-known";
import { weekday } from "./rhythms";

/** What became of a payout whose first proposal was taken. */
export interface Outcome {
  readonly payout: Payout;
  /**
   * Undefined where nothing was proposed up to the last day.
   */
  readonly proposed: Proposal | undefined;
  /** By the proposal, though the owner may have known better. */
  readonly parts: Parts;
  /**
   * What the proposal took as fee, or, if the owner was asked, what was really kept.
   */
  readonly fee: Cents;
  /** Doubtful, or the first one of its payer: the owner looked at it, and told it rightly. */
  readonly isAsked: boolean;
}

export interface Kept {
  readonly outcomes: readonly Outcome[];
  /**
   * As they stand after all payments.
   */
  readonly pieces: ReadonlyMap<string, PayablePiece>;
}

/**
 * By the quarter only months divisible by three count: 31 March does, 30 April doesn't.
 */
function isHandedIn({ handsIn }: Business, day: Day) {
  if (handsIn === "each week") return weekday(day) === 1;
  return day === endOfMonth(day) && (handsIn === "each month" || Number(day.slice(5, 7)) % 3 === 0);
}

/** Hands in the papers of half a year, and takes the first proposal for each payout that isn't asked about. */
export function keepBooks(business: Business): Kept {
  const pieces = new Map<string, PayablePiece>();
  const outcomes = new Map<string, Outcome>();
  const told: Told[] = [];
  // Papers are handed in on the last day too, whatever the rhythm, so that no payout is left
  // waiting.
  const last = business.days.at(-1) ?? "";
  const pay = (id: string, label: string, amount: number) => {
    const piece = pieces.get(id);
    // A payment for a paper that isn't handed in yet is passed over.
    if (piece) pieces.set(id, afterPayments(piece, [{ label, amount }]));
  };
  for (const day of business.days.filter((one) => isHandedIn(business, one) || one === last)) {
    for (const piece of business.pieces) {
      // A piece already there must stay, or its payments would be lost to the fresh copy.
      if (piece.date <= day && !pieces.has(piece.id)) pieces.set(piece.id, piece);
    }
    const movements = business.payouts.filter((one) => one.told <= day);
    const waiting = movements.filter(({ id }) => !outcomes.has(id));
    const debits = business.debits.filter((one) => one.told <= day);
    for (const payout of waiting) {
      const { id, date, label } = payout;
      // Bills debited up to this payout's date are paid first, so that they aren't offered as open
      // for its fee.
      for (const { bill, told } of debits) {
        if (told <= date) pay(bill, "PRLV", pieces.get(bill)?.open ?? 0);
      }
      const amount = toEuros(payout.amount);
      // Read anew for each payout, since the one before may have paid some of these.
      const open = [...pieces.values()].filter((piece) => piece.open > 0);
      const payer = payerKnown(payout, {
        told,
        movements,
        pieces: [...pieces.values()],
        debited: new Set(debits.map(({ bill }) => bill)),
      });
      // Payouts settled earlier in this loop are left out; the present one is still among them.
      const others = waiting.flatMap((one) =>
        outcomes.has(one.id)
          ? []
          : [{ ...one, amount: toEuros(one.amount), place: "", bank: null, waits: false }],
      );
      const [proposed] = proposedFor(
        { ...nothingKnown, pieces: open, payer, movements: others },
        { id, label, amount, operation_date: date },
      );
      const isAsked = proposed !== undefined && (proposed.isFirst === true || isDoubtful(proposed));
      // The owner can tell a payout rightly only once all its closings are handed in. One of 31
      // March that holds sales of the closing "2025-04-06|till" waits for the papers of 30 April.
      const isThere = !isAsked || [...payout.parts.keys()].every((one) => pieces.has(one));
      // More papers may come.
      if ((!proposed || !isThere) && day !== last) continue;
      const taken = outcomeOf(payout, proposed);
      const outcome = isAsked ? { ...taken, isAsked, fee: payout.kept } : taken;
      outcomes.set(id, outcome);
      // If asked, the books are paid by the truth and `told` learns the true parts, while the
      // outcome keeps the proposal's parts to be judged by.
      const lines = isAsked ? linesOf(payout, open) : (proposed?.lines ?? []);
      for (const { choice, amount } of lines) pay(choice, label, amount);
      told.push(isAsked ? { ...outcome, parts: payout.parts } : outcome);
    }
  }
  return { outcomes: [...outcomes.values()], pieces };
}

/** As its owner tells it who looks at it. */
function linesOf({ payer, parts, kept }: Payout, open: readonly PayablePiece[]) {
  // The first open bill of the biller is taken; without one, the kept fee is paid to no piece.
  const bill = open.find(({ party, sign }) => sign < 0 && party === payer.biller);
  return [
    ...[...parts].map(([choice, amount]) => ({ choice, amount: toEuros(amount) })),
    ...(bill && kept > 0 ? [{ choice: bill.id, amount: toEuros(kept) }] : []),
  ];
}

/**
 * Lines with an empty choice or a bill count as fee, the others as sales: 100 for a closing and
 * -1.50 for a bill give a part of 10,000 cents and a fee of 150. Without a proposal there are no
 * parts and the fee is zero.
 */
function outcomeOf(payout: Payout, proposed: Proposal | undefined): Outcome {
  const lines = proposed?.lines ?? [];
  const sales = lines.filter(({ choice }) => choice !== "" && !choice.startsWith("bill "));
  const fees = lines.filter((line) => !sales.includes(line));
  return {
    payout,
    proposed,
    isAsked: false,
    parts: new Map(sales.map(({ choice, amount }) => [choice, toCents(amount)])),
    fee: add(noCents, ...fees.map(({ amount }) => toCents(Math.abs(amount)))),
  };
}
