import { inFewWords, joined } from "../records/texts";
import { distance, isBilled, type Movement, type OpenMovement } from "./known";
import type { Likely } from "./likely";
import { type Proposal, wholeLine } from "./proposal";
import { nameTheSame } from "./same-name";
import { saysBounced, saysGivenBack } from "./says-given-back";

/** In days: who can't deliver may tell so months after the order. */
const LONGEST_ORDER = 400;

/**
 * What was paid without any piece, as a deposit on a quote is, and came back to the same account: together they are
 * nothing, and no piece will tell of them. Of either the other one.
 */
export function returnedPayments(
  { id, amount }: Pick<Movement, "id" | "amount">,
  movements: readonly OpenMovement[],
): readonly OpenMovement[] {
  const own = movements.find((one) => one.id === id);
  if (!own) return [];
  return movements.filter((one) => {
    const [paid, back] = amount < 0 ? [own, one] : [one, own];
    return (
      one.amount === -amount &&
      one.place === own.place &&
      (paid.date ?? "") <= (back.date ?? "") &&
      distance(paid.date, back.date) <= LONGEST_ORDER &&
      // A customer whose debit bounced, or who got his money back, pays anew.
      !saysBounced(paid.label) &&
      !saysGivenBack(paid.label) &&
      nameTheSame(paid.label, back.label)
    );
  });
}

export function proposeReturned(likely: Likely): readonly Proposal[] {
  const { movement, movements, payer, pieces } = likely;
  const [other] = returnedPayments(movement, movements);
  if (!other) return [];
  const isCustomer = payer.told === "other" || pieces.some((one) => isBilled(one) && one.isNamed);
  return [
    {
      label: joined("Paiement rendu", other.label),
      description: joined(other.date && inFewWords(other.date), "Montant exact", "Sans pièce"),
      lines: wholeLine("TXN_TO_TXN", other.id, movement),
      // He buys here too, and may have paid an invoice that isn't there yet.
      state: isCustomer ? "doubtful" : "likely",
    },
  ];
}
