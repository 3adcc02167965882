import { type Day, daysBetween, endOfMonth } from "./days";
import { add, type Cents, subtract } from "./money";
import { withoutAccents } from "./names";
import { namedBy } from "./settling";

/** What the books say of who sent money: `payer_known` in the database. */
export interface Payer {
  readonly told: "takings" | "other" | null;
  /** Who bills fees or commissions. */
  readonly billers: readonly string[];
}

export const unknownPayer: Payer = { told: null, billers: [] };

const says = (text: string, words: RegExp) => words.test(withoutAccents(text).toLowerCase());

/** "REMISE CB 0012", "REMISE DE CHEQUES", "VIR CENTRALE TITRES RESTAURANT": the bank names none of those who paid. */
export const isRemittance = (label: string) =>
  says(
    label,
    /\b(remises?|rem ?(cb|carte|chq)|encaissements? (cb|cartes?)|tpe|(titres?|tickets?|cheques?) (resto?|restaurants?|dejeuner|vacances))\b/,
  );

/** Card services and platforms that send customers. New ones come up each month: those are known by their bills. */
const services =
  /\b(payouts?|payments|paiements|sumup|stripe|i?zettle|paypal|payplug|adyen|mollie|worldline|lyra|square(up)?|smile ?(and )?pay|sunday ?app|american express|amex|edenred|pluxee|sodexo|swile|bimpli|up ?dejeuner|ancv|uber ?eats|deliveroo|just ?eat|too good to go|amazon|cdiscount|ebay|etsy|vinted|leboncoin|fnac|airbnb|booking|abritel|planity|treatwell|shopify)\b/;

/**
 * Whether money comes from who pays out sales that a till or a platform counts. What the owner said of his last
 * payment weighs most.
 */
export function paysOutTakings(label: string, { told, billers }: Payer): boolean {
  if (told) return told === "takings";
  return (
    isRemittance(label) ||
    says(label, services) ||
    billers.some((thirdParty) => namedBy(label, { thirdParty }) !== undefined)
  );
}

/** Sales that a till or a platform added up: of a day, a week or a month, whose last day it bears. */
export interface Closing {
  readonly id: string;
  readonly date: Day | null;
  readonly open: Cents;
}

interface Payout {
  readonly amount: Cents;
  readonly date: Day;
}

export interface ClosingShare<One extends Closing = Closing> {
  readonly closing: One;
  readonly amount: Cents;
}

/** What card services keep of a sale, at most. */
export const isUsualFee = (fee: Cents, sold: Cents) => fee >= 0 && fee <= sold * 0.05;

/** In days, weekends included. */
const slowestPayout = 4;

/**
 * Which closings a payout is for, with what was kept from it: as a whole those of some days in a row, else a part of
 * the likeliest. Nothing where they hold less than was paid out.
 */
export function closingsFor<One extends Closing>(
  { amount, date }: Payout,
  closings: readonly One[],
): readonly ClosingShare<One>[] {
  const told = closings.flatMap((closing) =>
    closing.date && closing.open > 0 ? [{ closing, days: daysBetween(closing.date, date) }] : [],
  );
  const before = told.filter(({ days }) => days >= 0).toSorted((a, b) => a.days - b.days);
  const recent = before.filter(({ days }) => days <= slowestPayout);
  // That of the whole month comes after most of its payouts.
  const later = told
    .filter(({ days, closing }) => days < 0 && (closing.date ?? "") <= endOfMonth(date))
    .toSorted((a, b) => b.days - a.days);
  const likely = [...recent, ...later, ...before.slice(recent.length)].map(closingOf);
  const runs = [
    ...recent.flatMap((_, last) => runsFrom(before.slice(last).map(closingOf))),
    ...later.map((one) => [one.closing]),
  ];
  const whole = runs.find((run) => {
    const sold = sumOf(run);
    return isUsualFee(subtract(sold, amount), sold);
  });
  if (whole) return whole.map((closing) => ({ closing, amount: closing.open }));
  const single = likely.find(({ open }) => open > amount);
  if (single) return [{ closing: single, amount }];
  return sumOf(likely) < amount ? [] : filledUp(likely, amount);
}

const closingOf = <One>({ closing }: { readonly closing: One }) => closing;

const sumOf = (closings: readonly Closing[]) => add(...closings.map(({ open }) => open));

/** Nobody is paid for more days at once. */
const mostDays = 10;

/** The first one, the first two, and so on. */
const runsFrom = <One>(all: readonly One[]) =>
  all.slice(0, mostDays).map((_, index) => all.slice(0, index + 1));

function filledUp<One extends Closing>(
  closings: readonly One[],
  amount: Cents,
): readonly ClosingShare<One>[] {
  let left = amount;
  return closings.flatMap((closing) => {
    const part = Math.min(left, closing.open) as Cents;
    left = subtract(left, part);
    return part > 0 ? [{ closing, amount: part }] : [];
  });
}
