import { type Cents, subtract, toCents, toEuros, total } from "../records/money";
import { chargesFrenchVat, isInUnion } from "../records/third-parties";
import { isBilled, type Movement } from "./known";
import type { Likely } from "./likely";
import type { LikelyPiece } from "./likely-piece";
import type { Together } from "./several-customers";

/** In euros: what the banks between take of a transfer. */
const MOST_KEPT = 40;

const isKept = (kept: Cents, owed: Cents) =>
  kept >= 100 && kept <= Math.min(100 * MOST_KEPT, owed / 10);

/** Who tells several numbers pays all of these invoices: what is missing was kept on the way. */
export function paidByNumbers({ movement, payable }: Likely): readonly Together[] {
  const found = payable.filter((one) => one.isNumbered && isBilled(one) && !one.is_foreign);
  const owed = total(found.map(({ open }) => open));
  const isWhole = isKept(subtract(owed, toCents(movement.amount)), owed);
  return isWhole && found.length > 1
    ? [{ party: found[0]?.party ?? "", found, state: "likely" }]
    : [];
}

/** A customer in Switzerland pays all of his invoice, and banks on the way keep 12 €. Within the Union they may not. */
export function keptAbroad(piece: LikelyPiece, { amount }: Movement): number {
  const place = { country: piece.country ?? "FR", vatNumber: undefined };
  const isAbroad = !isInUnion(place) && !chargesFrenchVat(place);
  const isPaid = amount > 0 && piece.nature === "FACTURE_CLIENT" && piece.isNamed;
  const owed = toCents(piece.open);
  const kept = subtract(owed, toCents(Math.abs(amount)));
  return isAbroad && isPaid && isKept(kept, owed) && !piece.is_foreign ? toEuros(kept) : 0;
}
