import { add, type Cents, subtract } from "../records/money";

/** What counts sales that another paper tells once more. */
export interface HoldingPiece {
  readonly id: string;
  readonly name: string;
  /** What the paper's sales are of it, where it tells them apart. */
  readonly part: Cents;
  /** What it tells besides, though members' banks sent it back, where that isn't off yet. */
  readonly sentBack?: Cents;
  readonly is_approved: boolean;
}

/** Of debits, at most so much is sent back: a small club has few, and each weighs more. */
const mostSentBack = 0.2;

export const isLikelySentBack = (sentBack: Cents, collected: Cents) =>
  sentBack > 0 && sentBack <= mostSentBack * add(collected, sentBack);

/**
 * What a till tells as debited, less what members' banks sent back since: the statement of who collected it knows. It
 * is taken off where most was debited.
 */
export function lessSentBack(
  collected: Cents,
  debited: readonly HoldingPiece[],
): readonly HoldingPiece[] | undefined {
  const all = add(...debited.map(({ part }) => part));
  const sentBack = subtract(all, collected);
  if (!isLikelySentBack(sentBack, collected)) return undefined;
  let left = sentBack;
  return debited
    .toSorted((one, other) => other.part - one.part)
    .map((one) => {
      const taken = Math.min(left, one.part) as Cents;
      left = subtract(left, taken);
      return { ...one, part: subtract(one.part, taken), sentBack: taken };
    });
}
