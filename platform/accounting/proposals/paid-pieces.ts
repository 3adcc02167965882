import { isNamedBy, isOfTerminal } from "../records/bank-texts";
import { subtract, toCents, total } from "../records/money";
import { plainWords } from "../records/names";
import { inFewWords, joined } from "../records/texts";
import { distance, type Known, type PayablePiece, pieceName } from "./known";
import type { LikelyPieces } from "./likely-pieces";
import { type Proposal, wholeLine } from "./proposal";

/** "CHEQUE IMPAYE 7781299": the bank names neither who wrote it nor his invoice. */
export const saysBounced = (text: string) => /\b(impayes?|rejet\w*)\b/.test(plainWords(text));

/** "REMB CB CLIENT", "CONTESTATION CARTE": money that a customer gets back. */
export const saysGivenBack = (text: string) =>
  /\b(avoirs?|remb\w*|contestations?|litiges?|chargebacks?)\b/.test(plainWords(text));

/** A payment that the bank took back, without a word on whose it was. */
const saysTakenBack = (text: string) => saysBounced(text) || saysGivenBack(text);

/** In days: who pays twice by mistake does so soon, and a fee comes back each month. */
const SOON = 20;

/** A month's fee is often paid before its invoice is written, and then looks like that of the last month. */
export const isRatherNext = (
  piece: PayablePiece,
  { movement, isPaidAgain }: Pick<LikelyPieces, "movement" | "isPaidAgain">,
) =>
  movement.amount > 0 && isPaidAgain(piece) && distance(piece.date, movement.operation_date) > SOON;

/** The closing of which the bank's terminal paid out just so much more than it tells. */
const paidOutTooMuch = ({ movement, moved, pieces }: LikelyPieces) =>
  isOfTerminal(movement.label) && movement.amount < 0
    ? pieces.find(({ means }) => {
        const cards = means?.payouts.filter(({ label }) => isOfTerminal(label)) ?? [];
        const over = subtract(total(cards.map(({ amount }) => amount)), toCents(means?.card ?? 0));
        return typeof means?.card === "number" && over === toCents(moved);
      })
    : undefined;

/** What a customer got back is taken off in the closing of its day: a credit note would take it off once more. */
export function proposeNetClosing(
  { netClosing: closing }: Known,
  likely: LikelyPieces,
): readonly Proposal[] {
  const { movement, pieces } = likely;
  const own = paidOutTooMuch(likely);
  if (own) {
    return [
      {
        label: `Déjà déduit de «\u00a0${pieceName(own)}\u00a0»`,
        description: joined(own.date && inFewWords(own.date), "Remboursement d’un client"),
        lines: wholeLine("PIECE", own.id, movement),
        isSure: true,
      },
    ];
  }
  const piece = pieces.find(({ id }) => id === closing?.id);
  const isPaid = piece !== undefined && (piece.paid > 0 || piece.is_overpaid);
  if (!closing || !isPaid || !saysGivenBack(movement.label)) return [];
  // Who lent the company money, or paid for it, gets that back too.
  const isCustomer = closing.customers.some((label) => isNamedBy(movement.label, label));
  return [
    {
      label: `Déjà déduit de «\u00a0${closing.name}\u00a0»`,
      description: joined(piece.date && inFewWords(piece.date), "Remboursement d’un client"),
      lines: wholeLine("PIECE", closing.id, movement),
      // Beside its credit note nothing is filled in.
      isSure: isCustomer,
      isDoubtful: !isCustomer,
    },
  ];
}

/** Pieces that are paid already, and that a movement may pay once more or give back. */
export function paidPieces(likely: LikelyPieces) {
  const { movement, moved, pieces, payable, named, isExpected, isAlong, isPaidAgain } = likely;
  /** A bill of each month: what is paid once more has one of its own. */
  const isSeries = ({ party }: PayablePiece) =>
    pieces.filter((one) => one.party === party && one.open === 0 && isAlong(one)).length > 1;
  const settled = pieces
    .filter((piece) => piece.open === 0 && named.has(piece))
    .filter((piece) => !isAlong(piece) || !isSeries(piece))
    // While an invoice of 100 is open, 100 are hardly for last month's, nor for one of 250 that is paid already.
    .filter((piece) => !isExpected || (piece.paid === moved && !isAlong(piece)));
  /** "VIR LOLA VEY" 240, whose invoice of 240 counts as paid in cash: hardly for what another one owes. */
  const isOnceMore = (piece: PayablePiece) =>
    isPaidAgain(piece) && piece.paid === moved && !payable.some((one) => named.has(one));
  return {
    onceMore: settled.filter(isOnceMore),
    others: settled.filter((piece) => !isOnceMore(piece)),
    takenBack: pieces
      .filter((piece) => saysTakenBack(movement.label) && !named.has(piece) && !isAlong(piece))
      .filter(({ open, paid }) => open === 0 && paid === moved),
  };
}
