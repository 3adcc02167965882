import { isDirectDebit } from "../records/bank-texts";
import { plainWords } from "../records/names";
import type { DirectCategory } from "../records/reconciliation";
import { fitsSide, type Known, type Movement } from "./known";

/** Banks write "DGFIP" or the whole name of the office, as far as there is room. */
export const bankWords = (text: string) =>
  plainWords(text).replace(/\bdirection generale des finances pub\w*/, "dgfip");

/** "PRLV URSSAF 11/26" says URSSAF. */
const saysWord = (said: string, word: string) =>
  ` ${said.replace(/\W+/g, " ")} `.includes(` ${plainWords(word)} `);

/** "CB PRET A MANGER" is no loan. */
const loanWords = /\b(pret|emprunt)\b(?! a )/;
/** Whose deposit it is, the text rarely says. */
const leaseDepositWords = /\bdepot (de )?garantie\b|\bcaution\b/;

/** What banks write alike, whichever way the money goes. */
const eitherWay: Readonly<Record<string, RegExp>> = {
  affacturage: /\b(factor|affacturage)\b/,
  avance_groupe:
    /^(?=.*\b(groupe|holding|filiale)\b).*\b(avances?|tresorerie|pret)\b|\bconvention de tresorerie\b|\bis integration\b|\bintegration fiscale\b/,
  avance_remboursable: /\bavances? remboursables?\b|\bbpi\w*\b.*\bavances?\b/,
  concours_bancaires_courants: /\bdailly\b|\bescompte\b.*\beffets?\b/,
  depot_garantie_recu: leaseDepositWords,
  emprunt_versement: loanWords,
  immo_autres_creances_immobilisees: /\b(compte|depot) a terme\b/,
  immo_autres_titres: /^(?!.*\binterets?\b).*\bparts? sociales?\b/,
  immo_depot_caution: leaseDepositWords,
  pourboires: /\bpourboires?\b/,
  virement_par_erreur: /\b(par erreur|a tort)\b/,
};

/** Pension funds of the liberal professions: of architects, nurses, doctors, accountants, barristers… */
const liberalFunds = "cipav|carpimko|carmf|carcdsf|carpv|cavp|cavec|cavom|cavamac|cprn|cnbf|ircec";

/** Funds for pensions, health and holidays of staff whose names don't say so. */
const staffsFunds = "pro ?btp|ci ?btp|conges (payes|intemperies)|ag2r|malakoff humanis|klesia";
/** No manager has his holidays or a pension as staff do from these. */
const isOfStaffAlone = /\b(ci ?btp|conges (payes|intemperies)|agirc|arrco)\b/;

const penalty = "\\b(amendes?|antai|majorations?|penalites?|interets? de retard)\\b";
/** Customers and suppliers get penalties by transfer, too: theirs are deducted. */
const toOthers =
  ".*\\bvir(ement)?\\b(?!.*\\b(dgfip|d[dr]fip|tresor|impots?|sie|urssaf|antai|douanes?|amendes?|majorations?)\\b)";

/**
 * What banks, insurers and the tax office write when they take money. After the word for a transfer the same
 * words may come from somebody else: "VIR REMB FRAIS".
 */
const paidWords: Readonly<Record<string, RegExp>> = {
  assurance:
    /\bassur(ances?)?\b(?! (maladie|retraite|vie)\b)|\b(rc pro|iard|hiscox)\b|\b(prlv|prelevement)\b.*\bprime\b/,
  services_bancaires:
    /^([^a-z]|[a-z]\b)*(frais|cotis\w*|com(missions?)?|agios|abonnements?|forfaits?|services bancaires)\b|\bfrais bancaires\b|\bdont tva\b/,
  tva_paiement:
    /^(?!.*\b(majorations?|penalites?|retard|import\w*|douanes?)\b).*((?<!\bdont )\btva\d?\b|ca3\b|ca12\b)/,
  amende: new RegExp(`^(?!${toOthers}).*${penalty}`),
  interets: /^(?!.*\b(dommages|2777)\b).*\binterets?\b(?! de retard)/,
  tva_guichet_unique: /^(?=.*\b(tva|dgfip)\b).*\b(oss|guichet unique)\b/,
  pas_salaries: /\bdgfip\b.*\bpas(dsn)?\d*\b/,
  impot_benefice: /\bdgfip\b.*\b(is\d?|257[12])\b|\bimpots? (sur )?(les )?(societes?|benefices?)\b/,
  prelevement_obligatoire: /\b(cfe\d?|cvae|taxes? (foncieres?|(sur les )?(salaires|vehicules)))\b/,
  // Payslips owe all funds on one account (431).
  urssaf: new RegExp(
    `\\b(urssaf|agirc|arrco|prevoyance|(?<!maison de )retraite|${staffsFunds}|${liberalFunds})\\b`,
  ),
  avances_acomptes_personnel: /\b(acompte|avance)\b.*\b(salaire|paie)\b/,
  salaires_net: /^(?!.*\btaxe\b).*\b(salaires?|paies?|paye)\b/,
  remuneration_gerant: /\bremuneration\b/,
  // Instalments of the company's own loans are taken by the bank.
  immo_pret: /\bvir(ement)?\b.*\b(pret|emprunt)\b/,
  dividendes_verses: /^(?!.*\binterets?\b).*(\bdividendes?\b|\b2777\b)/,
  // The tax on what a partner's loan bears him is his own.
  remboursement_cca: /^(?=.*\binterets?\b).*\b2777\b/,
  capital_rendu:
    /\b(reduction|remb\w*) (de |du )?capital\b|\brachat (de )?parts\b|\bboni\b|\bliquidation\b/,
  immo_participation: /^(?=.*\bcapital\b).*\b(filiale|souscription|liberation)\b/,
  charges_exceptionnelles: new RegExp(
    `\\bdommages\\b|\\bprud ?hommes?\\b|^(?=${toOthers}).*${penalty}`,
  ),
  gratification_stagiaire: /\b(stagiaires?|gratifications?)\b/,
  honoraires_rendus: /\bindus?\b/,
  subvention_exploitation: /^(?=.*\b(trop percu|remb\w*)\b).*\b(aides?|subventions?)\b/,
  // Leased equipment bears VAT, which only its bill tells; its first rent is often a raised one.
  loyer:
    /^(?!.*\b(assur\w*|gli|major\w*|credit ?bail|leasing|lld|loa|materiel|vehicules?)\b).*\bloyers?\b/,
  participation_salaries: /\b(interessement|epargne salariale)\b/,
  taxe_sejour: /\btaxe (de )?sejour\b/,
  retrait_especes: /\b(retraits?|dab|especes)\b/,
  // Cash is taken for the till, or for oneself, unless the text says so.
  depense_personnelle_associe: /^(?!.*\bcaisse\b).*\b(retraits?|dab)\b/,
};

/** "VIR M DUPONT LOYER NOVEMBRE" */
const rentWords = /^(?!.*\b(remb\w*|depot|caution)\b).*\b(loyers?|fermages?|apl)\b/;
export const saysRent = (text: string) => rentWords.test(plainWords(text));

/** And when money comes in. */
const receivedWords: Readonly<Record<string, RegExp>> = {
  apport_associe: /\bcapital\b/,
  bons_cadeaux: /\b(bons?|cartes?) cadeaux?\b/,
  cotisations_adherents: /\b(cotis\w*|adhesions?)\b/,
  depot_especes: /\bespeces\b/,
  dons_recus: /\bdons?\b/,
  immo_pret: /^(?=.*\bremb\w*\b).*\b(pret|emprunt)\b/,
  impot_benefice: /\bdgfip\b.*\bis\b/,
  indemnite_assurance: /^(?!.*\b(remb\w*|cotis\w*)\b).*\b(indemnisations?|sinistres?|iard)\b/,
  indemnites_journalieres: /\b(ij|ijss|indemnites journalieres)\b/,
  interets: /^(?!.*\bdommages\b).*\binterets?\b/,
  produit_exceptionnel: /\b(dommages|parrainage)\b/,
  prelevement_obligatoire: /\b(degrevement|dgfip)\b.*\b(cfe|cvae|taxes? foncieres?)\b/,
  produits_participations: /\bdividendes?\b/,
  remboursement_tva: /\b(dgfip|remb\w*)\b.*\btva\b/,
  revenus_immeubles: rentWords,
  services_bancaires: /\b(annul\w*|extourne|ristourne)\b.*\b(frais|cotis\w*|commissions?|agios)\b/,
  // Also what a fund pays back of a training.
  subvention_exploitation:
    /^(?=.*\bremb\w*\b).*\bformations?\b|\b(asp(?! [a-z])|agence de services et|subventions?|aides? (unique )?(a l |aux? )?(appren\w*|embauches?|emplois?))\b(?!.*\b(invest\w*|equipements?|materiel)\b)/,
  subvention_investissement: /\bsubventions?\b.*\b(invest\w*|equipements?|materiel)\b/,
  taxe_carburant_rendue: /\b(accise|ticpe)\b/,
  urssaf: /\b(urssaf|agirc|arrco)\b/,
};

/** What a notice of the tax office is for: a tax that is no return's, or a fine. */
export const noticed: readonly string[] = ["prelevement_obligatoire", "amende"];

/** "CB AMENDE.GOUV", "PRLV DGFIP CFE": the office has another name on its notice. */
export const saysNoticed = (text: string) =>
  noticed.some((category) => paidWords[category]?.test(bankWords(text)));

/** An insurer's money for damage: the company's own, or what he pays of a customer's repair. */
export const saysClaim = (text: string) =>
  receivedWords.indemnite_assurance?.test(plainWords(text)) === true;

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
  /^(?!.*\b(assur\w*|auto|rc|pro|multirisque|habitation|prime)\b).*\bmutuelles?\b/;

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
const isForTill = ({ category }: DirectCategory) => category === "retrait_especes";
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
  }: Pick<
    Known,
    "categories" | "managers" | "unpaidCapital" | "movements" | "hasTill" | "hasStaff"
  >,
  movement: Pick<Movement, "id" | "label" | "amount"> & Partial<Movement>,
): readonly DirectCategory[] {
  const said = bankWords(movement.label);
  const isPaid = movement.amount < 0;
  const fitting = categories.filter((one) => fitsSide(one, movement));
  const named = managers.filter(({ name }) => saysPerson(said, name));
  const isOfMutual = isPaid && named.length === 0 && saysStaffsHealth.test(said);
  const told = fitting.filter(({ category, label }) => {
    if (isOfMutual && mutualInsurance.has(category)) return true;
    const words = (isPaid ? paidWords : receivedWords)[category] ?? eitherWay[category];
    if (words) return words.test(said);
    return !paidWords[category] && !managersMoney.has(category) && saysWord(said, label);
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
  // A deposit that leaves is mostly that of the company's own lease.
  if (isPaid) told.sort((one, other) => Number(isOwnDeposit(other)) - Number(isOwnDeposit(one)));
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
