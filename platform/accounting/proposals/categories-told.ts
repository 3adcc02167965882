import { isDirectDebit } from "../records/bank-texts";
import { plainWords } from "../records/names";
import type { DirectCategory } from "../records/reconciliation";
import { bankWords, isOfStaffAlone, liberalFunds, saysWord, wordsOf } from "./category-words";
import { fitsSide, type Known, type Movement } from "./known";
import { isGuaranteesFee, isReturnedSurety } from "./whose-surety";

/** Banks shorten first names: "VIR C CORVAISIER". The last name alone may be the company's. */
function saysPerson(said: string, name: string) {
  const isWhole = (word: string) => saysWord(said, word);
  // "Guivarc'h" is written in one word or in two.
  return [name, name.replace(/['’]/g, "")].some((written) => {
    const words = written.split(/[\s'’-]+/).filter(Boolean);
    return (
      words.some(isWhole) && words.every((word) => isWhole(word) || saysWord(said, word.charAt(0)))
    );
  });
}

/** All staff have one by law, and payslips owe it to the funds. The same name may insure the company itself. */
const mutualInsurance: ReadonlySet<string> = new Set(["urssaf", "assurance"]);
const saysStaffsHealth =
  /^(?!.*\b(assur\w*|auto|rcp?|responsabilite|pro|multirisque|habitation|prime)\b).*\bmutuelles?\b/;

/** What a fund pays while staff are ill, which their payslips pass on. Its contributions may come back, too. */
const saysStaffsSickPay =
  /^(?!.*\b(remb\w*|cotis\w*|trop percu|tiers payant)\b).*\bprev(oyance)?\b/;

/** Money between the company and its manager: what was lent or advanced, unless its text says otherwise. */
const managersMoney: ReadonlySet<string> = new Set(["remboursement_cca", "versement_cca"]);
const loans: ReadonlySet<string> = new Set(["emprunt_versement", "immo_pret"]);
const isPay = /\b(salaires?|paies?|paye|remuneration)\b/;
const isPayOrCapital = /\b(salaires?|paie|remuneration|dividendes?|capital)\b/;
const isPartnersLoan = /\b(apport|associee?)\b|\bpret (a (la|ma) )?societe\b/;
const isLent = /\b(avances?|cca|compte courant)\b/;

/** Funds of a manager who is insured as self-employed: "PRLV URSSAF TNS", "SSI", "TI". */
const ofSelfEmployed = new RegExp(`\\b(tns|ti|ssi|rsi|independants?|madelin|${liberalFunds})\\b`);

/** What is due for him on the 5th or 20th, and for staff on the 15th, a weekend may hold up. */
export const isOnManagersDay = ({
  label,
  operation_date,
}: Pick<Movement, "label"> & Partial<Movement>) =>
  saysWord(plainWords(label), "urssaf") && /-(0[4-9]|19|2[0-4])$/.test(operation_date ?? "");

const isOfFunds = ({ category }: DirectCategory) => category === "urssaf";
const isOfInsurer = ({ category }: DirectCategory) => category === "assurance";
const isOfBank = ({ category }: DirectCategory) => category === "services_bancaires";
const isForTill = ({ category }: DirectCategory) => category === "retrait_especes";
const saysReturned = /\b(rest\w*|retour\w*|rendue?|remb\w*)\b/;
const isOwnDeposit = ({ category }: DirectCategory) => category === "immo_depot_caution";

/** The categories that the bank's text of a movement means. */
export function categoriesTold(
  {
    categories,
    managers,
    unpaidCapital,
    movements,
    hasTill,
    hasStaff,
    suretyMoves,
  }: Pick<
    Known,
    | "categories"
    | "managers"
    | "unpaidCapital"
    | "movements"
    | "hasTill"
    | "hasStaff"
    | "suretyMoves"
  >,
  movement: Pick<Movement, "id" | "label" | "amount"> & Partial<Movement>,
): readonly DirectCategory[] {
  const said = bankWords(movement.label);
  const isPaid = movement.amount < 0;
  const fitting = categories.filter((one) => fitsSide(one, movement));
  const named = managers.filter(({ name }) => saysPerson(said, name));
  const isOfMutual = isPaid && named.length === 0 && saysStaffsHealth.test(said);
  const isSickPay = !isPaid && hasStaff && saysStaffsSickPay.test(said);
  const told = fitting.filter(({ category, label }) => {
    if (isSickPay && category === "indemnites_journalieres") return true;
    if (isOfMutual && mutualInsurance.has(category)) return true;
    // What he lends and gets back bears the same words as among companies.
    if (named.length > 0 && category === "avance_groupe") return false;
    const words = wordsOf(category, isPaid);
    if (words) return words.test(said);
    return !wordsOf(category, true) && !managersMoney.has(category) && saysWord(said, label);
  });
  // The same fund takes what is due for him and for staff.
  const isForBoth = !isOfStaffAlone.test(said) && managers.some(({ is_employed }) => !is_employed);
  const ofManager = isForBoth
    ? fitting.filter(({ category }) => category === "gerant_securite_sociale")
    : [];
  if (told.some(({ category }) => category === "urssaf")) {
    if (ofSelfEmployed.test(said) && ofManager.length > 0) return ofManager;
    if (hasStaff && !isOnManagersDay(movement)) told.push(...ofManager);
    else told.unshift(...ofManager);
  }
  const isLikelier = hasStaff ? isOfFunds : isOfInsurer;
  if (isOfMutual) told.sort((one, other) => Number(isLikelier(other)) - Number(isLikelier(one)));
  if (hasTill) told.sort((one, other) => Number(isForTill(other)) - Number(isForTill(one)));
  if (isGuaranteesFee(movement)) return fitting.filter(isOfBank);
  if (told.some(isOwnDeposit)) {
    // One that leaves, or comes back, is mostly that of the company's own lease.
    const isBack = saysReturned.test(said) || isReturnedSurety(suretyMoves, movement);
    if (isPaid !== isBack) {
      told.sort((one, other) => Number(isOwnDeposit(other)) - Number(isOwnDeposit(one)));
    }
  }
  // Without payslips of his own, what he calls his wages is money that he takes.
  if (isPaid && isPay.test(said) && named.some(({ is_employed }) => !is_employed)) {
    return fitting.filter(({ category }) => category === "remuneration_gerant");
  }
  // A founder's cheque, or the notary who kept it: the bank names nobody whom the books know.
  if (told.length === 0 && named.length === 0 && movement.amount === unpaidCapital) {
    return fitting.filter(({ category }) => category === "apport_associe");
  }
  const isManagers = named.length > 0 || (!isPaid && isPartnersLoan.test(said));
  const isLoan = told.length > 0 && told.every(({ category }) => loans.has(category));
  // A bank pays out its loan, a partner sends a transfer: "VIR ANA CORVAISIER PRET SOCIETE".
  if (isLoan && isManagers && /\bvir(ement)?\b/.test(said)) {
    return [...fitting.filter(({ category }) => managersMoney.has(category)), ...told];
  }
  if (
    told.length > 0 ||
    !isManagers ||
    isPayOrCapital.test(said) ||
    isDirectDebit(movement.label)
  ) {
    return told;
  }
  // What founders pay in first is the capital, whether they say so or not; on a first statement it may stand beside.
  const beside = movements.filter(
    ({ id, label, amount }) =>
      id !== movement.id &&
      amount > 0 &&
      (amount === unpaidCapital || saysWord(plainWords(label), "capital")),
  );
  const left = unpaidCapital - beside.reduce((sum, { amount }) => sum + amount, 0);
  const isCapital = !isPaid && movement.amount <= left && !isLent.test(said);
  return [
    ...fitting.filter(({ category }) => isCapital && category === "apport_associe"),
    ...fitting.filter(({ category }) => managersMoney.has(category)),
  ];
}
