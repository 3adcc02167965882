import { type NamedBy, namedBy, saysAdvance } from "../records/bank-texts";
import { type Day, daysBetween } from "../records/days";
import { abs, type Cents, subtract } from "../records/money";
import { type ToldPayment, type Whose, whoseAmong } from "../records/whose-payment";

/** What is still to be paid of a piece. */
export interface Debt {
  /** With the sign of the movement that settles it. */
  readonly open: Cents;
  readonly date: Day | undefined;
  readonly thirdParty?: string | undefined;
  readonly number?: string | undefined;
  readonly isDeposit?: boolean | undefined;
  /** One office has many names. */
  readonly isTax?: boolean;
  /** Who paid it for the company, and gets that back. */
  readonly paidBy?: string | undefined;
}

export interface FreeMovement extends ToldPayment {
  readonly id: string;
  readonly date: Day;
  readonly amount: Cents;
  /** It is known that its piece comes later. */
  readonly waits?: boolean;
}

export interface Match<Movement extends FreeMovement> {
  readonly movement: Movement;
  /** Paid too much, above zero, or too little. */
  readonly gap: Cents;
  readonly exact: boolean;
  readonly whose: Exclude<Whose, "other">;
  readonly told: NamedBy | undefined;
}

/** Money seldom moves long before its piece, nor long after. */
const daysBefore = 15;
const daysAfter = 120;
/** But for deposits: kitchens and machines are ordered months before they are billed. */
const orderedBefore = 366;
const mostMatches = 10;
/** Whose a movement is takes a look at all parties: in large books hundreds of movements may have one price. */
const mostJudged = 40;

const ranks = { his: 0, anybody: 1, unknown: 2 } as const;

/** The movements that may settle a piece, the likeliest first. What pays somebody else among these parties doesn't. */
export function matchMovements<Movement extends FreeMovement>(
  debt: Debt,
  movements: readonly Movement[],
  parties: readonly string[],
): Match<Movement>[] {
  const known = [debt.thirdParty ?? [], debt.paidBy ?? [], ...parties].flat();
  return plausibleFor(debt, movements)
    .slice(0, mostJudged)
    .flatMap(({ movement, gap, piece, named }): Match<Movement>[] => {
      const whose = whoseAmong(movement, known)(piece);
      if (whose === "other") return [];
      return [
        { movement, gap, exact: gap === 0, whose, told: whose === "his" ? named : undefined },
      ];
    })
    .sort(
      (one, other) =>
        Number(other.exact) - Number(one.exact) || ranks[one.whose] - ranks[other.whose],
    )
    .slice(0, mostMatches);
}

/** Those whose sum, name and day fit, in this order. */
function plausibleFor<Movement extends FreeMovement>(debt: Debt, movements: readonly Movement[]) {
  const size = abs(debt.open);
  return movements
    .filter(({ amount }) => amount * debt.open > 0)
    .flatMap((movement) => {
      const gap = subtract(abs(movement.amount), size);
      const exact = gap === 0;
      const isPaidBack = namedBy(movement.text, { thirdParty: debt.paidBy }) !== undefined;
      const piece = isPaidBack ? { ...debt, thirdParty: debt.paidBy } : debt;
      const named = namedBy(movement.text, piece);
      const days = debt.date ? daysBetween(debt.date, movement.date) : 0;
      const isDeposit = gap < 0 && (movement.waits || saysAdvance(movement.text));
      const near = days >= -(named && isDeposit ? orderedBefore : daysBefore) && days <= daysAfter;
      // Fees and exchange rates explain a few percent; a named payment may be one of several.
      const plausible = exact || named || Math.abs(gap) <= size * 0.03;
      return plausible && (near || (exact && named)) ? [{ movement, gap, piece, named, days }] : [];
    })
    .sort(
      (one, other) =>
        Number(one.gap !== 0) - Number(other.gap !== 0) ||
        Number(!one.named) - Number(!other.named) ||
        Math.abs(one.gap) - Math.abs(other.gap) ||
        Math.abs(one.days) - Math.abs(other.days),
    );
}
