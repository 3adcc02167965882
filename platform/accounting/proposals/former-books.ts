import { isByCard, isRemittance } from "../records/bank-texts";
import { daysBetween } from "../records/days";
import { inFewWords, joined } from "../records/texts";
import type { Known } from "./known";
import type { LikelyPieces } from "./likely-pieces";
import { type Proposal, wholeLine } from "./proposal";

/** Takings on their way (511), then what customers and suppliers owed in one sum: as the former books told it. */
const rests = ["valeurs_encaissement", "avant_reprise"];

/** In days: marketplaces pay in the next month, and suppliers are paid after 30 days and their month's end. */
const LONGEST = 61;
/** In days: only a bank's own terminal pays out sooner. */
const SOONEST = 3;

/**
 * What is paid in the first weeks of books that somebody else kept before was often sold or bought in his time: its
 * piece isn't here, and none of ours is paid by it.
 */
export function proposeFormer(
  { categories, begun }: Known,
  { movement, moved, payer, payable, named, isExact, isWritten, isTakings }: LikelyPieces,
  closing: Proposal | undefined,
): { readonly isLikeliest: boolean; readonly proposal: Proposal } | undefined {
  const { amount, label, operation_date: date } = movement;
  const days = begun && date ? daysBetween(begun, date) : -1;
  const isIn = amount > 0;
  const rest = rests
    .flatMap((code) => categories.filter(({ category }) => category === code))
    .find(({ side }) => isIn || side !== "IN");
  // Debts of the former books, which have no piece, bear the id of who owes them.
  const isNamed = payable.some(
    (piece) => piece.id.includes(" ") && (named.has(piece) || isExact(piece)),
  );
  const isOfBefore = isIn ? isTakings && payer.told !== "takings" : named.size > 0;
  const longest = !isIn && isByCard(label) ? SOONEST : LONGEST;
  if (!begun || !rest || isNamed || !isOfBefore || days < 0 || days > longest) return undefined;
  /** A bill of now that this may pay, in part or at its own rate. */
  const isOwed = payable.some(
    (piece) =>
      isExact(piece) ||
      (!isIn && named.has(piece) && isWritten(piece) && (piece.is_foreign || piece.open > moved)),
  );
  /** Of a week or month that still runs, its share of days: twice as much, for no day is like another. */
  const soldByThen = payable
    .filter(({ id }) => closing?.lines.some(({ choice }) => choice === id))
    .reduce((sum, piece) => {
      const all = Math.max(daysBetween(begun, piece.date ?? begun) + 1, 1);
      return sum + piece.open * Math.min((2 * days) / all, 1);
    }, 0);
  return {
    isLikeliest:
      !isOwed && (!isIn || soldByThen < moved || (days < SOONEST && !isRemittance(label))),
    proposal: {
      label: rest.label,
      description: joined(
        `Avant le ${inFewWords(begun)}`,
        "Sans pièce",
        // A micro business counts a sale when its money comes.
        (isIn && rest.category === "avant_reprise" && rest.meaning) ||
          "Déjà compté dans vos anciens comptes",
      ),
      lines: wholeLine("DIRECT", rest.category, movement),
      // A lost receipt looks the same.
      isDoubtful: true,
    },
  };
}
