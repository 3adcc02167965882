import { saysPaidByCard } from "../records/bank-texts";
import { addDays, type Day, daysBetween, earlier, later } from "../records/days";
import { isDesk } from "../records/sales-sources";
import { meansBy } from "../records/takings";
import type { SoldAndPaid, SoldInAll, SoldToOne } from "./sold-and-paid";

/** What may still come leaves open by how much sales are beyond their money, or below it. */
export type Range = readonly [least: number, most: number];

export const sum = <One>(all: readonly One[], amountOf: (one: One) => number) =>
  all.reduce((amount, one) => amount + amountOf(one), 0);

/** Days until cards of a terminal are paid out, a weekend and a holiday between them. */
const slowestCards = 7;
/** Until services and platforms do so, which mostly pay by the week. */
const slowestPayout = 10;

/** The part of a paper's days that lies in others. */
export function shareOf(
  { since, until }: Pick<SoldInAll, "since" | "until">,
  within: Pick<SoldAndPaid, "since" | "until">,
): number {
  const days = daysBetween(later(since, within.since), earlier(until, within.until)) + 1;
  return Math.max(0, days) / (daysBetween(since, until) + 1);
}

/** Sales of which a service may not have paid anything yet. */
export const notPaidYet = (papers: readonly SoldInAll[], { until }: SoldAndPaid) =>
  sum(
    papers,
    (one) => one.amount * shareOf(one, { since: addDays(until, 1 - slowestPayout), until }),
  );

const leftOf = ({ amount, paid, cash }: SoldInAll) => Math.max(0, amount - paid - cash);

/** Since when cards of a desk may still be on their way: all of them, where a bank pays by the month. */
function cardsSince({ added_up, billed, since, until }: SoldAndPaid): Day {
  const paid = [
    ...added_up.filter(({ kind }) => isDesk(kind) || kind === "cards"),
    ...billed.filter(({ label }) => saysPaidByCard(label ?? "")),
  ];
  const days = paid.flatMap(({ paid_on }) => paid_on ?? []);
  const last = days.toSorted().at(-1);
  return last ? later(last, addDays(until, -slowestPayout)) : since;
}

/** Of a paper that counts: vouchers and cheques that didn't come yet, and its last cards. */
function toComeOf(paper: SoldInAll, cardsLeft: Pick<SoldAndPaid, "since" | "until">): number {
  const { means, amount } = paper;
  const slow = sum(["vouchers", "cheque"] as const, (by) => {
    const told = means[by] ?? 0;
    const came = told > 0 ? means.payouts.filter((one) => meansBy(one.label, one) === by) : [];
    return Math.max(0, told - sum(came, (one) => one.amount));
  });
  const cards = (means.card ?? amount) * shareOf(paper, cardsLeft);
  return Math.min(leftOf(paper) - onAccountOf(paper), slow + cards);
}

const onAccountOf = (paper: SoldInAll) => Math.min(leftOf(paper), paper.means.later ?? 0);

export const hasTerm = ({ term, day }: SoldToOne) => term !== null && term > day;

/** Who was told no term may pay weeks later, as others did; who paid by card has his money on its way for some days. */
function mayStillPay(invoice: SoldToOne, { billed, until }: SoldAndPaid): boolean {
  if (hasTerm(invoice)) return false;
  if (saysPaidByCard(invoice.label ?? "")) return invoice.day > addDays(until, -slowestCards);
  const payLater = billed.some(
    (one) => !hasTerm(one) && (one.paid_on ?? "") > addDays(one.day, slowestCards),
  );
  // One alone may be late, but hardly all of several.
  const lacking = billed.filter((one) => one.is_counted && !hasTerm(one) && one.paid < one.amount);
  return payLater || lacking.length === 1 || invoice.day > addDays(until, -31);
}

/** What its customer was told to pay later, and still owes. */
export function owedOf(invoice: SoldToOne): number {
  if (!invoice.is_counted) return invoice.owed;
  return hasTerm(invoice) || invoice.amount < 0 ? invoice.amount - invoice.paid : 0;
}

/** A list of what was paid has an invoice only then. */
export const countsUnpaid = (source: string | null, { added_up }: SoldAndPaid) =>
  added_up.some((paper) => paper.source === source && paper.kind !== "receipts");

/** Tills that print on any of their papers how customers paid. */
export const tellingMeans = ({ added_up }: SoldAndPaid) =>
  new Set(
    added_up.flatMap(({ source, cash, means: { card, vouchers, cheque, later } }) =>
      cash > 0 || (card ?? vouchers ?? cheque ?? later ?? null) !== null ? source : [],
    ),
  );

interface Compared {
  readonly sold: number;
  /** Or owed by who was told to pay later. */
  readonly paid: number;
  readonly beyond: Range;
  /** Unpaid sales of tills that print no means of payment: any of it may be cash. */
  readonly cash: number;
}

/** By how much counted sales are beyond all that was paid for them, or is owed. */
export function compare(facts: SoldAndPaid): Compared {
  const papers = facts.added_up.filter((paper) => paper.is_counted);
  const invoices = facts.billed.filter((invoice) => invoice.is_counted);
  const within = (amountOf: (paper: SoldInAll) => number) =>
    sum(papers, (one) => amountOf(one) * shareOf(one, facts));
  const sold = within(({ amount }) => amount) + sum(invoices, ({ amount }) => amount);
  // What was paid for days that are still to come shows that these sales aren't in the till.
  const [begun, others] = [true, false].map((is) =>
    papers.filter(({ since }) => since < facts.since === is),
  );
  const paid =
    sum(begun ?? [], (one) => one.paid * shareOf(one, facts)) +
    sum([...(others ?? []), ...invoices], (one) => one.paid) +
    within(({ cash }) => cash) +
    facts.unexplained;
  // What a till sells on account is billed, too.
  const owed = Math.max(
    within(onAccountOf) - sum(invoices.filter(hasTerm), (one) => one.paid),
    sum(facts.billed, (one) =>
      one.is_counted || countsUnpaid(one.source, facts) ? owedOf(one) : 0,
    ),
  );
  const cardsLeft = { since: cardsSince(facts), until: facts.until };
  const toCome =
    within((paper) => toComeOf(paper, cardsLeft)) +
    sum(invoices, (one) => (mayStillPay(one, facts) ? Math.max(0, one.amount - one.paid) : 0)) +
    facts.other_income;
  const beyond = sold - paid - owed;
  const telling = tellingMeans(facts);
  return {
    sold,
    paid: paid + owed,
    beyond: [beyond - toCome, beyond],
    cash: within((one) => (isDesk(one.kind) && !telling.has(one.source) ? leftOf(one) : 0)),
  };
}
