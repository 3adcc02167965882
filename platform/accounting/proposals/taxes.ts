import { subtract, toCents, toEuros } from "../records/money";
import { inEuros, joined } from "../records/texts";
import { categoriesTold } from "./categories-told";
import { bankWords } from "./category-words";
import type { Likely } from "./likely";
import { directLine, type Proposal } from "./proposal";

const isTaxOffice = /\b(dgfip|d[dr]fip|impots?|tresor public|sie)\b/;

/** Banks word what was paid too much as they do a credit that was asked back. */
const backWords: Readonly<Record<string, string>> = { tva_paiement: "remboursement_tva" };

/**
 * What was declared to the tax office and is paid now, or comes back since a correction lowered it. More than that has
 * another reason, which is asked for.
 */
export function proposeTaxes(likely: Likely): readonly Proposal[] {
  const { movement, categories, taxes } = likely;
  const isPaid = movement.amount < 0;
  const told = categoriesTold(likely, movement);
  const moved = toCents(Math.abs(movement.amount));
  const fitting = taxes.filter(({ category }) =>
    told.length > 0
      ? told.some((one) => one.category === (isPaid ? category : (backWords[category] ?? category)))
      : isTaxOffice.test(bankWords(movement.label)),
  );
  const exact = fitting.filter(({ sum }) => toCents(sum) === moved);
  // A return that was only paid in part, or sent elsewhere, says nothing of this payment.
  const less = fitting.filter(
    ({ is_all, sum }) => isPaid && is_all && toCents(sum) < moved && 2 * toCents(sum) > moved,
  );
  const found = new Map((exact.length > 0 ? exact : less).map((one) => [one.category, one]));
  return [...found.values()].flatMap(({ category, sum }): readonly Proposal[] => {
    const label = categories.find((one) => one.category === category)?.label;
    if (!label) return [];
    const rest = subtract(moved, toCents(sum));
    return [
      {
        label,
        description:
          rest === 0
            ? joined(isPaid ? "Sans pièce" : "Payé en trop", "Montant exact")
            : joined(
                `${inEuros(sum)} à payer`,
                `${inEuros(toEuros(rest))} de plus\u00a0: une pénalité, une autre taxe\u00a0?`,
              ),
        lines: [directLine(category, sum), ...(rest > 0 ? [directLine("", toEuros(rest))] : [])],
        state: "sure",
      },
    ];
  });
}
