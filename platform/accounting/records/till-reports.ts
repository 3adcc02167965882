import {
  isNamedBy,
  isOfService,
  isOfTerminal,
  type Means,
  meansOf,
  saysOrder,
  signsOf,
  withoutTerminal,
} from "./bank-texts";
import { addDays, type Day, daysBetween, endOfMonth, isDay, later } from "./days";
import { add, type Cents, noCents, subtract, toCents, toEuros, total } from "./money";
import { isUsualFee, meansBy, type Payer, type ToldMeans, unknownPayer, usualFee } from "./takings";

/** Sales that a till or a platform added up: of a day, a week or a month, whose last day it bears. */
export interface TillReport {
  readonly id: string;
  readonly date: Day | null;
  readonly open: Cents;
  /** Its number and its description: `closing_says` in the database. */
  readonly says?: string | null | undefined;
  readonly means?: ToldMeans | null | undefined;
  /** It adds up what was paid, whenever that was sold. */
  readonly is_of_payments?: boolean | null | undefined;
  /** Its customers may have paid weeks before. */
  readonly isAhead?: boolean;
  /** It counts the very day of which this money is. */
  readonly isOfDay?: boolean;
}

interface Payout {
  readonly amount: Cents;
  readonly date: Day;
  readonly label?: string;
  readonly payer?: Payer;
  /** With what a bill says was kept of it: nothing else was. */
  readonly isGross?: boolean;
  /** What his open bills come to, each of which may tell what was kept of it. */
  readonly billed?: readonly Cents[];
  /** His others of that day, as far as nothing explains them yet. */
  readonly beside?: readonly Cents[];
}

interface Asked {
  readonly open: Cents;
  readonly means?: ToldMeans | null | undefined;
}

/** What a payment leaves of one, as the next one finds it. */
export const lessPayment = <One extends TillReport>(
  report: One,
  amount: Cents,
  payer: Pick<ToldMeans["payouts"][number], "label" | "means">,
): One => ({
  ...report,
  open: subtract(report.open, amount),
  means: report.means && {
    ...report.means,
    payouts: [...report.means.payouts, { ...payer, amount: toEuros(amount) }],
  },
});

/** A closing as whoever sends such money sees it: its cards, its vouchers or its cheques are open. */
export function forPayer<One extends Asked>(
  label: string,
  closing: One,
  means: Means = meansOf(label),
): One {
  const { open, means: told } = closing;
  if (!told) return closing;
  const isOfCards = (payer: string) => isOfTerminal(payer) || isOfService(payer);
  // Who has no invoice here pays just what he bought "en compte".
  const isAccount = (one: (typeof told.payouts)[number]) =>
    one.amount === told.later && !isOfCards(one.label);
  const paidBy = (by: Means) =>
    told.payouts.filter((one) => meansBy(one.label, one) === by && !isAccount(one));
  const payouts = paidBy(means);
  const cameBy = (one: Means) => sumPaid(paidBy(one));
  const left = (one: Means) => Math.max(0, subtract(toCents(told[one] ?? 0), cameBy(one))) as Cents;
  const others = allMeans.filter((one) => one !== means);
  /** Who bought "en compte" pays it himself, as his invoice or the name of no service tells. */
  const isCustomers = ({ means: by, label: payer, amount }: (typeof payouts)[number]) =>
    amount > 0 && (by === "insurer" || (meansBy(payer, {}) === "card" && !isOfCards(payer)));
  const transferred = sumPaid(told.payouts.filter(isCustomers));
  const onAccount =
    means === "card" && isOfCards(label)
      ? (Math.max(0, subtract(toCents(told.later ?? 0), transferred)) as Cents)
      : noCents;
  // What isn't printed is what the others leave.
  const own =
    (told[means] ?? null) === null
      ? subtract(open, add(onAccount, ...others.map(left)))
      : (besideWallet({ label, means, open }, told, payouts) ?? left(means));
  const isOpen = { card: null, vouchers: null, cheque: null, payouts };
  return { ...closing, open: Math.max(0, Math.min(open, own)) as Cents, means: isOpen };
}

const allMeans = ["card", "vouchers", "cheque"] as const satisfies readonly Means[];

const sumPaid = (payouts: ToldMeans["payouts"]) => total(payouts.map(({ amount }) => amount));

/**
 * A web shop's customers pay by a wallet too, which its report tells as none of these. Of two who pay out, the one
 * that sent more than that has the cards.
 */
function besideWallet(
  { label, means, open }: { readonly label: string; readonly means: Means; readonly open: Cents },
  told: ToldMeans,
  payouts: ToldMeans["payouts"],
): Cents | undefined {
  const printed = total([told.later ?? 0, ...allMeans.map((one) => told[one] ?? 0)]);
  const otherwise = subtract(add(open, sumPaid(told.payouts)), printed);
  const own = payouts.filter((one) => isSamePayer(label, one.label));
  const others = payouts.filter((one) => !own.includes(one));
  const byOthers = sumPaid(others);
  // Where a terminal stands, the cards are its own.
  const isOfDesk = others.some((one) => isOfTerminal(one.label));
  if (otherwise <= 0 || byOthers <= 0 || isOfDesk) return undefined;
  // A customer's own transfer was for neither.
  const sentBy = (payer: string) => sumPaid(others.filter((one) => isSamePayer(payer, one.label)));
  const transferred = sumPaid(others.filter((one) => sentBy(one.label) <= otherwise));
  const byWallet = transferred < otherwise ? subtract(otherwise, transferred) : otherwise;
  const sold = byOthers <= otherwise ? toCents(told[means] ?? 0) : byWallet;
  return subtract(sold, sumPaid(own));
}

/** As far as the bank's texts tell: cheques and "REMISE CB" name nobody. */
export const isSamePayer = (label: string, other: string) =>
  meansOf(label) === meansOf(other) &&
  (isNamedBy(label, other) || signsOf(label).length + signsOf(other).length === 0);

/** Closings of one till, one web shop or one platform. */
export interface Series<One> {
  readonly closings: readonly One[];
  /** It bears his name, or he paid it before. */
  readonly isHis: boolean;
  /** Whose money this is likely not: others are known to be paid out by him, or these by somebody else. */
  readonly isOthers: boolean;
}

/**
 * Whose sales a closing counts. "Clôture de caisse, dont paiements en 3 fois Trifacile 1200 €": who paid a part has no
 * closing of his own there.
 */
export const signsOfTill = (says: string | null | undefined) =>
  signsOf(says?.replace(/\b(dont|y compris|comprenant)\b.*/is, ""));

/**
 * Who has a till, a web shop and a platform gets their takings from several services. Each one pays what bears his
 * name; else what he paid the last time, unless it bears another one's, or what bears nobody's.
 */
export function seriesFor<One extends Pick<TillReport, "says">>(
  label: string,
  { last_closing, billers, others }: Payer,
  closings: readonly One[],
): readonly Series<One>[] {
  const all: { readonly closings: One[]; readonly signs: Set<string>; readonly isPart: boolean }[] =
    [];
  const names = new Set([label, ...billers, ...others].flatMap(signsOf));
  for (const closing of closings) {
    const words = signsOfTill(closing.says);
    // Two that sell the same things describe them in the same words.
    const named = words.filter((word) => names.has(word));
    const signs = named.length > 0 ? named : words;
    // Of a till's closings those that name him hold his part.
    const isPart = isNamedBy(label, closing.says) && !isNamedBy(label, words.join(" "));
    const own = all.find(
      (one) =>
        one.isPart === isPart &&
        (signs.length > 0 ? signs.some((sign) => one.signs.has(sign)) : one.signs.size === 0),
    );
    if (!own) all.push({ closings: [closing], signs: new Set(signs), isPart });
    else {
      own.closings.push(closing);
      for (const sign of signs) own.signs.add(sign);
    }
  }
  const saying = (text: string | null) => {
    const signs = signsOfTill(text);
    return all.filter((one) => signs.some((sign) => one.signs.has(sign)));
  };
  const paidByOthers = new Set(others.flatMap(saying));
  const billed = new Set(billers.flatMap(saying));
  const unpaid = all.filter((one) => !paidByOthers.has(one));
  // A web shop's report may name the wallet that some of its customers paid by: its cards are still for somebody else.
  const free = unpaid.length > 0 ? unpaid : all.filter((one) => !billed.has(one));
  const nobodys = free.filter((one) => !billed.has(one));
  // A customer who names his order goes on to buy there, whoever pays out the cards of all others.
  const before = saying(last_closing).filter((one) => free.includes(one) || saysOrder(label));
  // The next one of those that he paid is still to come.
  const isAwaited = signsOfTill(last_closing).length > 0 && saying(last_closing).length === 0;
  const unnamed = isAwaited ? [] : [...before, ...(nobodys.length > 0 ? nobodys : free)];
  const named = saying(label);
  const inPart = all.filter((one) => one.isPart);
  const his = [named, inPart, before].find((one) => one.length > 0) ?? [];
  const likely = new Set(named.length > 0 ? named : [...inPart, ...unnamed]);
  const inOrder = new Set([...likely, ...all]);
  return [...inOrder].map((one) => ({
    closings: one.closings,
    isHis: his.includes(one),
    isOthers: !likely.has(one),
  }));
}

export interface TillShare<One extends TillReport = TillReport> {
  readonly closing: One;
  readonly amount: Cents;
}

/** How many days old sales may be that are paid out: a wide border, and no measure. */
const oldest: Readonly<Record<Means, number>> = { card: 16, vouchers: 55, cheque: 45, insurer: 45 };
const oldestOfTerminal = 4;
const oldestOfAll = 45;
/** In days, from a booking until its customer comes. */
const mostAhead = 31;
/** In days: before holidays a week may be closed early. */
const shortestWeek = 4;

/** "REMISE CB 24/11": the day of its sales, if it is one of the last days. */
export function dayIn(label: string, date: Day): Day | undefined {
  const year = Number(date.slice(0, 4));
  // "REMISE CB 0412 DU 08/12" tells one day.
  const told = [/\b(\d\d)[/.-](\d\d)\b/g, /\b(\d\d)(\d\d)\b/g].flatMap((form) => [
    ...withoutTerminal(label).matchAll(form),
  ]);
  return told
    .flatMap(([, day, month]) => [year, year - 1].map((one) => `${one}-${month}-${day}`))
    .find((one) => isDay(one) && one < date && daysBetween(one, date) < 10);
}

/**
 * What a payer owes, the oldest sales first. Rests are what a closing has left beside its cards: fees that weren't told,
 * or vouchers.
 */
function accountOf<One extends TillReport>(
  { amount, date, label = "", payer = unknownPayer }: Payout,
  closings: readonly One[],
): {
  readonly owed: readonly One[];
  readonly rests: readonly One[];
  /** However old they are, unless days are so many that some come to any sum. */
  readonly before: readonly One[];
} {
  const isTerminal = isOfTerminal(label);
  const paidBy = meansBy(label, payer);
  const first = (isTerminal && dayIn(label, date)) || "";
  const told = closings
    .flatMap((closing) =>
      closing.date && closing.date >= first && closing.open > 0
        ? [{ closing, day: closing.date, days: daysBetween(closing.date, date) }]
        : [],
    )
    .toSorted((a, b) => b.days - a.days);
  // Who closes each week may do so once more as a month ends.
  const usual = told.filter(({ day }) => day !== endOfMonth(day));
  const isDaily = usual.some(({ days }) =>
    usual.some((other) => other.days < days && days - other.days < shortestWeek),
  );
  // Only banks pay out on the same evening.
  const before = told.filter(({ days }) => days >= (isDaily && !isTerminal ? 1 : 0));
  const within = (border: number) =>
    before.filter(({ days }) => days <= border).map(({ closing }) => closing);
  const recent = within(isTerminal ? oldestOfTerminal : oldest[paidBy]);
  const due = sumOf(recent) >= 0.9 * amount ? recent : within(oldestOfAll);
  const isRest = ({ open, means, says }: One) => {
    // Another card service has paid its own part of the day.
    const payouts = (means?.payouts ?? []).filter((one) => isSamePayer(label, one.label));
    const came = sumPaid(payouts);
    const usual = came / payouts.length;
    // Nobody pays out a day in two parts, and a platform that pays a week at once may keep a quarter of it.
    const isWeek = payouts.length === 1 && paidBy === "card";
    const isSmall = open < usual * (isDaily ? 1 : isWeek ? 0.4 : 0.3);
    const isFee = open <= (came + open) * ((payer.kept ?? 0.02) + 0.005);
    // Of a month he owes all of "Ventes en ligne, Monexo" but his fee. Insurers keep nothing.
    const isOfMonth = payouts.length > 1 && payer.kept !== null && isNamedBy(label, says);
    const isOwed = paidBy === "insurer" || (isOfMonth && !isFee);
    return came > 0 && (isSmall || isFee) && !isOwed;
  };
  // That of the running week or month comes after most of its payouts. A week may end in the next month.
  const border = later(endOfMonth(date), addDays(date, 6));
  const running = told.find(({ days, day }) => days < 0 && !isDaily && day <= border);
  const whole = due.filter((one) => !isRest(one));
  const owed = [...whole, ...(running ? [running.closing] : [])];
  for (const { closing, days } of told) {
    const isLater = closing.isAhead && days < 0 && days >= -mostAhead && !owed.includes(closing);
    if (isLater && sumOf(owed) < amount) owed.push(closing);
  }
  const isEnough = sumOf(owed) >= amount;
  const old = isDaily ? [] : before.map(({ closing }) => closing);
  return isEnough
    ? { owed, rests: due.filter(isRest), before: old }
    : { owed: [...due, ...owed.slice(whole.length)], rests: [], before: old };
}

/**
 * Which closings a payout is for, with what was kept from it: his oldest open ones together or a single one, as a whole
 * where what is left is his fee, else filled up.
 */
export function tillReportsFor<One extends TillReport>(
  payout: Payout,
  closings: readonly One[],
): readonly TillShare<One>[] {
  const { amount, date, label = "", payer = unknownPayer, isGross = false } = payout;
  const { billed = [], beside = [] } = payout;
  const { owed, rests, before } = accountOf(payout, closings);
  // Of a month that is over, the last payout leaves the fees of them all.
  const soldIn = (run: readonly One[]) => {
    const came = run.flatMap(({ date: day, means }) =>
      (day ?? date) < date
        ? (means?.payouts ?? []).filter((one) => isSamePayer(label, one.label))
        : [],
    );
    return add(sumOf(run), sumPaid(came));
  };
  const feeOf = (run: readonly One[]) => subtract(sumOf(run), amount);
  const runs = owed.map((_, index) => owed.slice(0, index + 1));
  // The running one comes after all that is over, unless it tells this very sum.
  const over = owed.filter((one) => (one.date ?? "") <= date);
  const all = [...runs, ...over.map((one) => [one])];
  // Older ones are open too while the statement that paid them is missing.
  const asBilled = runLess(billed, amount, owed) ?? runLess(billed, amount, before);
  const { kept } = payer;
  const isOwnFee = (run: readonly One[]) =>
    kept !== null && feeOf(run) > 0 && isNear(feeOf(run) / soldIn(run), kept);
  const most = usualFee(label, payer);
  const isUsual = (run: readonly One[]) =>
    isUsualFee(feeOf(run), soldIn(run), most) && feeOf(run) >= (soldIn(run) * (kept ?? 0)) / 2;
  // On a Monday those of three days come: what the first one leaves is for the others.
  const isLast = (run: readonly One[]) =>
    beside.every((other) => other > feeOf(run)) &&
    // The bank's terminal pays out each day: what it lacks to a week that still runs is yet to be sold.
    (!isOfTerminal(label) || run.every((one) => (one.date ?? "") <= date));
  const find = () =>
    asBilled ??
    [...all, ...owed.map((one) => [one])].find((run) => feeOf(run) === 0) ??
    (isGross
      ? undefined
      : (all.filter(isLast).find(isOwnFee) ?? runs.filter(isLast).find(isUsual)));
  // Insurers pay for some weeks at once what waits the longest: that one of them comes to as much is chance.
  const whole = meansBy(label, payer) === "insurer" ? undefined : find();
  if (whole) return whole.map((closing) => ({ closing, amount: closing.open }));
  const left = [...owed, ...rests];
  // His own closing is missing, unless it is still to come.
  const isThere = left.some(({ isAhead, isOfDay }) => isAhead || isOfDay);
  const isMissing = sumOf(left) < 0.9 * amount && !isThere;
  return filledUp(isMissing ? left.filter((one) => (one.date ?? "") >= date) : left, amount);
}

/** Some in a row that come to a payout with what one of these bills kept of it. */
function runLess<One extends TillReport>(
  billed: readonly Cents[],
  amount: Cents,
  closings: readonly One[],
): readonly One[] | undefined {
  const most = Math.max(...billed);
  for (const from of closings.keys()) {
    let fee = subtract(noCents, amount);
    for (let to = from; to < closings.length && fee < most; to += 1) {
      fee = add(fee, closings[to]?.open ?? noCents);
      if (billed.includes(fee)) return closings.slice(from, to + 1);
    }
  }
  return undefined;
}

/** Cards of several kinds cost more or less. */
export const isNear = (share: number, kept: number) => Math.abs(share - kept) <= 0.004 + kept * 0.1;

/** A way to count a payout, by the closings of one series. */
interface WayToCount<One extends TillReport> extends Omit<Series<One>, "closings"> {
  readonly shares: readonly TillShare<One>[];
  /** They have less left than was paid out. */
  readonly isPart: boolean;
}

/** The same among the closings of several: one way for each who may count it, the likeliest first. */
export function waysToCount<One extends TillReport>(
  payout: Payout & Required<Pick<Payout, "label" | "payer">>,
  closings: readonly One[],
): readonly WayToCount<One>[] {
  const rank = ({ isHis, isOthers, isPart, shares }: WayToCount<One>) =>
    (isOthers ? 8 : 0) +
    (isPart ? 4 : 0) +
    (isHis ? 0 : 2) +
    (shares.every(({ closing, amount }) => closing.open === amount) ? 0 : 1);
  const { label, payer } = payout;
  const all = seriesFor(
    label,
    payer,
    closings.map((closing) => forPayer(label, closing, payer.means)),
  ).map(({ closings: own, ...whose }) => {
    const shares = tillReportsFor(payout, own);
    const isPart = add(...shares.map(({ amount }) => amount)) < payout.amount;
    return { ...whose, isPart, shares };
  });
  // What his own can't hold is likely for his next one, which is still to come.
  const his = all.filter(({ isHis }) => isHis);
  const isAwaited = his.length > 0 && his.every(({ isPart }) => isPart);
  const ways = all
    .filter(({ isOthers, isPart, shares }) => shares.length > 0 && !(isOthers && isPart))
    .toSorted((one, other) => rank(one) - rank(other));
  return ways
    .filter(({ isPart }) => !isPart || ways[0]?.isPart)
    .map((one) => ({ ...one, isOthers: one.isOthers || (isAwaited && !one.isHis) }));
}

const sumOf = (closings: readonly TillReport[]) => add(...closings.map(({ open }) => open));

/** As much of each as there is to pay. */
export function filledUp<One extends TillReport>(
  closings: readonly One[],
  amount: Cents,
): readonly TillShare<One>[] {
  let left = amount;
  return closings.flatMap((closing) => {
    const part = Math.min(left, closing.open) as Cents;
    left = subtract(left, part);
    return part > 0 ? [{ closing, amount: part }] : [];
  });
}
