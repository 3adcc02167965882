import { subtract, toCents, toEuros } from "../records/money";
import { inEuros, joined } from "../records/texts";
import { categoriesTold } from "./categories-told";
import type { Likely } from "./likely";
import { directLine, type Proposal, wholeLine } from "./proposal";

const placed = "immo_autres_creances_immobilisees";

/**
 * A fixed deposit comes back with its last interest in one sum: left on 276, that would be money owed to the bank. Some
 * banks write the same words for its interest alone.
 */
export function proposeDepositBack(likely: Likely): readonly Proposal[] {
  const { movement, moved, categories, deposits } = likely;
  const told = categoriesTold(likely, movement).find(({ category }) => category === placed);
  const interest = categories.find(({ category }) => category === "interets");
  if (movement.amount < 0 || !told || !interest) return [];
  const least = Math.min(...deposits);
  if (deposits.length > 0 && 5 * moved < least) {
    return [
      {
        label: interest.label,
        description: joined("Sans pièce", `${inEuros(least)} placés`),
        lines: wholeLine("DIRECT", interest.category, movement),
        state: "likely",
      },
    ];
  }
  /** No bank pays a fifth of it. */
  const capital = Math.max(...deposits.filter((one) => one < moved && 1.2 * one > moved));
  if (capital <= 0) return [];
  const rest = toEuros(subtract(toCents(moved), toCents(capital)));
  return [
    {
      label: `${told.label} et ${interest.label}`,
      description: joined(
        "Sans pièce",
        `${inEuros(capital)} placés`,
        `${inEuros(rest)} d’intérêts`,
      ),
      lines: [directLine(placed, capital), directLine(interest.category, rest)],
      state: "likely",
    },
  ];
}
