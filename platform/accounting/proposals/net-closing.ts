import { isNamedBy, isOfTerminal } from "../records/bank-texts";
import { subtract, toCents, total } from "../records/money";
import { inFewWords, joined } from "../records/texts";
import { saysDay } from "./closings";
import { pieceName } from "./known";
import type { Likely } from "./likely";
import { isDoubtful, type Proposal, wholeLine } from "./proposal";
import { isTakenByTerminal, saysGivenBack } from "./says-given-back";
import { movedByTerminal } from "./taken-back";

/** In days: none counts more. */
const MONTH = 31;

/**
 * The closing of which the bank's terminal paid out just so much more than it tells, or does so by its text: this refund,
 * or all of its week. Until the week's last payout is there, its closing may have taken it off.
 */
function paidOutTooMuch({ movement, moved, pieces, movements }: Likely) {
  if (!isTakenByTerminal(movement)) return undefined;
  const found = pieces.flatMap((closing) => {
    const { means, date, apart } = closing;
    if (typeof means?.card !== "number" || !date || apart > MONTH) return [];
    const told = means.payouts;
    const counted = movedByTerminal(date, { pieces, movements });
    const untold = movements.filter(
      (one) => one.amount > 0 && (counted.includes(one) || saysDay(one.label, date)),
    );
    const cards = [...told, ...untold].filter(({ label }) => isOfTerminal(label));
    const over = subtract(total(cards.map(({ amount }) => amount)), toCents(means.card));
    const isAmong = counted.some(({ id }) => id === movement.id);
    const takenBack = counted.filter(isTakenByTerminal).map(({ amount }) => -amount);
    const isOver = over === toCents(moved) || (isAmong && over === total(takenBack));
    return isOver || (isAmong && over < 0) ? [{ closing, isOver }] : [];
  });
  const over = found.filter(({ isOver }) => isOver);
  return over.find(({ closing }) => saysDay(movement.label, closing.date)) ?? over[0] ?? found[0];
}

/** What a customer got back is taken off in the closing of its day: a credit note would take it off once more. */
export function proposeNetClosing(likely: Likely) {
  const found = netClosingFor(likely);
  return {
    sure: found.filter((one) => !isDoubtful(one)),
    doubtful: found.filter(isDoubtful),
  };
}

function netClosingFor(likely: Likely): readonly Proposal[] {
  const { movement, pieces, netClosing: closing } = likely;
  const found = paidOutTooMuch(likely);
  if (found) {
    const { closing: own, isOver } = found;
    const state = own.paid > 0 || own.is_overpaid ? "sure" : "likely";
    return [
      {
        label: `Déjà déduit de «\u00a0${pieceName(own)}\u00a0»`,
        description: joined(own.date && inFewWords(own.date), "Remboursement d’un client"),
        lines: wholeLine("PIECE", own.id, movement),
        // Money comes back of what was paid: that has to be told first.
        state: isOver ? state : "doubtful",
      },
    ];
  }
  const piece = pieces.find(({ id }) => id === closing?.id);
  // Just paid, it has deducted nothing: given back, as much would be open again.
  const isPaid = piece !== undefined && piece.open > 0 && (piece.paid > 0 || piece.is_overpaid);
  if (!closing || !isPaid || !saysGivenBack(movement.label)) return [];
  // Who lent the company money, or paid for it, gets that back too.
  const isCustomer = closing.customers.some((label) => isNamedBy(movement.label, label));
  return [
    {
      label: `Déjà déduit de «\u00a0${closing.name}\u00a0»`,
      description: joined(piece.date && inFewWords(piece.date), "Remboursement d’un client"),
      lines: wholeLine("PIECE", closing.id, movement),
      // Beside its credit note nothing is filled in.
      state: isCustomer ? "sure" : "doubtful",
    },
  ];
}
