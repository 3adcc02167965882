import { accounts } from "../../core/accounts";
import { subtract } from "../../money";
import type { TaxNoticeFacts } from "../../pieces/facts";
import { plainName } from "../../pieces/names";
import { credit, debit, type Line, mergeLines } from "./entry";

/** What a notice is about, by the words on it. The first that fits counts. */
const taxes: readonly (readonly [words: RegExp, account: string])[] = [
  [/\b(tva|valeur ajoutee)\b/, accounts.vatToPay],
  [/\b(cfe|cvae|cet|contribution economique|cotisation fonciere)\b/, "63511"],
  [/\b(taxes? foncieres?)\b/, "63512"],
  [/\b(vehicules?|tvs|co2)\b/, "63514"],
  [/\b(is|impots? sur les (societes|benefices))\b/, accounts.corporateTax],
  [/\b(prelevement a la source|pas)\b/, accounts.withheldTax],
  // The manager's own contributions follow from no payslip: they are a charge of their own.
  [/\b(independants?|tns|ssi|cipav|gerants?|exploitants?)\b/, accounts.managerContributions],
  [/\b(urssaf|cotisations? sociales?|retraite)\b/, accounts.socialSecurity],
  [/\b(formation)\b/, "6333"],
  [/\b(apprentissage|salaires)\b/, "631"],
  [/\b(enregistrement|timbre)\b/, "6354"],
];

const otherTaxes = "6358";

/** A tax that the books know already is only moved to where its payment is awaited. */
export function bookTaxNotice({ tax, amount, penalties }: TaxNoticeFacts): Line[] {
  const words = plainName(tax ?? "");
  const account = taxes.find(([pattern]) => pattern.test(words))?.[1] ?? otherTaxes;
  return mergeLines([
    debit(account, subtract(amount, penalties)),
    debit(accounts.otherCharges, penalties),
    credit(accounts.otherTaxes, amount),
  ]);
}
