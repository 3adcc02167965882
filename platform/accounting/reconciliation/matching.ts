import { type NamedBy, namedBy } from "../records/bank-texts";
import { type Day, daysBetween } from "../records/days";
import { abs, type Cents, subtract } from "../records/money";

/** What is still to be paid of a piece. */
export interface Debt {
  /** With the sign of the movement that settles it. */
  readonly open: Cents;
  readonly date: Day | undefined;
  readonly thirdParty?: string | undefined;
  readonly number?: string | undefined;
}

export interface FreeMovement {
  readonly id: string;
  readonly date: Day;
  /** Label and reference, as the bank wrote them. */
  readonly text: string;
  readonly amount: Cents;
}

export interface Match<Movement extends FreeMovement> {
  readonly movement: Movement;
  /** Paid too much, above zero, or too little. */
  readonly gap: Cents;
  readonly exact: boolean;
  readonly told: NamedBy | undefined;
}

/** Money seldom moves long before its piece, nor long after. */
const daysBefore = 15;
const daysAfter = 120;
const mostMatches = 10;

/** The movements that may settle a piece, the likeliest first. */
export function matchMovements<Movement extends FreeMovement>(
  debt: Debt,
  movements: readonly Movement[],
): Match<Movement>[] {
  const matches = movements.flatMap((movement): (Match<Movement> & { days: number })[] => {
    if (debt.open === 0 || movement.amount > 0 !== debt.open > 0) return [];
    const size = abs(debt.open);
    const gap = subtract(abs(movement.amount), size);
    const exact = gap === 0;
    const told = namedBy(movement.text, debt);
    const named = told !== undefined;
    const days = debt.date ? daysBetween(debt.date, movement.date) : 0;
    const near = days >= -daysBefore && days <= daysAfter;
    // Fees and exchange rates explain a few percent; a named payment may be one of several.
    const plausible = exact || named || Math.abs(gap) <= size * 0.03;
    return plausible && (near || (exact && named))
      ? [{ movement, gap, exact, told, days: Math.abs(days) }]
      : [];
  });
  return matches
    .sort(
      (one, other) =>
        Number(other.exact) - Number(one.exact) ||
        Number(!one.told) - Number(!other.told) ||
        Math.abs(one.gap) - Math.abs(other.gap) ||
        one.days - other.days,
    )
    .slice(0, mostMatches)
    .map(({ days: _, ...match }) => match);
}
