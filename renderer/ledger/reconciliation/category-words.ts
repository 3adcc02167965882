import type { DirectCategory } from "../../../platform/accounting/records/reconciliation";
import { plainText } from "../../kit/plain-text";
import { fitsSide, type Known, type Movement } from "./counterparts";

/** "PRLV URSSAF 11/26" says URSSAF. */
const saysWord = (said: string, word: string) =>
  ` ${said.replace(/\W+/g, " ")} `.includes(` ${plainText(word)} `);

/** "CB PRET A MANGER" is no loan. */
const loanWords = /\b(pret|emprunt)\b(?! a )/;
const leaseDepositWords = /\bdepot (de )?garantie\b|\bcaution\b/;

/**
 * What banks, insurers and the tax office write when they take money. After the word for a transfer the same
 * words may come from somebody else: "VIR REMB FRAIS".
 */
const paidWords: Readonly<Record<string, RegExp>> = {
  assurance: /\bassurance\b(?! (maladie|retraite|vie)\b)|\brc pro\b/,
  services_bancaires:
    /^([^a-z]|[a-z]\b)*(frais|cotis\w*|commissions?|agios|services bancaires)\b|\bfrais bancaires\b|\bdont tva\b/,
  tva_paiement: /^(?!.*\b(majorations?|penalites?)\b).*(?<!\bdont )\btva\b/,
  amende: /\b(amendes?|majorations?|penalites?)\b/,
  tva_guichet_unique: /^(?=.*\b(tva|dgfip)\b).*\b(oss|guichet unique)\b/,
  pas_salaries: /\bdgfip\b.*\bpas\b/,
  impot_benefice: /\bdgfip\b.*\bis\b/,
  prelevement_obligatoire: /\b(cfe|cvae|taxes? foncieres?)\b/,
  // Payslips owe all funds on one account (431).
  urssaf: /\b(urssaf|agirc|arrco|(caisse|cotis\w*) (de )?(retraite|prevoyance))\b/,
  salaires_net: /\b(salaires?|paies?|paye)\b/,
  remuneration_gerant: /\bremuneration\b/,
  emprunt_versement: loanWords,
  immo_depot_caution: leaseDepositWords,
  depot_especes: /\b(retraits?|dab|especes)\b/,
};

/** And when money comes in. */
const receivedWords: Readonly<Record<string, RegExp>> = {
  apport_associe: /\bcapital\b/,
  depot_especes: /\bespeces\b/,
  emprunt_versement: loanWords,
  immo_depot_caution: leaseDepositWords,
  urssaf: /\b(urssaf|agirc|arrco)\b/,
};

/** Banks shorten first names: "VIR C CORVAISIER". The last name alone may be the company's. */
function saysPerson(said: string, name: string) {
  const words = name.split(/[\s'’-]+/).filter(Boolean);
  const isWhole = (word: string) => saysWord(said, word);
  return (
    words.some(isWhole) && words.every((word) => isWhole(word) || saysWord(said, word.charAt(0)))
  );
}

/** Money between the company and its manager: what was lent or advanced, unless its text says otherwise. */
const managersMoney: ReadonlySet<string> = new Set(["remboursement_cca", "versement_cca"]);
const isPayOrCapital = /\b(salaires?|paie|remuneration|dividendes?|capital)\b/;

/** The categories that the bank's text of a movement means. */
export function categoriesTold(
  { categories = [], managers = [] }: Pick<Known, "categories" | "managers">,
  movement: Pick<Movement, "label" | "amount">,
): readonly DirectCategory[] {
  const said = plainText(movement.label);
  const isPaid = movement.amount < 0;
  const isManagers =
    !isPayOrCapital.test(said) &&
    (managers.some(({ name }) => saysPerson(said, name)) || (!isPaid && saysWord(said, "apport")));
  const isTold = ({ category, label }: DirectCategory) => {
    if (managersMoney.has(category)) return isManagers;
    const words = (isPaid ? paidWords : receivedWords)[category];
    return words ? words.test(said) : !paidWords[category] && saysWord(said, label);
  };
  return categories.filter((one) => fitsSide(one, movement) && isTold(one));
}
