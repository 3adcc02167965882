import { isKnownToPayOut } from "../../../../platform/accounting/records/takings";
import { formatDate } from "../../../forms/document-values";
import { joined } from "../../../foundation/values";
import { amountToReconciliationInput } from "../../records/amounts";
import { categoriesTold } from "../category-words";
import {
  fitsSide,
  type Known,
  type Movement,
  type TransferChoice,
  transferChoices,
} from "../counterparts";
import type { PayablePiece } from "../reconciliation-sql";
import { type LikelyPieces, likelyPieces } from "./likely-pieces";
import { suggestPiece } from "./one-piece";
import { paidPieces } from "./paid-pieces";
import { suggestSums } from "./several-pieces";
import type { Suggestion } from "./suggestion";
import { closingsOfDay, suggestClosings, suggestPayouts } from "./takings";
import { suggestTaxes } from "./taxes";

/** In days. */
const USUAL_TRANSFER = 3;

const wholeLine = (kind: string, choice: string, { amount }: Movement) => [
  { kind, choice, amount: amountToReconciliationInput(Math.abs(amount)) },
];

function suggestTransfer(transfer: TransferChoice, movement: Movement): Suggestion {
  const { value, label, detail = "", isUndone } = transfer;
  return {
    label: joined(isUndone ? "Annulation" : "Virement entre comptes", label),
    description: detail,
    lines: wholeLine("TXN_TO_TXN", value, movement),
  };
}

/** What such a movement was for before, and what the bank's words say. */
function suggestCategories(
  known: Known,
  movement: Movement,
  { payable, instalments, isExact }: LikelyPieces,
) {
  const { categories = [], usual = [] } = known;
  /** Told without its paper, which is there, a cost would stand in the books twice. */
  const hasPaper = (category: string | undefined) =>
    instalments.length > 0 ||
    payable.some((piece) => isExact(piece) && piece.category === category);
  const taxes = suggestTaxes(known, movement).filter(({ lines }) => !hasPaper(lines[0]?.choice));
  if (taxes.length > 0) return taxes;
  const asBefore = usual.flatMap(({ category, date, is_undone }): readonly Suggestion[] => {
    if (hasPaper(category)) return [];
    const found = categories.find((one) => one.category === category);
    const label = found && fitsSide(found, movement) ? found.label : undefined;
    const description = `${is_undone ? "Annule" : "Comme"} le mouvement du ${formatDate(date)}`;
    const lines = wholeLine("DIRECT", category, movement);
    return label ? [{ label, description, lines, isSure: true }] : [];
  });
  const told = categoriesTold(known, movement)
    .filter(({ category }) => category !== usual[0]?.category)
    .filter(({ category }) => !hasPaper(category))
    .map(({ category, label, meaning }) => ({
      label,
      description: joined("Sans pièce", meaning, "Nom reconnu"),
      lines: wholeLine("DIRECT", category, movement),
    }));
  return forWhichYear(known, movement, [...asBefore, ...told]);
}

const contributions: ReadonlySet<string | undefined> = new Set([
  "urssaf",
  "gerant_securite_sociale",
]);

/**
 * The micro regime took all costs of its last year off at once: who pays contributions for it in the next one takes
 * money for himself. Which year they are for is left to him, and what he said then isn't so of later ones.
 */
function forWhichYear(
  { categories = [], microYear }: Known,
  movement: Movement,
  found: readonly Suggestion[],
): readonly Suggestion[] {
  const own = categories.find(({ category }) => category === "remboursement_cca");
  const isOwn = ({ lines }: Suggestion) => lines[0]?.choice === own?.category;
  const isPaid =
    movement.amount < 0 && found.some(({ lines }) => contributions.has(lines[0]?.choice));
  if (!own || !isPaid || !(microYear || found.some(isOwn))) return found;
  const unsure = found.map((one) => ({ ...one, isSure: false }));
  const charges = unsure.filter((one) => !isOwn(one));
  if (!microYear) return [...charges, ...unsure.filter(isOwn)];
  return [
    {
      label: own.label,
      description: `Pour des cotisations sur vos recettes de ${microYear}\u00a0: le régime micro les couvre déjà, elles ne sont pas une charge`,
      lines: wholeLine("DIRECT", own.category, movement),
    },
    ...charges,
  ];
}

/** What a movement was most likely for. */
export function suggestionsFor(known: Known, movement: Movement): readonly Suggestion[] {
  const likely = likelyPieces(known, movement);
  const { moved, payable, instalments, named, isExact, isBefore, isTakings } = likely;
  const suggest = (piece: PayablePiece) => suggestPiece(piece, likely);
  const together = suggestSums(likely);
  const ofDay = closingsOfDay(likely);
  const lessFee = suggestPayouts(likely, ofDay);
  const toldPieces = new Set(
    [...together, ...lessFee].flatMap(({ lines }) => lines.map(({ choice }) => choice)),
  );
  const isTold = ({ id }: PayablePiece) => toldPieces.has(id);
  const isKnownPayer = isKnownToPayOut(movement.label, likely.payer);
  const counting = (isTakings ? suggestClosings(likely, ofDay) : [])
    // A service that is new here may pay out another shop's sales than the till's.
    .filter(({ isSure }) => isKnownPayer || isSure)
    .filter(({ lines }) => !lines.some(({ choice }) => choice && toldPieces.has(choice)));
  // Others' alone stand beside the question where the money comes from: his own is missing, or told already.
  const closings = counting.every(({ isDoubtful }) => isDoubtful) ? [] : counting;
  const isClosing = ({ id }: PayablePiece) =>
    closings.some(({ lines }) => lines.some(({ choice }) => choice === id));
  const paid = paidPieces(likely);
  const { movements = [] } = known;
  const transfers = transferChoices(movements, movement, { days: USUAL_TRANSFER });
  const slowTransfers = transfers.length > 0 ? [] : transferChoices(movements, movement);
  const rank = (piece: PayablePiece) =>
    (piece.open < moved && !piece.is_foreign ? 2 : 0) + (isBefore(piece) ? 0 : 1);
  return [
    ...payable.filter((piece) => isExact(piece) && named.has(piece)).map(suggest),
    ...instalments.map((piece) => ({ ...suggest(piece), isSure: true })),
    ...together,
    ...transfers.map((one) => ({
      ...suggestTransfer(one, movement),
      isSure: transfers.length === 1,
    })),
    ...suggestCategories(known, movement, likely),
    ...paid.onceMore.map(suggest),
    ...payable
      .filter((piece) => isExact(piece) !== named.has(piece) && !isTold(piece) && !isClosing(piece))
      .filter((piece) => !instalments.includes(piece))
      // 100 are rather a part of 250 than too much for 80, and rather for a piece that was written by then.
      .toSorted((a, b) => rank(a) - rank(b))
      .map(suggest),
    ...closings,
    ...slowTransfers.map((one) => suggestTransfer(one, movement)),
    ...lessFee,
    ...paid.others.map(suggest),
    ...paid.takenBack.map(suggest),
  ].slice(0, 3);
}

/** Closings that money from somebody unknown may be a part of, beside what was proposed for it. */
export function closingsBeside(
  known: Known,
  movement: Movement,
  proposed: readonly Suggestion[] = [],
): readonly Suggestion[] | "above" {
  if (known.payer?.told === "other") return [];
  const told = new Set(proposed.flatMap(({ lines }) => lines.map(({ choice }) => choice)));
  const found = suggestClosings(likelyPieces(known, movement));
  const others = found.filter(
    ({ lines }) => !lines.some(({ choice }) => choice && told.has(choice)),
  );
  return found.length > 0 && others.length === 0 ? "above" : others;
}
