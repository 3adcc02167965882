import {
  isByCard,
  isDirectDebit,
  isRemittance,
  isTransfer,
  meansOf,
  tellsBillBeside,
  tellsMonthOf,
} from "../records/bank-texts";
import { addMonths, type Day, daysBetween, endOfMonth } from "../records/days";
import { isOfTill } from "../records/settling";
import { inEuros, inFewWords, joined } from "../records/texts";
import { distance, isFormerDebt, isOfAll, type PayablePiece, pieceName } from "./known";
import type { Likely } from "./likely";
import type { LikelyPiece } from "./likely-piece";
import { FIRST_WEEKS } from "./owed-before";
import type { PaidOut } from "./paid-out";
import { type Proposal, pieceLine, wholeLine } from "./proposal";
import { isPartTaken } from "./unlikely-pieces";

/** Takings on their way (511), then what customers and suppliers owed in one sum: as the former books told it. */
const rests = ["valeurs_encaissement", "avant_reprise"];

/** In days: only a bank's own terminal pays out sooner. */
const SOONEST = 3;
/** In days: a week that began before, and what its payout takes. */
const FIRST_WEEK = 13;

/** Last, where nothing else is likely. */
export type FormerPlace = "first" | "beside" | "last";

interface Former {
  readonly place: FormerPlace;
  readonly proposal: Proposal;
}

/** While money still comes for what the former books counted. */
interface FirstWeeks extends Likely {
  readonly begun: Day;
  /** Since then. */
  readonly days: number;
}

/**
 * What is paid in the first weeks of books that somebody else kept before was often sold or bought in his time: its
 * piece isn't here, and none of ours is paid by it.
 */
export function proposeFormer(likely: Likely, paidOut: PaidOut): Former | undefined {
  const { movement, categories, isTakings } = likely;
  const rest = rests
    .flatMap((code) => categories.filter(({ category }) => category === code))
    .find(({ side }) => movement.amount > 0 || side !== "IN");
  const weeks = firstWeeks(likely);
  const inOneSum = weeks && !isTakings ? proposeOneOfAll(weeks) : undefined;
  if (!weeks || !rest || inOneSum) return inOneSum;
  const place = isTakings ? placeOfTakings(weeks, paidOut) : placeOfDebt(weeks);
  return (
    place && {
      place,
      proposal: {
        label: rest.label,
        description: joined(
          `Avant le ${inFewWords(weeks.begun)}`,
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
 * Balances that tell in one sum what all owed name nobody: it is his whose only invoices here are later. The window
 * offers it beside its question for all others.
 */
function proposeOneOfAll(weeks: FirstWeeks): Former | undefined {
  const { movement, moved, payable, begun } = weeks;
  const all = payable.find((piece) => isOfAll(piece) && piece.open >= moved);
  /** Who takes the money himself takes all of a bill, and none of his is just that. */
  const isOtherDebit = ({ nature }: PayablePiece) =>
    isDirectDebit(movement.label) && nature === "FACTURE_FOURNISSEUR";
  const isLater = payable.some(
    (piece) => piece.isNamed && (isOtherDebit(piece) || isAfterFormer(piece, weeks)),
  );
  if (!all || !isLater || placeOfDebt(weeks) !== "first") return undefined;
  return {
    place: "first",
    proposal: {
      label: pieceName(all),
      description: joined(
        `Avant le ${inFewWords(begun)}`,
        inEuros(all.open),
        "Ses factures ici sont plus récentes",
      ),
      lines: [pieceLine(all, movement)],
      state: "doubtful",
    },
  };
}

function firstWeeks(likely: Likely): FirstWeeks | undefined {
  const { movement, moved, payable, begun } = likely;
  const { amount, label, operation_date: date } = movement;
  const days = begun && date ? daysBetween(begun, date) : -1;
  const longest = amount < 0 && isByCard(label) ? SOONEST : FIRST_WEEKS;
  const isNamed = payable.some(
    (piece) => isFormerDebt(piece) && !isOfAll(piece) && (piece.isNamed || piece.isExact),
  );
  /** Health insurers pay within days what a practice's list of the month counts. */
  const isOfList =
    amount > 0 &&
    meansOf(label) === "insurer" &&
    days > FIRST_WEEK &&
    payable.some(({ party, open }) => isOfTill(party) && open >= moved);
  if (!begun || days < 0 || days > longest || isNamed || isOfList) return undefined;
  return { ...likely, begun, days };
}

/** Sold before, and paid out now. */
function placeOfTakings(
  weeks: FirstWeeks,
  { closings: [closing], isInvoiced }: PaidOut,
): FormerPlace | undefined {
  const { movement, moved, payable, payer, begun, days } = weeks;
  if (payer.told === "takings") return undefined;
  if (isInvoiced && !closing) return days < SOONEST ? "first" : "last";
  /** Of a week or month that still runs, its share of days: twice as much, for no day is like another. */
  const soldByThen = payable
    .filter(({ id }) => closing?.lines.some(({ choice }) => choice === id))
    .reduce((sum, piece) => {
      const all = Math.max(daysBetween(begun, piece.date ?? begun) + 1, 1);
      return sum + piece.open * Math.min((2 * days) / all, 1);
    }, 0);
  /** Members are debited for the whole month at its beginning, and what is lacking is a fee. */
  const isWhole = closing?.lines.some(({ kind }) => kind === "FEE") === true;
  const isSooner = days < SOONEST && !isRemittance(movement.label);
  return !isOwed(weeks) && ((soldByThen < moved && !isWhole) || isSooner) ? "first" : "beside";
}

/** What a customer owed before, or the company itself. */
function placeOfDebt(weeks: FirstWeeks): FormerPlace | undefined {
  const { movement, moved, pieces, begun } = weeks;
  const isDebited = isDirectDebit(movement.label);
  const named = pieces.filter(({ isNamed }) => isNamed);
  /** His bill of now was paid by the same sum: the next one lacks. */
  const isPaidSo = ({ open, paid, date }: PayablePiece) =>
    open === 0 && paid === moved && (date ?? "") >= begun;
  if (isDebited && named.some(isPaidSo)) return undefined;
  const later = named.filter((piece) => isAfterFormer(piece, weeks));
  const isLater = later.some(({ isExact }) => isExact) || later.length === named.length;
  if (named.length > 0) {
    return (movement.amount > 0 && !isLater) || isOwed(weeks) ? "beside" : "first";
  }
  // Who takes money each month has a bill of now.
  return isDebited ? undefined : "last";
}

/** The balances name the party of a movement. */
export const isNamedDebtor = ({ payable }: Likely) =>
  payable.some((piece) => isFormerDebt(piece) && piece.isNamed);

/** Or they hold what all owe in one sum, of which money comes in the first weeks. */
export const isFormerDebtor = (likely: Likely) =>
  isNamedDebtor(likely) ||
  (distance(likely.begun, likely.movement.operation_date) <= FIRST_WEEKS &&
    likely.payable.some(
      (piece) => isFormerDebt(piece) && isOfTill(piece.party) && piece.open >= likely.moved,
    ));

/**
 * "FACT DÉCEMBRE" pays no bill of the end of January, nor "FA 2026-118" F-701, nor does who sends money himself pay the
 * bill that is written next: as much was owed when the books began.
 */
export function isAfterFormer(piece: LikelyPiece, { movement, begun }: Likely): boolean {
  const { amount, label } = movement;
  if (!begun || piece.isNumbered || isFormerDebt(piece) || isOfTill(piece.party)) return false;
  const date = piece.date ?? begun;
  const told = [1, 2, 3]
    .map((count) => endOfMonth(addMonths(begun, -count)))
    .find((end) => tellsMonthOf(label, end));
  if (told && !tellsMonthOf(label, date)) return daysBetween(told, date) > FIRST_WEEK;
  // Wages are paid some days before their slip's.
  const isBill = piece.nature === (amount < 0 ? "FACTURE_FOURNISSEUR" : "FACTURE_CLIENT");
  // Some banks write a customer's name alone.
  return (
    isBill &&
    (amount > 0 || isTransfer(label)) &&
    (!piece.isWritten || tellsBillBeside(label, piece.number))
  );
}

/** A bill of now that this may pay, in part or at its own rate. */
function isOwed(likely: Likely) {
  const { movement, moved, payable } = likely;
  const isIn = movement.amount > 0;
  /** Energy is billed after its instalments. Where it is billed each month, the next bill is of about this sum. */
  const isBilledLater = ({ category, open }: PayablePiece) =>
    category === "energie" && open >= 2 * moved;
  return payable.some(
    (piece) =>
      (isIn || piece.isWritten || isBilledLater(piece)) &&
      !isAfterFormer(piece, likely) &&
      !isOfAll(piece) &&
      !isPartTaken(piece, likely) &&
      (piece.isExact || (!isIn && piece.isNamed && (piece.is_foreign || piece.open > moved))),
  );
}

/**
 * A week that began in the former books is paid out at once: what a first payout holds beside the closings that are over
 * was sold before, rather than in the week that still runs. Each later payout would lag behind otherwise.
 */
export function proposeSharedWeek(
  { movement, payer, pieces, categories, begun }: Likely,
  { closings: [closing] }: PaidOut,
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
