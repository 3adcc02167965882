import { isDirectDebit, saysCheques } from "../records/bank-texts";
import { withoutAccents } from "../records/names";
import { inFewWords, joined } from "../records/texts";
import { distance, type Movement, type OpenMovement } from "./known";
import type { Likely } from "./likely";
import { type Proposal, type ProposalState, wholeLine } from "./proposal";

/** "REJET PRLV LE PHARE": money that the same account got back, or lost again. */
const saysUndone = (text: string) =>
  /\b(annul\w*|rejet\w*|extourne|impayes?|erreur|a tort)\b/i.test(withoutAccents(text));

/** In days. */
const USUAL_TRANSFER = 3;
/** Holidays hold a transfer up between two banks. */
const LONGEST_TRANSFER = 15;

export interface OtherSide {
  readonly movement: OpenMovement;
  /** On the same account. */
  readonly isUndone: boolean;
}

/**
 * The other side of a transfer: as much the other way, on another account, within so many days. On the same
 * account it is a movement that was undone: where the bank doesn't say so, only who chooses it knows.
 */
export function otherSidesOf(
  { id, amount }: Pick<Movement, "id" | "amount">,
  movements: readonly OpenMovement[],
  { days = LONGEST_TRANSFER, isChosen = false } = {},
): readonly OtherSide[] {
  const own = movements.find((one) => one.id === id);
  /**
   * What came back is older than the movement that says so, and was paid in the same way. Who pays anew names the cheque
   * that bounced: his money undoes nothing.
   */
  const isUndone = (one: OpenMovement) =>
    own !== undefined &&
    saysCheques(one.label) === saysCheques(own.label) &&
    [[one, own] as const, [own, one] as const].some(
      ([first, next]) =>
        saysUndone(next.label) &&
        !saysUndone(first.label) &&
        (first.date ?? "") <= (next.date ?? ""),
    );
  const isBetween = (one: OpenMovement) =>
    one.place !== own?.place && !isDirectDebit(one.label) && !isDirectDebit(own?.label ?? "");
  return movements
    .filter(
      (one) =>
        one.id !== id &&
        one.amount === -amount &&
        (isChosen || isBetween(one) || isUndone(one)) &&
        distance(one.date, own?.date) <= days,
    )
    .map((movement) => ({ movement, isUndone: movement.place === own?.place }))
    .toSorted(
      (one, next) =>
        Number(one.isUndone) - Number(next.isUndone) ||
        distance(one.movement.date, own?.date) - distance(next.movement.date, own?.date),
    );
}

/** Money leaves one account before it reaches the other: days later it is another transfer that leaves. */
const leavesFirst = (movement: Movement, { movement: other, isUndone }: OtherSide) => {
  const [left, got] =
    movement.amount < 0
      ? [movement.operation_date, other.date]
      : [other.date, movement.operation_date];
  return isUndone || (left ?? "") <= (got ?? "9999-12-31");
};

/** The usual ones, and those that took long where there is none. */
export function proposeTransfers({ movement, movements }: Likely) {
  const propose = (one: OtherSide, state: ProposalState): Proposal => ({
    label: joined(one.isUndone ? "Annulation" : "Virement entre comptes", one.movement.label),
    description: joined(one.movement.date && inFewWords(one.movement.date), one.movement.bank),
    lines: wholeLine("TXN_TO_TXN", one.movement.id, movement),
    state,
  });
  const usual = otherSidesOf(movement, movements, { days: USUAL_TRANSFER });
  const slow = usual.length > 0 ? [] : otherSidesOf(movement, movements);
  const inOrder = slow.filter((one) => leavesFirst(movement, one));
  return {
    usual: usual.map((one) => propose(one, usual.length === 1 ? "sure" : "likely")),
    slow:
      inOrder.length > 0
        ? inOrder.map((one) => propose(one, "likely"))
        : slow.map((one) => propose(one, "doubtful")),
  };
}
