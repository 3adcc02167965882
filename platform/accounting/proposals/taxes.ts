import { subtract, toCents, toEuros } from "../records/money";
import { inEuros, joined } from "../records/texts";
import { categoriesTold } from "./categories-told";
import { bankWords } from "./category-words";
import type { Likely } from "./likely";
import type { Proposal, ProposedLine } from "./proposal";

const isTaxOffice = /\b(dgfip|d[dr]fip|impots?|tresor public|sie)\b/;

/** What was declared to the tax office and is paid now. More than that has another reason, which is asked for. */
export function proposeTaxes(likely: Likely): readonly Proposal[] {
  const { movement, categories, taxes } = likely;
  if (movement.amount >= 0) return [];
  const told = categoriesTold(likely, movement);
  const moved = toCents(-movement.amount);
  const fitting = taxes.filter(({ category }) =>
    told.length > 0
      ? told.some((one) => one.category === category)
      : isTaxOffice.test(bankWords(movement.label)),
  );
  const exact = fitting.filter(({ sum }) => toCents(sum) === moved);
  // A return that was only paid in part, or sent elsewhere, says nothing of this payment.
  const less = fitting.filter(
    ({ is_all, sum }) => is_all && toCents(sum) < moved && 2 * toCents(sum) > moved,
  );
  const found = new Map((exact.length > 0 ? exact : less).map((one) => [one.category, one]));
  return [...found.values()].flatMap(({ category, sum }): readonly Proposal[] => {
    const label = categories.find((one) => one.category === category)?.label;
    if (!label) return [];
    const rest = subtract(moved, toCents(sum));
    const line = (choice: string, amount: number): ProposedLine => ({
      kind: "DIRECT",
      choice,
      amount,
    });
    return [
      {
        label,
        description:
          rest === 0
            ? joined("Sans pièce", "Montant exact")
            : joined(
                `${inEuros(sum)} à payer`,
                `${inEuros(toEuros(rest))} de plus\u00a0: une pénalité, une autre taxe\u00a0?`,
              ),
        lines: [line(category, sum), ...(rest > 0 ? [line("", toEuros(rest))] : [])],
        state: "sure",
      },
    ];
  });
}
