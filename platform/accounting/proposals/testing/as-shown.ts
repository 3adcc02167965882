import { suggestionOf } from "../../../../renderer/ledger/reconciliation/suggestion";
import { type Known, type Movement, nothingKnown } from "../known";
import { closingsBeside } from "../paid-out";
import { proposalsFor } from "../proposals";

/** What the window proposes for a movement, by what is told here of the books. */
export const suggestionsFor = (known: Partial<Known>, movement: Movement) =>
  proposalsFor({ ...nothingKnown, ...known }, movement).map(suggestionOf);

/** And what it offers beside. */
export function closingsOffered(known: Partial<Known>, movement: Movement) {
  const all = { ...nothingKnown, ...known };
  return closingsBeside(all, movement, proposalsFor(all, movement));
}

/** The first line of each. */
export const choicesOf = (
  found: ReturnType<typeof closingsOffered> | ReturnType<typeof suggestionsFor>,
) => (found === "above" ? found : found.map(({ lines }) => lines[0]?.choice));
