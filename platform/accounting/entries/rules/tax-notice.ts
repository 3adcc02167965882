import { accounts, ownerAccount } from "../../core/accounts";
import type { TaxNoticeFacts } from "../../pieces/facts";
import { isFine } from "../../records/fines";
import { noCents, subtract } from "../../records/money";
import { plainName } from "../../records/names";
import { contributionsAccount, type Employer, withheldTaxAccount } from "./employer";
import { credit, debit, type Line, mergeLines } from "./entry";

/** What a notice on a tax of the company is about, by the words on it. The first that fits counts. */
const taxes: readonly (readonly [words: RegExp, account: string])[] = [
  [/\b(tva|valeur ajoutee)\b/, accounts.vatToPay],
  [/\b(cfe|cvae|cet|contribution economique|cotisation fonciere)\b/, "63511"],
  [/\b(taxes? foncieres?)\b/, "63512"],
  // The tax on a car's registration is deducted; the yearly ones aren't.
  [/\b(cartes? grises?|immatriculations?)\b/, "6354"],
  [/\b(vehicules?|tvs|co2)\b/, "63514"],
  [/\b(is|impots? sur les (societes|benefices))\b/, accounts.corporateTax],
  [/\b(formation)\b/, "6333"],
  [/\b(apprentissage|salaires)\b/, "631"],
  [/\b(enregistrement|timbre)\b/, "6354"],
];

export const otherTaxes = "6358";
/** Taken off what was decided for the partners, and paid for them. */
const dividendTax = /\bdividendes?\b|^(?!.*\binterets?\b).*\b2777\b/;
const incomeTax = /\b(impots? sur les? revenus?|ir|prelevements sociaux|2777)\b/;
const withheldTax = /\b(prelevement a la source|pas)\b/;
/** Owed with the payslips, which have counted them as a cost: the funds for health, pension and holidays are too. */
const contributions =
  /\b(urssaf|cotisations? sociales?|retraite|agirc|arrco|prevoyance|mutuelles?|sante(?! au travail)|conges payes|independants?|tns|ssi|cipav|madelin|gerants?|exploitants?)\b/;
/** Funds ask for it in these words alone, and so does who looks after a trade or after health at work. */
const untoldContribution =
  /^(?!.*\b(ordre|ordinales?|chambre|syndic\w*|federation|association|professionnelles?|travail)\b).*\bcotisations?\b/;

/** A tax that the books know already is only moved to where its payment is awaited. */
export function bookTaxNotice(facts: TaxNoticeFacts, employer: Employer): Line[] {
  const { amount, penalties } = facts;
  const account = accountOf(facts, employer);
  // Nothing of a private tax is a charge.
  const charged = account === ownerAccount(employer) ? noCents : penalties;
  return mergeLines([
    debit(account, subtract(amount, charged)),
    debit(accounts.fines, charged),
    credit(accounts.otherTaxes, amount),
  ]);
}

function accountOf(facts: TaxNoticeFacts, employer: Employer): string {
  const { tax = "", authority = "", date = "", amount } = facts;
  const words = plainName(tax);
  if (isFine(tax)) return accounts.fines;
  if (dividendTax.test(words) && !employer.soleTrader) return accounts.dividends;
  if (incomeTax.test(words)) return ownerAccount(employer);
  if (withheldTax.test(words)) return withheldTaxAccount(date, employer);
  if (asksContributions({ tax, authority })) {
    return contributionsAccount({ date, amount, text: tax }, employer);
  }
  return namedTax(words) ?? otherTaxes;
}

const namedTax = (words: string) => taxes.find(([pattern]) => pattern.test(words))?.[1];

/** Whether a notice is about what payslips, or the manager's own payments, count as a cost. */
export function asksContributions({
  tax = "",
  authority = "",
}: Pick<TaxNoticeFacts, "tax" | "authority">): boolean {
  const words = plainName(tax);
  const isForStaff = !namedTax(words) && untoldContribution.test(plainName(`${tax} ${authority}`));
  return contributions.test(words) || isForStaff;
}
