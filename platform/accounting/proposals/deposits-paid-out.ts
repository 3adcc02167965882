import { add, type Cents, subtract, toCents, toEuros } from "../records/money";
import { isUsualFee, paysOutInvoices, usualFee } from "../records/takings";
import { inEuros, joined } from "../records/texts";
import { isBilled } from "./known";
import type { Likely } from "./likely";
import type { LikelyPiece } from "./likely-piece";
import { feeLine, type Proposal, wholePieceLine } from "./proposal";

/** In days: what was paid by card is paid out in the same weeks. */
const PAID_OUT = 15;
/** Of more pieces too many come near to a sum. */
const MOST_PIECES = 10;
const MOST_TOGETHER = 4;

interface Part {
  readonly piece: LikelyPiece;
  readonly sum: Cents;
  readonly isDeposit: boolean;
}

/** A card service pays out a week's deposits, and what was sold, in one sum: the invoices of the deposits come later. */
export function proposeDeposits(likely: Likely): readonly Proposal[] {
  const { movement, payable, payer } = likely;
  if (movement.amount <= 0 || !paysOutInvoices(movement.label, payer)) return [];
  const parts = payable.flatMap((piece): readonly Part[] => {
    const { untold_deposit: deposit, is_foreign, isBefore, apart, open } = piece;
    if (is_foreign || !isBilled(piece)) return [];
    if (!isBefore) return deposit ? [{ piece, sum: toCents(deposit), isDeposit: true }] : [];
    return apart <= PAID_OUT ? [{ piece, sum: toCents(open), isDeposit: false }] : [];
  });
  if (parts.length > MOST_PIECES || !parts.some(({ isDeposit }) => isDeposit)) return [];
  const moved = toCents(movement.amount);
  const most = usualFee(movement.label, payer);
  const [found, another] = togetherIn(parts).filter((some) => {
    const sold = add(...some.map(({ sum }) => sum));
    return some.some(({ isDeposit }) => isDeposit) && isUsualFee(subtract(sold, moved), sold, most);
  });
  // What a service keeps differs by some cents: only one way to it means something.
  if (!found || another) return [];
  const fee = toEuros(subtract(add(...found.map(({ sum }) => sum)), moved));
  return [
    {
      label: `${found.length} pièces`,
      description: joined(
        ...found.map(({ piece, sum, isDeposit }) =>
          [isDeposit && "Acompte de", piece.party, inEuros(toEuros(sum))].filter(Boolean).join(" "),
        ),
        fee > 0 && `Moins ${inEuros(fee)} de frais\u00a0?`,
      ),
      lines: [
        ...found.map(({ piece, sum }) => ({ ...wholePieceLine(piece), amount: toEuros(sum) })),
        ...(fee > 0 ? [feeLine(fee)] : []),
      ],
      state: "doubtful",
    },
  ];
}

/** All ways to take two to four of them. */
function togetherIn(parts: readonly Part[]): readonly (readonly Part[])[] {
  let ways: readonly (readonly Part[])[] = [[]];
  for (const part of parts) {
    const more = ways.filter(({ length }) => length < MOST_TOGETHER).map((one) => [...one, part]);
    ways = ways.concat(more);
  }
  return ways.filter(({ length }) => length > 1);
}
