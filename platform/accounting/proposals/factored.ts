import { share, subtract, toCents, toEuros, total } from "../records/money";
import { inEuros, joined } from "../records/texts";
import { saysFactor } from "./category-words";
import { isBilled, type PayablePiece, pieceName } from "./known";
import type { Likely } from "./likely";
import type { LikelyPiece } from "./likely-piece";
import { billedFee, byDate, feeLine, type Proposal, wholePieceLine } from "./proposal";
import { summingUpTo, sumOf } from "./summing-up";

/** In percent: the rest is kept until the customer has paid. */
const FINANCED = [90, 85, 80, 95];
/** In days: invoices are sold when they are written. */
const SOON = 31;

/** What is left of it is held by a factor, or by the customer as a guarantee. */
export const isHeldBack = ({ open, paid }: Pick<PayablePiece, "open" | "paid">) =>
  FINANCED.some((percent) => Math.abs(toCents(paid) - share(total([open, paid]), percent)) <= 1);

/** A factor pays most of his clients' invoices at once, and the rest when their customers paid him. */
export function proposeFactored(likely: Likely): readonly Proposal[] {
  const { movement, moved, payable } = likely;
  if (movement.amount <= 0 || !saysFactor(movement.label)) return [];
  const billed = payable.filter((piece) => isBilled(piece) && !piece.is_foreign && piece.isBefore);
  const cents = toCents(moved);
  const rest = summingUpTo(
    billed.filter(({ paid }) => paid > 0),
    cents,
    1,
  );
  if (rest) return [proposalFor(rest, cents)];
  const unpaid = billed.filter(({ paid, apart }) => paid === 0 && apart <= SOON);
  const [financed] = FINANCED.flatMap((percent) =>
    // A rounded part tells its whole to the cent at best.
    [0, 1, -1].flatMap((off) => {
      const found = summingUpTo(unpaid, Math.round((cents * 100) / percent) + off, 1);
      return found ? [found] : [];
    }),
  ).toSorted((one, other) => one.length - other.length);
  return financed ? [proposalFor(financed, cents)] : proposeRestLessFee(likely, billed);
}

/** Of each invoice, in percent, with the interest of its weeks. */
const MOST_KEPT = 3;

/** When a customer has paid, the oldest invoices end in a row, less what the factor takes for it. */
function proposeRestLessFee(
  { moved, open: awaited }: Likely,
  billed: readonly LikelyPiece[],
): readonly Proposal[] {
  const cents = toCents(moved);
  const financed = billed.filter(({ paid }) => paid > 0).toSorted(byDate);
  const isLessFee = (some: readonly LikelyPiece[]) => {
    const kept = sumOf(some, 1) - cents;
    return (
      kept > 0 && kept <= share(total(some.flatMap(({ open, paid }) => [open, paid])), MOST_KEPT)
    );
  };
  const [rest] = financed
    .flatMap((_, more) =>
      financed.slice(more).map((__, first) => financed.slice(first, first + more + 1)),
    )
    .filter(isLessFee);
  if (!rest) return [];
  const fee = subtract(total(rest.map((piece) => piece.open)), cents);
  const bill = billedFee(fee, awaited);
  return [
    {
      label: namesOf(rest),
      description: joined(
        sumsOf(rest),
        `Moins ${inEuros(toEuros(fee))} de frais${bill.length > 0 ? " facturés" : "\u00a0?"}`,
      ),
      lines: [...rest.map(wholePieceLine), ...(bill.length > 0 ? bill : [feeLine(toEuros(fee))])],
      state: "doubtful",
    },
  ];
}

const namesOf = (found: readonly LikelyPiece[]) =>
  found.length === 1 ? found.map(pieceName).join() : `${found.length} pièces`;

const sumsOf = (found: readonly LikelyPiece[]) =>
  joined(
    ...found.map((piece) => joined(found.length > 1 && pieceName(piece), inEuros(piece.open))),
  );

function proposalFor(found: readonly LikelyPiece[], cents: number): Proposal {
  const whole = sumOf(found, 1);
  let left = cents;
  const lines = found.map((piece, index) => {
    const isLast = index === found.length - 1;
    const part = isLast ? left : Math.round((toCents(piece.open) * cents) / whole);
    left -= part;
    return { ...wholePieceLine(piece), amount: part / 100 };
  });
  return {
    label: namesOf(found),
    description: joined(
      sumsOf(found),
      whole === cents ? "Somme exacte" : `${Math.round((100 * cents) / whole)} % financés`,
    ),
    lines,
    state: "likely",
  };
}
