import { isByCard, isDirectDebit, isRemittance, meansOf } from "../records/bank-texts";
import { daysBetween } from "../records/days";
import { isOfTill } from "../records/settling";
import { inFewWords, joined } from "../records/texts";
import { isFormerDebt, type PayablePiece, pieceName } from "./known";
import type { Likely } from "./likely";
import { type Proposal, wholeLine } from "./proposal";

/** Takings on their way (511), then what customers and suppliers owed in one sum: as the former books told it. */
const rests = ["valeurs_encaissement", "avant_reprise"];

/** In days: marketplaces pay in the next month, and suppliers are paid after 30 days and their month's end. */
const LONGEST = 61;
/** In days: only a bank's own terminal pays out sooner. */
const SOONEST = 3;
/** In days: a week that began before, and what its payout takes. */
const FIRST_WEEK = 13;

export interface Former {
  /** Last, where nothing else is likely. */
  readonly place: "first" | "beside" | "last";
  readonly proposal: Proposal;
}

/**
 * What is paid in the first weeks of books that somebody else kept before was often sold or bought in his time: its
 * piece isn't here, and none of ours is paid by it.
 */
export function proposeFormer(
  likely: Likely,
  closing: Proposal | undefined,
  isInvoiced: boolean,
): Former | undefined {
  const { movement, moved, payer, pieces, payable, isTakings, categories, begun } = likely;
  const { amount, label, operation_date: date } = movement;
  const days = begun && date ? daysBetween(begun, date) : -1;
  const isIn = amount > 0;
  const rest = rests
    .flatMap((code) => categories.filter(({ category }) => category === code))
    .find(({ side }) => isIn || side !== "IN");
  const isNamed = payable.some((piece) => isFormerDebt(piece) && (piece.isNamed || piece.isExact));
  const longest = !isIn && isByCard(label) ? SOONEST : LONGEST;
  if (!begun || !rest || isNamed || days < 0 || days > longest) return undefined;
  /** Energy is billed after its instalments. Where it is billed each month, the next bill is of about this sum. */
  const isBilledLater = ({ category, open }: PayablePiece) =>
    category === "energie" && open >= 2 * moved;
  /** A bill of now that this may pay, in part or at its own rate. */
  const isOwed = payable.some(
    (piece) =>
      (isIn || piece.isWritten || isBilledLater(piece)) &&
      (piece.isExact || (!isIn && piece.isNamed && (piece.is_foreign || piece.open > moved))),
  );
  const isPaidSo = ({ open, paid, date }: PayablePiece) =>
    open === 0 && paid === moved && (date ?? "") >= begun;
  /** Of a week or month that still runs, its share of days: twice as much, for no day is like another. */
  const soldByThen = payable
    .filter(({ id }) => closing?.lines.some(({ choice }) => choice === id))
    .reduce((sum, piece) => {
      const all = Math.max(daysBetween(begun, piece.date ?? begun) + 1, 1);
      return sum + piece.open * Math.min((2 * days) / all, 1);
    }, 0);
  /** Health insurers pay within days what a practice's list of the month counts. */
  const isOfList =
    isIn &&
    meansOf(label) === "insurer" &&
    days > FIRST_WEEK &&
    payable.some(({ party, open }) => isOfTill(party) && open >= moved);
  const placeOf = (): Former["place"] | undefined => {
    if (isOfList) return undefined;
    if (isTakings && payer.told === "takings") return undefined;
    if (isTakings) {
      const isSooner = days < SOONEST && !isRemittance(label);
      if (isInvoiced && !closing) return days < SOONEST ? "first" : "last";
      return !isOwed && (soldByThen < moved || isSooner) ? "first" : "beside";
    }
    // His bill of now was paid by the same sum: the next one lacks.
    if (isDirectDebit(label) && pieces.some((one) => one.isNamed && isPaidSo(one))) {
      return undefined;
    }
    if (pieces.some(({ isNamed }) => isNamed)) return isIn || isOwed ? "beside" : "first";
    // Who takes money each month has a bill of now.
    return isDirectDebit(label) ? undefined : "last";
  };
  const place = placeOf();
  return (
    place && {
      place,
      proposal: {
        label: rest.label,
        description: joined(
          `Avant le ${inFewWords(begun)}`,
          "Sans pièce",
          // Who is taxed on what was paid had no books that count it.
          (rest.category === "avant_reprise" && rest.meaning) ||
            "Déjà compté dans vos anciens comptes",
        ),
        lines: wholeLine("DIRECT", rest.category, movement),
        // A lost receipt looks the same.
        state: "doubtful",
      },
    }
  );
}

/**
 * A week that began in the former books is paid out at once: what a first payout holds beside the closings that are over
 * was sold before, rather than in the week that still runs. Each later payout would lag behind otherwise.
 */
export function proposeSharedWeek(
  { movement, payer, pieces, categories, begun }: Likely,
  closing: Proposal | undefined,
): readonly Proposal[] {
  const { operation_date: date } = movement;
  const rest = categories.find(({ category }) => category === "valeurs_encaissement");
  if (!begun || !date || !rest || !closing || payer.told === "takings") return [];
  const isRunning = (choice: string) =>
    pieces.some((piece) => piece.id === choice && (piece.date ?? "") > date && piece.sign > 0);
  const sold = closing.lines.filter(({ kind }) => kind === "PIECE");
  const later = sold.filter(({ choice }) => isRunning(choice));
  const [over] = sold;
  const isShared = later.length === 1 && over !== undefined && !later.includes(over);
  if (!isShared || daysBetween(begun, date) > FIRST_WEEK) return [];
  const piece = pieces.find(({ id }) => id === over.choice);
  return [
    {
      ...closing,
      label: `${piece ? pieceName(piece) : closing.label} et ${rest.label}`,
      description: joined(
        piece?.date && inFewWords(piece.date),
        `Le reste d’avant le ${inFewWords(begun)}`,
        "Premier versement\u00a0: est-ce bien pour ces ventes\u00a0?",
      ),
      lines: closing.lines.map((line) =>
        later.includes(line) ? { ...line, kind: "DIRECT", choice: rest.category } : line,
      ),
    },
  ];
}
