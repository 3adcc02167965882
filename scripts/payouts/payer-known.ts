/*
 * Sums up what a made-up company's books already show about one payer at the date of a payout.
 * payerKnown sifts the explained payouts, the bank movements and the pieces, and condenses them
 * into one Payer: the closing he paid last, the share he keeps and how his bills compare with his
 * payouts. The explained payouts must come oldest first, because the last of them counts as the
 * latest.
 */
import type { PayablePiece } from "../../platform/accounting/proposals/known";
import { namedBy } from "../../platform/accounting/records/bank-texts";
import { addDays } from "../../platform/accounting/records/days";
import { add, type Cents, toCents, toEuros } from "../../platform/accounting/records/money";
import type { Payer } from "../../platform/accounting/records/takings";
import type { Parts, Payout } from "./business";

/** A payout that was explained. */
export interface Told {
  readonly payout: Payout;
  readonly parts: Parts;
  readonly fee: Cents;
}

interface Books {
  readonly told: readonly Told[];
  readonly movements: readonly Payout[];
  readonly pieces: readonly PayablePiece[];
  /** Bills that were debited. */
  readonly debited: ReadonlySet<string>;
}

/**
 * Leaves the words that stay the same from one payout to the next: "VIR CARTEO PAYOUT 4711"
 * becomes "carteo payout".
 */
const wordsOf = (label: string) =>
  label
    .toLowerCase()
    .replace(/\S*\d\S*|\b(vir|sepa|versement)\b/g, " ")
    .replace(/\s+/g, " ")
    .trim();

const feesRemembered = 8;

/** As `payer_known` tells it of a company's database. */
export function payerKnown(
  { payer, date, label }: Payout,
  { told, movements, pieces, debited }: Books,
): Payer {
  // Payers are compared as objects, so an equal copy would not match.
  const own = told.filter((one) => one.payout.payer === payer && one.parts.size > 0);
  const last = own.at(-1);
  const lastClosing = pieces.find(({ id }) => last?.parts.has(id));
  const near = movements.filter(
    (one) => one.payer !== payer && one.date >= addDays(date, -62) && one.date <= addDays(date, 62),
  );
  const bills = pieces.filter(({ sign }) => sign < 0);
  /** By all his payouts of the same closings until then: the last of them tells the fees of them all. */
  const shareOf = (one: Told, index: number) => {
    // Payouts that share a closing are pooled: 480 without a fee, then 490 with 30, give 30 / (30
    // + 970) = 0.03.
    const together = own
      .slice(0, index + 1)
      .filter((other) => [...other.parts.keys()].some((id) => one.parts.has(id)));
    const fees = add(...together.map(({ fee }) => fee));
    return fees / add(fees, ...together.map(({ payout }) => payout.amount));
  };
  // The index is noted before the filter, since shareOf needs the place within own.
  const shares = own
    .flatMap((one, index) => (one.fee > 0 ? [{ one, index }] : []))
    .slice(-feesRemembered)
    .map(({ one, index }) => shareOf(one, index));
  // What he keeps is the lower median, of four shares the second smallest, or null without any.
  return {
    told: last ? "takings" : null,
    last_closing: lastClosing?.says ?? null,
    billers: [...new Set(bills.map(({ party }) => party ?? ""))],
    others: [...new Set(near.map(({ label }) => wordsOf(label)))],
    kept: shares.toSorted((a, b) => a - b)[Math.floor((shares.length - 1) / 2)] ?? null,
    debits: bills.some(
      ({ id, party: thirdParty, date: day }) =>
        debited.has(id) &&
        thirdParty === payer.biller &&
        namedBy(label, { thirdParty }) !== undefined &&
        (day ?? "") >= addDays(date, -100),
    ),
    billed: bills.flatMap((bill) => {
      const day = bill.date ?? "";
      if (day < addDays(date, -100) || day > addDays(date, 31)) return [];
      const paid = movements.filter(
        (one) =>
          one.payer === payer && one.date >= addDays(day, -27) && one.date <= addDays(day, 4),
      );
      // A bill of 30 beside payouts of 970 gives 0.03; without any payouts near it, the bill is
      // left out.
      const sum = toEuros(add(...paid.map(({ amount }) => amount)));
      const amount = toEuros(toCents(bill.open + bill.paid));
      return sum > 0 ? [{ name: bill.party ?? "", share: amount / (amount + sum) }] : [];
    }),
  };
}
