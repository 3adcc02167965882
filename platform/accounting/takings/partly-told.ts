import { isNamedBy, isOfCards, saysPaidByCard } from "../records/bank-texts";
import { add, type Cents, subtract } from "../records/money";
import type { SalePart } from "./sale-part";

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
  debited: readonly SalePart[],
): readonly SalePart[] | undefined {
  const all = add(...debited.map(({ amount }) => amount));
  const sentBack = subtract(all, collected);
  if (!isLikelySentBack(sentBack, collected)) return undefined;
  let left = sentBack;
  return debited
    .toSorted((one, other) => other.amount - one.amount)
    .map((part) => {
      const taken = Math.min(left, part.amount) as Cents;
      left = subtract(left, taken);
      return { ...part, amount: subtract(part.amount, taken), sentBack: taken };
    });
}

/** Whether the customer of an invoice paid by the cards that a statement is about. */
export const isPaidThrough = (statement: string, invoice: string) =>
  saysPaidByCard(invoice) && (isOfCards(statement) || isNamedBy(statement, invoice));
