import { isNamedBy, isRemittance, type Means, meansOf, signsOf } from "./bank-texts";
import { type Day, daysBetween, endOfMonth } from "./days";
import { add, type Cents, subtract, toCents, total } from "./money";
import { isUsualFee, type Payer, type ToldMeans, unknownPayer, usualFee } from "./takings";

/** Sales that a till or a platform added up: of a day, a week or a month, whose last day it bears. */
export interface TillReport {
  readonly id: string;
  readonly date: Day | null;
  readonly open: Cents;
  /** Its number, its description and its file: `closing_says` in the database. */
  readonly says?: string | null | undefined;
  readonly means?: ToldMeans | null | undefined;
}

interface Payout {
  readonly amount: Cents;
  readonly date: Day;
  readonly label?: string;
  readonly payer?: Payer;
  /** With what a bill says was kept of it: nothing else was. */
  readonly isGross?: boolean;
}

interface Asked {
  readonly open: Cents;
  readonly means?: ToldMeans | null | undefined;
}

/** A closing as whoever sends such money sees it: its cards, its vouchers or its cheques are open. */
export function forPayer<One extends Asked>(label: string, closing: One): One {
  const { open, means: told } = closing;
  if (!told) return closing;
  const means = meansOf(label);
  const payouts = told.payouts.filter((one) => meansOf(one.label) === means);
  const cameBy = (one: Means) =>
    sumPaid(told.payouts.filter(({ label }) => meansOf(label) === one));
  const left = (one: Means) => Math.max(0, subtract(toCents(told[one] ?? 0), cameBy(one))) as Cents;
  const others = allMeans.filter((one) => one !== means);
  // What isn't printed is what the others leave.
  const own =
    (told[means] ?? null) === null
      ? subtract(open, add(...others.map(left)))
      : (besideWallet(label, open, told, payouts) ?? left(means));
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
  label: string,
  open: Cents,
  told: ToldMeans,
  payouts: ToldMeans["payouts"],
): Cents | undefined {
  const printed = total(allMeans.map((one) => told[one] ?? 0));
  const otherwise = subtract(add(open, sumPaid(told.payouts)), printed);
  const isUnnamed = signsOf(label).length === 0;
  const own = payouts.filter((one) => isUnnamed || isNamedBy(label, one.label));
  const byOthers = subtract(sumPaid(payouts), sumPaid(own));
  if (otherwise <= 0 || byOthers <= 0) return undefined;
  const sold = byOthers <= otherwise ? toCents(told[meansOf(label)] ?? 0) : otherwise;
  return subtract(sold, sumPaid(own));
}

/** Closings of one till, one web shop or one platform. */
export interface Series<One> {
  readonly closings: readonly One[];
  /** It bears his name, or he paid it before. */
  readonly isHis: boolean;
  /** Whose money this is likely not: others are known to be paid out by him, or these by somebody else. */
  readonly isOthers: boolean;
}

/**
 * Who has a till, a web shop and a platform gets their takings from several services. Each one pays what bears his
 * name; else what he paid the last time, unless it bears another one's, or what bears nobody's.
 */
export function seriesFor<One extends Pick<TillReport, "says">>(
  label: string,
  { last_closing, billers, others }: Payer,
  closings: readonly One[],
): readonly Series<One>[] {
  const all: { readonly closings: One[]; readonly signs: Set<string> }[] = [];
  const names = new Set([label, ...billers, ...others].flatMap(signsOf));
  for (const closing of closings) {
    const words = signsOf(closing.says);
    // Two that sell the same things describe them in the same words.
    const named = words.filter((word) => names.has(word));
    const signs = named.length > 0 ? named : words;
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

export interface TillShare<One extends TillReport = TillReport> {
  readonly closing: One;
  readonly amount: Cents;
}

/** In days, weekends included. */
const slowestPayout = 4;
/** A week's last card payments may come in before it is over. */
const earliestPayout = 2;

/**
 * Which closings a payout is for, with what was kept from it: as a whole those of some days in a row, else a part of
 * the likeliest. Where they hold less than was paid out, it is what the one that counts this day has left.
 */
export function tillReportsFor<One extends TillReport>(
  { amount, date, label = "", payer = unknownPayer, isGross = false }: Payout,
  closings: readonly One[],
): readonly TillShare<One>[] {
  const told = closings.flatMap((closing) =>
    closing.date && closing.open > 0 ? [{ closing, days: daysBetween(closing.date, date) }] : [],
  );
  const before = told.filter(({ days }) => days >= 0).toSorted((a, b) => a.days - b.days);
  // Of a month that is over, the last payout leaves the fees of them all.
  const soldIn = (run: readonly One[]) => {
    const came = run.flatMap(({ date: day, means }) =>
      (day ?? date) < date ? (means?.payouts ?? []) : [],
    );
    return add(sumOf(run), sumPaid(came));
  };
  const wholeOf = (runs: readonly (readonly One[])[]) => {
    const most = isGross ? 0 : usualFee(label, payer);
    const whole = runs.find((run) => isUsualFee(subtract(sumOf(run), amount), soldIn(run), most));
    return whole?.map((closing) => ({ closing, amount: closing.open }));
  };
  if (meansOf(label) === "vouchers") {
    // They are paid weeks later, by several who each have a part of a day's.
    const oldest = before.map(closingOf).toReversed();
    return wholeOf(runsFrom(oldest, oldest.length)) ?? filledUp(oldest, amount);
  }
  // That of the whole month comes after most of its payouts; those of single days count nothing of before.
  // Who closes each week may do so once more as a month ends.
  const usual = told.filter(({ closing: { date: day } }) => day && day !== endOfMonth(day));
  const isDaily = usual.some((one) =>
    usual.some((other) => one.days < other.days && other.days - one.days < 7),
  );
  // Only banks pay out on the same evening.
  const isNextDay = isDaily && !isRemittance(label);
  const earlier = before.filter(({ days }) => days <= slowestPayout && !(isNextDay && days === 0));
  const isEnough = sumOf(earlier.map(closingOf)) >= amount;
  const recent = isEnough ? earlier : before.filter(({ days }) => days <= slowestPayout);
  const later = told
    .filter(({ days, closing }) => days < 0 && !isDaily && (closing.date ?? "") <= endOfMonth(date))
    .toSorted((a, b) => b.days - a.days);
  const whole = wholeOf([
    ...recent.flatMap((last) => runsFrom(before.slice(before.indexOf(last)).map(closingOf))),
    ...later.filter(({ days }) => -days <= earliestPayout).map((one) => [one.closing]),
  ]);
  if (whole) return whole;
  const likely = [...recent, ...later, ...before.filter((one) => !recent.includes(one))].map(
    closingOf,
  );
  const single = likely.find(({ open }) => open > amount);
  if (single) return [{ closing: single, amount }];
  const isLess = sumOf(likely) < amount;
  return filledUp(isLess ? likely.filter((one) => (one.date ?? "") >= date) : likely, amount);
}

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
  const ways = seriesFor(
    label,
    payer,
    closings.map((closing) => forPayer(label, closing)),
  )
    .map(({ closings: own, ...whose }) => {
      const shares = tillReportsFor(payout, own);
      const isPart = add(...shares.map(({ amount }) => amount)) < payout.amount;
      return { ...whose, isPart, shares };
    })
    .filter(({ isOthers, isPart, shares }) => shares.length > 0 && !(isOthers && isPart))
    .toSorted((one, other) => rank(one) - rank(other));
  return ways.filter(({ isPart }) => !isPart || ways[0]?.isPart);
}

const closingOf = <One>({ closing }: { readonly closing: One }) => closing;

const sumOf = (closings: readonly TillReport[]) => add(...closings.map(({ open }) => open));

/** Nobody is paid for more days at once. */
const mostDays = 10;

/** The first one, the first two, and so on; what a payout left of one is no day of its own. */
function runsFrom<One extends TillReport>(
  all: readonly One[],
  most = mostDays,
): readonly (readonly One[])[] {
  const rest = all.findIndex(({ means }) => (means?.payouts.length ?? 0) > 0);
  const whole = all.slice(0, rest < 0 ? most : Math.max(1, Math.min(rest, most)));
  return whole.map((_, index) => whole.slice(0, index + 1));
}

function filledUp<One extends TillReport>(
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
