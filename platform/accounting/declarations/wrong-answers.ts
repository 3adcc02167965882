import type { Reader } from "../core/database";
import { daysBetween } from "../records/days";
import { groupBy } from "../records/group";
import {
  compare,
  countsUnpaid,
  hasTerm,
  notPaidYet,
  owedOf,
  type Range,
  shareOf,
  sum,
  tellingMeans,
} from "./sales-beyond-money";
import { type SoldAndPaid, type SoldInAll, type SoldToOne, soldAndPaid } from "./sold-and-paid";

/** What was said of a till, a service or a shop, and what fits the money better. */
export interface WrongAnswer {
  readonly fits:
    | "told twice"
    | "told once"
    | "counts invoices"
    | "lacks invoices"
    | "counts deposits"
    | "lacks deposits";
  /** The newest paper that it is about. */
  readonly name: string;
  readonly doc_id: string;
  /** Who has the same sales, or was said to have them. */
  readonly holder?: { readonly name: string; readonly doc_id: string };
  readonly sold: number;
  readonly paid: number;
}

/** Another answer, and by how much sales would be more then. */
interface Other extends Omit<WrongAnswer, "sold" | "paid"> {
  readonly by: Range;
}

/** Days until the first payout of a service or a platform. */
const slowestFirst = 40;

/** Whether another one counts the same sales. */
function ofStatements(papers: readonly SoldInAll[], facts: SoldAndPaid): readonly Other[] {
  return (["same", "other"] as const).flatMap((says): readonly Other[] => {
    const own = papers.filter(
      (paper) => paper.holder?.says === says && paper.is_counted === (says === "other"),
    );
    const [first, last] = [papers[0], own.at(-1)];
    if (!first || !last?.holder) return [];
    const { name, id: doc_id, kind, holder } = last;
    const amount = sum(own, (one) => one.amount * shareOf(one, facts));
    const about = { name, doc_id, holder };
    if (says === "same") {
      return [{ ...about, fits: "told once", by: [amount - notPaidYet(own, facts), amount] }];
    }
    const isNew = kind !== "cards" && daysBetween(first.since, facts.until) < slowestFirst;
    const mayBeginToPay = isNew && own.every(({ paid }) => paid === 0);
    return mayBeginToPay ? [] : [{ ...about, fits: "told twice", by: [-amount, -amount] }];
  });
}

/** Whether it counts what customers got an invoice for: all of it, or what they paid there. */
function ofInvoices(papers: readonly SoldInAll[], facts: SoldAndPaid): readonly Other[] {
  const newest = papers.filter((paper) => paper.is_counted).at(-1);
  if (!newest) return [];
  const { name, id: doc_id, source, invoices, deposits } = newest;
  const printsCash = tellingMeans(facts).has(source);
  const other = (fits: Other["fits"], moves: (one: SoldToOne) => boolean): readonly Other[] => {
    const moved = facts.billed.filter(
      (one) => (one.is_counted || one.source === source) && moves(one),
    );
    const amount = sum(moved, (one) => {
      // Cash that the till prints is that of its invoices, too.
      const cash = printsCash ? one.cash : 0;
      const own = one.amount - cash - (countsUnpaid(source, facts) ? 0 : owedOf(one));
      return one.is_counted ? -own : own;
    });
    return moved.length > 0 ? [{ fits, name, doc_id, by: [amount, amount] }] : [];
  };
  const isInvoice = (one: SoldToOne, is_counted: boolean) =>
    !one.is_deposit && one.is_counted === is_counted;
  return [
    ...(invoices === "none" || invoices === "paid"
      ? [
          ...other("counts invoices", (one) => isInvoice(one, true)),
          ...other("counts invoices", (one) => isInvoice(one, true) && !hasTerm(one)),
          // Deposits are in it as soon as invoices are.
          ...(deposits === "counted" ? other("counts invoices", (one) => one.is_counted) : []),
        ]
      : []),
    ...other("lacks invoices", (one) => isInvoice(one, false)),
    ...other("lacks invoices", (one) => isInvoice(one, false) && hasTerm(one)),
    ...(deposits === "apart"
      ? other("counts deposits", (one) => one.is_deposit && one.is_counted)
      : []),
    ...other("lacks deposits", (one) => one.is_deposit && !one.is_counted),
  ];
}

/** Differences that needn't be explained. */
const least = 150;
const leastShare = 0.05;
/** Of those that are just the sum of what another answer moves. */
const leastExact = 50;
/** What another answer may leave of one. */
const mostLeft = 1 / 3;
const mostLeftOfCash = 0.08;

const fromZero = ([least, most]: Range) => (least > 0 ? least : Math.min(most, 0));

/**
 * What was sold and what was paid for it have to come to the same. Where they don't, and another answer about a till, a
 * service or a shop takes most of the difference away, that one is likely right.
 */
export function findWrongAnswer(facts: SoldAndPaid): WrongAnswer | undefined {
  const { sold, paid, beyond, cash } = compare(facts);
  const [low, high] = beyond;
  const others = [...groupBy(facts.added_up, ({ source }) => source).values()].flatMap((papers) => [
    ...ofStatements(papers, facts),
    ...ofInvoices(papers, facts),
  ]);
  const find = (range: Range, most: number, among = others): readonly WrongAnswer[] => {
    const difference = Math.abs(fromZero(range));
    const isSmall = difference < Math.max(least, leastShare * paid);
    if (isSmall && (cash > 0 || range[0] < leastExact)) return [];
    const [best] = among
      .map(({ by: [less, more], ...other }) => ({
        found: { ...other, sold, paid },
        left: Math.abs(fromZero([range[0] + less, range[1] + more])),
      }))
      .toSorted((one, another) => one.left - another.left);
    return best && best.left <= (isSmall ? 1 : difference * most) ? [best.found] : [];
  };
  if (cash === 0) return find(beyond, mostLeft)[0];
  // Any sum may be cash, but hardly just that of the invoices.
  const ofBilled = others.filter(({ fits }) => fits === "counts invoices");
  return [
    ...find([high, high], mostLeftOfCash, ofBilled),
    ...find([low - cash, high], mostLeft),
  ][0];
}

/** With the return of its month, or with the reason why that one can't be prepared. */
export async function wrongAnswer(tx: Reader, periodId: string): Promise<WrongAnswer | undefined> {
  const facts = await soldAndPaid(tx, periodId);
  return facts && findWrongAnswer(facts);
}
