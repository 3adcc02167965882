import { type Day, endOfMonth } from "./days";
import { add, type Cents, noCents, subtract, total } from "./money";
import { filledUp, forPayer, type TillReport, type TillShare } from "./till-reports";

/** What a customer pays of his invoice, whose sale a till counts. */
export interface Bought {
  readonly date: Day | null;
  /** The paper of the till that counts it. */
  readonly paper: string;
  /** Below zero what a credit note takes off. */
  readonly amount: Cents;
}

/**
 * Whether a till's papers count what was paid, by how much of it they take. Its cents may be rounded otherwise there, and
 * another customer may have paid too much.
 */
export const hasRoomFor = (paid: Cents, shares: readonly { readonly amount: Cents }[]) =>
  2 * add(...shares.map(({ amount }) => amount)) >= paid;

/** What credit notes take off was never paid. */
function netOf(bought: readonly Bought[]): readonly Bought[] {
  let off = add(...bought.map(({ amount }) => Math.min(amount, 0) as Cents));
  return bought.flatMap((one) => {
    if (one.amount <= 0) return [];
    const left = add(one.amount, off);
    off = Math.min(left, 0) as Cents;
    return left > 0 ? [{ ...one, amount: left }] : [];
  });
}

/** Cards and cheques that are still to come keep their room, also where only what was sold on account is printed. */
function forCustomers<One extends TillReport>(paper: One): One {
  const { open } = forPayer("", paper, "insurer");
  const { card = null, later = null, payouts = [] } = paper.means ?? {};
  if (card !== null || later === null) return { ...paper, open };
  const came = total(payouts.flatMap(({ means, amount }) => (means === "insurer" ? amount : [])));
  const left = Math.max(0, subtract(total([later]), came));
  return { ...paper, open: Math.min(open, left) as Cents };
}

/**
 * Which of a till's papers this money pays: the invoice's own one, then those before. Later ones count the sale only where
 * they add up what was paid, as lists of receipts do, or print their cards.
 */
export function sharesOnAccount<One extends TillReport>(
  bought: readonly Bought[],
  paidOn: Day | null,
  papers: readonly One[],
): readonly TillShare<One>[] {
  const taken = new Map<string, Cents>();
  const open = papers
    .map(forCustomers)
    .toSorted((one, other) => (other.date ?? "").localeCompare(one.date ?? ""));
  for (const { date, paper: own, amount } of netOf(bought)) {
    const day = date ?? "9999-12-31";
    const until = endOfMonth(paidOn ?? day);
    const rank = ({ id, date: last, is_of_payments, means }: One) => {
      if (is_of_payments && last && endOfMonth(last) === until) return 0;
      if (id === own) return 1;
      if ((last ?? "") <= day) return 2;
      const mayCount = is_of_payments || (means?.card ?? null) !== null;
      return mayCount && (last ?? "") <= until ? 3 : Number.POSITIVE_INFINITY;
    };
    const inOrder = [0, 1, 2, 3].flatMap((place) => open.filter((paper) => rank(paper) === place));
    const left = inOrder.map((paper) => ({
      ...paper,
      open: subtract(paper.open, taken.get(paper.id) ?? noCents),
    }));
    for (const share of filledUp(left, amount)) {
      taken.set(share.closing.id, add(taken.get(share.closing.id) ?? noCents, share.amount));
    }
  }
  return papers.flatMap((closing) => {
    const amount = taken.get(closing.id);
    return amount ? [{ closing, amount }] : [];
  });
}
