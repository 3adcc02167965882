import { type Day, daysBetween, endOfMonth } from "./days";
import { add, type Cents, subtract } from "./money";
import { plainName, withoutAccents } from "./names";
import { commonWords, namedBy } from "./settling";

/** What the books say of who sent money: `payer_known` in the database. */
export interface Payer {
  readonly told: "takings" | "other" | null;
  /** What the closing says of itself that counted his last payment. */
  readonly last_closing: string | null;
  /** Who bills fees or commissions. */
  readonly billers: readonly string[];
  /** Who else sends money, as the bank words it. */
  readonly others: readonly string[];
}

export const unknownPayer: Payer = { told: null, last_closing: null, billers: [], others: [] };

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

/** The same as below, known from the books or from the bank: which closing counts these sales needs no question. */
export function isKnownToPayOut(label: string, { told, billers }: Payer): boolean {
  if (told) return told === "takings";
  return (
    isRemittance(label) ||
    billers.some((thirdParty) => namedBy(label, { thirdParty }) !== undefined)
  );
}

/**
 * Whether money comes from who pays out sales that a till or a platform counts. What the owner said of his last
 * payment weighs most.
 */
export const paysOutTakings = (label: string, payer: Payer): boolean =>
  isKnownToPayOut(label, payer) || (!payer.told && says(label, services));

/** Sales that a till or a platform added up: of a day, a week or a month, whose last day it bears. */
export interface Closing {
  readonly id: string;
  readonly date: Day | null;
  readonly open: Cents;
  /** Its number, its description and its file: `closing_says` in the database. */
  readonly says?: string | null | undefined;
}

interface Payout {
  readonly amount: Cents;
  readonly date: Day;
}

/** They tell no closing from others, nor who paid. */
const usualWords = new Set(
  `vente ventes recette recettes releve releves recap recapitulatif journal rapport cloture etat total mensuel
  mensuelle mois semaine jour journee client clients clientele passage paiement paiements payments virement vir
  versement versements encaissement encaissements remise remises cb carte cartes especes cheque cheques bancaire
  bancaires paye payee payes payees regle reglee regles reglees verse versee verses versees sepa solde frais
  commission commissions ref scan photo img image document pdf jpg jpeg png csv de du en et la le au janvier fevrier
  mars avril mai juin juillet aout septembre octobre novembre decembre`.split(/\s+/),
);

const signsOf = (text: string | null | undefined) =>
  plainName((text ?? "").replaceAll(".", " "))
    .split(" ")
    .filter((word) => /^(z|\p{L}{2,})$/u.test(word))
    .filter((word) => !usualWords.has(word) && !commonWords.has(word));

/** Closings of one till, one web shop or one platform. */
export interface Series<One> {
  readonly closings: readonly One[];
  /** It bears his name, or he paid it before. */
  readonly isHis: boolean;
  /** Whose money this is likely not: others are known to be paid out by him, or these by somebody else. */
  readonly isOthers: boolean;
}

/** Whether a closing bears the name of who sent money. */
export const isNamedBy = (label: string, says: string | null | undefined) => {
  const signs = signsOf(says);
  return signsOf(label).some((sign) => signs.includes(sign));
};

/**
 * Who has a till, a web shop and a platform gets their takings from several services. Each one pays what bears his
 * name; else what he paid the last time, unless it bears another one's, or what bears nobody's.
 */
export function seriesFor<One extends Pick<Closing, "says">>(
  label: string,
  { last_closing, billers, others }: Payer,
  closings: readonly One[],
): readonly Series<One>[] {
  const all: { readonly closings: One[]; readonly signs: Set<string> }[] = [];
  for (const closing of closings) {
    const signs = signsOf(closing.says);
    const own = all.find((one) =>
      signs.length > 0 ? signs.some((sign) => one.signs.has(sign)) : one.signs.size === 0,
    );
    if (!own) all.push({ closings: [closing], signs: new Set(signs) });
    else {
      own.closings.push(closing);
      for (const sign of signs) own.signs.add(sign);
    }
  }
  const saying = (text: string | null) => {
    const signs = signsOf(text);
    return all.filter((one) => signs.some((sign) => one.signs.has(sign)));
  };
  const paidByOthers = new Set(others.flatMap(saying));
  const free = all.filter((one) => !paidByOthers.has(one));
  const billed = new Set(billers.flatMap(saying));
  const nobodys = free.filter((one) => !billed.has(one));
  const before = saying(last_closing).filter((one) => free.includes(one));
  // The last closing bore his name: that of this month is still to come.
  const isAwaited = before.length === 0 && isNamedBy(label, last_closing);
  const unnamed = isAwaited ? [] : [...before, ...(nobodys.length > 0 ? nobodys : free)];
  const named = saying(label);
  const his = named.length > 0 ? named : before;
  const likely = new Set(named.length > 0 ? named : unnamed);
  const inOrder = new Set([...likely, ...all]);
  return [...inOrder].map((one) => ({
    closings: one.closings,
    isHis: his.includes(one),
    isOthers: !likely.has(one),
  }));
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
 * the likeliest. Where they hold less than was paid out, it is what the one that counts this day has left.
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
  // That of the whole month comes after most of its payouts; those of single days count nothing of before.
  const isDaily = told.some((one) =>
    told.some((other) => one.days < other.days && other.days - one.days < 7),
  );
  const later = told
    .filter(({ days, closing }) => days < 0 && !isDaily && (closing.date ?? "") <= endOfMonth(date))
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
  const isLess = sumOf(likely) < amount;
  return filledUp(isLess ? likely.filter((one) => (one.date ?? "") >= date) : likely, amount);
}

/** A way to count a payout, by the closings of one series. */
interface WayToCount<One extends Closing> extends Omit<Series<One>, "closings"> {
  readonly shares: readonly ClosingShare<One>[];
  /** They have less left than was paid out. */
  readonly isPart: boolean;
}

/** The same among the closings of several: one way for each who may count it, the likeliest first. */
export function waysToCount<One extends Closing>(
  { label, payer, ...payout }: Payout & { readonly label: string; readonly payer: Payer },
  closings: readonly One[],
): readonly WayToCount<One>[] {
  const rank = ({ isHis, isOthers, isPart, shares }: WayToCount<One>) =>
    (isOthers ? 8 : 0) +
    (isPart ? 4 : 0) +
    (isHis ? 0 : 2) +
    (shares.every(({ closing, amount }) => closing.open === amount) ? 0 : 1);
  const ways = seriesFor(label, payer, closings)
    .map(({ closings: own, ...whose }) => {
      const shares = closingsFor(payout, own);
      const isPart = add(...shares.map(({ amount }) => amount)) < payout.amount;
      return { ...whose, isPart, shares };
    })
    .filter(({ isOthers, isPart, shares }) => shares.length > 0 && !(isOthers && isPart))
    .toSorted((one, other) => rank(one) - rank(other));
  return ways.filter(({ isPart }) => !isPart || ways[0]?.isPart);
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
