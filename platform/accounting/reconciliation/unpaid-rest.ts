import { choices, type Raised, raise } from "../pieces/blocking";
import type { Facts } from "../pieces/facts";
import { mayBeDiscount } from "../records/given-up";
import { add, type Cents, formatAmount } from "../records/money";
import { isOfTill } from "../records/settling";

/** A garage's bill, whose damage an insurer may have paid to the garage himself. */
export const isRepair = (facts: Facts) =>
  facts.kind === "invoice" &&
  facts.variant === "invoice" &&
  facts.side === "purchase" &&
  facts.category === "entretien_reparation";

/** Who deducts the VAT of a repair gets the damage without it from his insurer, and pays it himself. */
export function isVatAlone(facts: Facts, paid: Cents): boolean {
  if (facts.kind !== "invoice" || !isRepair(facts) || paid === 0) return false;
  return Math.abs(paid - add(...facts.lines.map(({ vat }) => vat))) <= 1;
}

/** What its party took off for being paid early. Of a till's closing a service keeps its fee. */
const mayBeDiscounted = (facts: Facts, paid: Cents, left: Cents) =>
  facts.kind === "invoice" &&
  facts.variant === "invoice" &&
  !facts.foreign &&
  !isOfTill(facts.receiver?.name) &&
  mayBeDiscount(left, add(paid, left));

/** Whether the rest of a piece is still owed. What is likelier is answered first. */
export function restQuestion(facts: Facts, paid: Cents, left: Cents): Raised {
  const owed = { value: "keep", label: "Le reste est encore dû" };
  const insured = { value: "insurer", label: "L’assurance a payé le reste" };
  const discount = { value: "discount", label: "C’est un escompte" };
  return isVatAlone(facts, paid)
    ? raise(
        "partial_payment",
        `Seule la TVA de cette réparation est réglée\u00a0: il reste ${formatAmount(left)}. L’assurance a-t-elle payé cette somme au réparateur\u00a0?`,
        choices(insured, owed),
      )
    : raise(
        "partial_payment",
        `Cette pièce est réglée en partie\u00a0: il reste ${formatAmount(left)}.`,
        choices(
          owed,
          ...(isRepair(facts) ? [insured] : []),
          ...(mayBeDiscounted(facts, paid, left) ? [discount] : []),
        ),
      );
}
