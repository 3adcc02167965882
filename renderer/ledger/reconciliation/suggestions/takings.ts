import { isOfTill } from "../../../../platform/accounting/records/settling";
import { formatDate } from "../../../forms/document-values";
import { joined } from "../../../foundation/values";
import { formatAmount } from "../../../tables/amount";
import { amountCents, amountToReconciliationInput } from "../../records/amounts";
import { pieceName } from "../counterparts";
import type { PayablePiece } from "../reconciliation-sql";
import { saysTakings } from "../unexplained";
import type { LikelyPieces } from "./likely-pieces";
import { type Suggestion, wholePieceLine } from "./suggestion";

/** What card services keep of a sale, at most. */
const HIGHEST_FEE = 0.05;

/** "REMISE CB 24/11" */
const saysDay = (text: string, date: string | null) =>
  date !== null && new RegExp(`\\b${date.slice(8)}[/.-]?${date.slice(5, 7)}`).test(text);

/** Closings of a till that card payments may be a part of; those of the very day that is told apart. */
export function tillsFor({ movement, moved, payable, isBefore }: LikelyPieces) {
  const isOfMonth = ({ date }: PayablePiece) =>
    date?.slice(0, 7) === movement.operation_date?.slice(0, 7);
  // A closing of the whole month bears its last day.
  const all = payable.filter(
    (piece) =>
      saysTakings(movement.label) &&
      isOfTill(piece.party) &&
      (isBefore(piece) || isOfMonth(piece)) &&
      piece.open > moved,
  );
  return { all, ofDay: all.filter(({ date }) => saysDay(movement.label, date)) };
}

/** Whoever pays by card is not named by the transfer that the service makes of it, less its fee. */
export function suggestPayouts(
  likely: LikelyPieces,
  ofDay: readonly PayablePiece[],
): readonly Suggestion[] {
  const { movement, open, payable, named, isBefore } = likely;
  if (movement.amount <= 0) return [];
  const sales = (ofDay.length > 0 ? ofDay : payable).filter(
    (piece) => !named.has(piece) && !piece.is_foreign && isBefore(piece),
  );
  const against = open.filter(({ sign }) => sign < 0);
  const found = sales.flatMap((sale): readonly Suggestion[] => {
    const refunds = against.filter(
      (piece) => piece.party !== null && piece.party === sale.party && isBefore(piece),
    );
    const [likeliest] = [refunds, []].flatMap((taken) => {
      const back = taken.reduce((sum, one) => sum + amountCents(one.open), 0);
      const cents = amountCents(sale.open) - back - amountCents(movement.amount);
      const fee = cents / 100;
      // Billed, it counts there already, and the bill is paid by it.
      const bill = against.find(
        (one) =>
          one.open === fee &&
          !taken.includes(one) &&
          (named.has(one) || one.category === "services_bancaires"),
      );
      // A platform that brings the customers keeps more, and bills it.
      const isBilled = bill !== undefined && named.has(bill);
      const isUsual = cents > 0 && (isBilled || cents <= amountCents(sale.open) * HIGHEST_FEE);
      return isUsual ? [{ taken, back: back / 100, fee, bill }] : [];
    });
    if (!likeliest) return [];
    const { taken, back, fee, bill } = likeliest;
    return [
      {
        label: pieceName(sale),
        description: joined(
          sale.date && formatDate(sale.date),
          formatAmount(sale.open),
          `Moins ${back > 0 ? `${formatAmount(back)} d’avoirs et ` : ""}${formatAmount(fee)} de frais${bill ? " facturés" : "\u00a0?"}`,
        ),
        lines: [
          ...[sale, ...taken, ...(bill ? [bill] : [])].map(wholePieceLine),
          ...(bill ? [] : [{ kind: "FEE", choice: "", amount: amountToReconciliationInput(-fee) }]),
        ],
        isSure: bill !== undefined,
        isDoubtful: bill === undefined && !saysTakings(movement.label),
      },
    ];
  });
  return found.toSorted((one, other) => Number(other.isSure) - Number(one.isSure));
}
