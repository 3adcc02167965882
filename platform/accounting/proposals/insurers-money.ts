import { saysWhole } from "../records/bank-texts";
import { plainWords } from "../records/names";
import { joined } from "../records/texts";
import { isBilled, type Known, type Movement } from "./known";
import type { Likely } from "./likely";
import { type Proposal, wholeLine } from "./proposal";

const insurer = /\b(assur(ances?|eurs?)?|iard)\b/;
/** For patients, staff or the manager: care that was sold, or sick pay. */
const ofPersons =
  /\b(maladie|sante|tiers payant|prevoyance|retraite|vie|deces|ij|ijss|indemnites journalieres)\b/;
const premiumBack = /\b(remb\w*|ristourne|cotis\w*|primes?|resiliation|trop percu)\b/;

/** Who insures things pays, and may not say what for: "VIR MAIF", to whom the company pays its premiums. */
export function isOfInsurer(
  { label, amount }: Pick<Movement, "label" | "amount">,
  { insurers }: Pick<Known, "insurers">,
): boolean {
  const said = plainWords(label);
  return (
    amount > 0 &&
    !ofPersons.test(said) &&
    (insurer.test(said) || insurers.some((name) => saysWhole(label, name)))
  );
}

/** Damage that he pays for, or a premium that he gives back: only the owner knows. */
export function proposeInsurersMoney(likely: Likely): readonly Proposal[] {
  const { movement, payer, pieces, isTakings, categories } = likely;
  /** An insurer's office buys, too. */
  const isCustomer = payer.told !== null || pieces.some((one) => isBilled(one) && one.isNamed);
  if (isTakings || isCustomer || !isOfInsurer(movement, likely)) return [];
  const both = [
    { is: "indemnite_assurance", meaning: "Après un sinistre" },
    { is: "assurance", meaning: "Prime rendue" },
  ];
  return (premiumBack.test(plainWords(movement.label)) ? both.toReversed() : both).flatMap(
    ({ is, meaning }): readonly Proposal[] => {
      const found = categories.find(({ category }) => category === is);
      if (!found) return [];
      return [
        {
          label: found.label,
          description: joined("Sans pièce", `${meaning}\u00a0?`),
          lines: wholeLine("DIRECT", is, movement),
          state: "doubtful",
        },
      ];
    },
  );
}
