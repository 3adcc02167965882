import { plainWords } from "../records/names";

/** Banks write "DGFIP", one of its offices, or its whole name as far as there is room. */
export const bankWords = (text: string) =>
  plainWords(text).replace(
    /\bdirection generale des(?! (douanes?|services)\b)( fi\w*( pu?\w*)?)?(?!\w)/,
    "dgfip",
  );

/** "PRLV URSSAF 11/26" says URSSAF. */
export const saysWord = (said: string, word: string) =>
  ` ${said.replace(/\W+/g, " ")} `.includes(` ${plainWords(word)} `);

/** "CB PRET A MANGER" is no loan. */
const loanWords = /\b(pret|emprunt)\b(?! a )/;
/** What the bank takes for itself is told first. */
const bankFee =
  "^([^a-z]|[a-z]\\b)*(frais|cotis\\w*|com(missions?)?|agios|abonnements?|forfaits?|droits de garde|services bancaires)\\b";
/** Whose deposit it is, the text rarely says. A bank that stands surety for a tenant takes a fee for it. */
const leaseDepositWords = new RegExp(
  `^(?!${bankFee.slice(1)}).*\\b(depot (de )?garantie|caution|garantie bancaire)\\b`,
);
/** A part of a company. Those of one's own bank are subscribed. */
const tradedShares = "\\b(cession|achat|acquisition) (de )?(parts?|actions)\\b";

/** Among companies of one group; a partner's own money may bear these words too. What it bears them is income. */
const groupWords =
  "^(?!.*\\binterets?\\b)((?=.*\\b(groupe|holding|filiale)\\b).*\\b(avances?|tresorerie|pret)\\b|.*\\b((convention|avances?) de tresorerie|is integration|integration fiscale)\\b)";
const partnersAccount = "(de |du |en )?(cca|comptes? courants?)\\b";

const factor = "\\b(factor|affacturage)\\b";
const factorsFee = "\\b(frais|com(missions?)?)\\b";

/** What banks write alike, whichever way the money goes. */
const eitherWay: Readonly<Record<string, RegExp>> = {
  affacturage: new RegExp(factor),
  avance_remboursable: /\bavances? remboursables?\b|\bbpi\w*\b.*\bavances?\b/,
  concours_bancaires_courants: /\bdailly\b|\bescompte\b.*\beffets?\b/,
  depot_garantie_recu: leaseDepositWords,
  emprunt_versement: loanWords,
  // With its last interest it comes in one sum.
  immo_autres_creances_immobilisees:
    /^(?!(?!.*\bcapital\b).*\binterets?\b).*\b(compte|depot) a terme\b/,
  immo_autres_titres: new RegExp(
    `^(?!.*(\\binterets?\\b|${tradedShares})).*\\bparts? sociales?\\b`,
  ),
  immo_depot_caution: leaseDepositWords,
  pourboires: /\bpourboires?\b/,
  virement_par_erreur: /\b(par erreur|a tort)\b/,
};

/** Pension funds of the liberal professions: of architects, nurses, doctors, accountants, barristers… */
export const liberalFunds =
  "cipav|carpimko|carmf|carcdsf|carpv|cavp|cavec|cavom|cavamac|cprn|cnbf|ircec";

/** Funds for pensions, health and holidays of staff whose names don't say so. */
const staffsFunds =
  "pro ?btp|ci ?btp|conges (payes|intemperies)|ag2r|malakoff humanis|klesia|carcept";
/** No manager has his holidays or a pension as staff do from these, nor are his contributions taken by TESE. */
export const isOfStaffAlone = /\b(tese|ci ?btp|conges (payes|intemperies)|agirc|arrco)\b/;

const sickPay = "\\b(ij|ijss|indemnites journalieres)\\b";
const ofSickPay = new RegExp(sickPay);

const penalty = "\\b(amendes?|antai|majorations?|penalites?|interets? de retard)\\b";
/** Customers and suppliers get penalties by transfer, too: theirs are deducted. */
const toOthers =
  ".*\\bvir(ement)?\\b(?!.*\\b(dgfip|d[dr]fip|tresor|impots?|sie|urssaf|antai|douanes?|amendes?|majorations?)\\b)";

/**
 * What banks, insurers and the tax office write when they take money. After the word for a transfer the same
 * words may come from somebody else: "VIR REMB FRAIS".
 */
const paidWords: Readonly<Record<string, RegExp>> = {
  // What he takes for himself is no advance that goes back.
  affacturage: new RegExp(`^(?!.*${factorsFee}).*${factor}`),
  avance_groupe: new RegExp(`${groupWords}|\\bavances? ${partnersAccount}`),
  assurance:
    /\bassur(ances?)?\b(?! (maladie|retraite|vie)\b)|\b(rcp|rc pro|responsabilite civile|multirisque|iard|hiscox)\b|\b(prlv|prelevement)\b.*\bprime\b/,
  services_bancaires: new RegExp(
    `${bankFee}|\\bfrais bancaires\\b|\\bdont tva\\b|^(?=.*${factor}).*${factorsFee}`,
  ),
  // Who has a garage's bill paid by his insurer sends it the VAT: "TVA FACTURE F26-70350".
  tva_paiement: new RegExp(
    `^(?!${toOthers})(?!.*\\btva (sur )?(f(a|ac|act|actures?)?\\b|f[a-z]?\\d))(?!.*\\b(majorations?|penalites?|retard|import\\w*|douanes?)\\b).*((?<!\\bdont )\\btva\\d?\\b|ca3\\b|ca12\\b)`,
  ),
  amende: new RegExp(`^(?!${toOthers}).*${penalty}`),
  interets: /^(?!.*\b(dommages|2777)\b).*\binterets?\b(?! de retard)/,
  tva_guichet_unique: /^(?=.*\b(tva|dgfip)\b).*\b(oss|guichet unique)\b/,
  pas_salaries: /\bdgfip\b.*\bpas(dsn)?\d*\b/,
  impot_benefice: /\bdgfip\b.*\b(is\d?|257[12])\b|\bimpots? (sur )?(les )?(societes?|benefices?)\b/,
  prelevement_obligatoire: /\b(cfe\d?|cvae|taxes? (foncieres?|(sur les )?(salaires|vehicules)))\b/,
  // Payslips owe all funds on one account (431). Who insures health insures liability too.
  urssaf: new RegExp(
    `^(?!.*\\b(rcp|rc pro|responsabilite civile)\\b).*\\b(urssaf|agirc|arrco|prevoyance|(?<!maison de )retraite|${staffsFunds}|${liberalFunds})\\b`,
  ),
  // What a bailiff gets of somebody's wages was taken off them as well.
  avances_acomptes_personnel:
    /\b(acompte|avance)\b.*\b(salaire|paie)\b|\bvir(ement)?\b.*\bsaisies?\b/,
  salaires_net: /^(?!.*\btaxe\b).*\b(salaires?|paies?|paye)\b/,
  remuneration_gerant: /\bremuneration\b/,
  // Instalments of the company's own loans are taken by the bank.
  immo_pret: /\bvir(ement)?\b.*\b(pret|emprunt)\b/,
  dividendes_verses: /^(?!.*\binterets?\b).*(\bdividendes?\b|\b2777\b)/,
  // The tax on what a partner's loan bears him is his own.
  remboursement_cca: /^(?=.*\binterets?\b).*\b2777\b/,
  capital_rendu:
    /\b(reduction|remb\w*) (de |du )?capital\b|\brachat (de )?parts\b|\bboni\b|\bliquidation\b/,
  immo_participation: new RegExp(
    `^(?=.*\\bcapital\\b).*\\b(filiale|souscription|liberation)\\b|${tradedShares}`,
  ),
  charges_exceptionnelles: new RegExp(
    `\\bdommages\\b|\\bprud ?hommes?\\b|^(?=${toOthers}).*${penalty}`,
  ),
  gratification_stagiaire: /\b(stagiaires?|gratifications?)\b/,
  honoraires_rendus: new RegExp(`^(?!.*${sickPay}).*\\bindus?\\b`),
  // What health insurance takes back of it: what an employee gets is on his payslip.
  indemnites_journalieres: new RegExp(
    `^(?=.*\\b(cpam|msa|assurance maladie|indue?s?|trop percu)\\b).*${sickPay}|\\bcpam\\b.*\\bindus?\\b`,
  ),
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
  apport_associe: /^(?!.*\ba terme\b).*\bcapital\b/,
  // Who lent nothing gets nothing back: it lent that to another company.
  avance_groupe: new RegExp(`${groupWords}|\\bremb\\w* ${partnersAccount}`),
  bons_cadeaux: /\b(bons?|cartes?) cadeaux?\b/,
  cotisations_adherents: /\b(cotis\w*|adhesions?)\b/,
  depot_especes: /\bespeces\b/,
  dons_recus: /\bdons?\b/,
  immo_pret: /^(?=.*\bremb\w*\b).*\b(pret|emprunt)\b/,
  impot_benefice: /\bdgfip\b.*\bis\b/,
  indemnite_assurance: /^(?!.*\b(remb\w*|cotis\w*)\b).*\b(indemnisations?|sinistres?|iard)\b/,
  indemnites_journalieres: ofSickPay,
  immo_participation: new RegExp(tradedShares),
  interets: /^(?!.*\b(dommages|capital)\b).*\binterets?\b/,
  produit_exceptionnel: /\b(dommages|parrainage)\b/,
  prelevement_obligatoire: /\b(degrevement|dgfip)\b.*\b(cfe|cvae|taxes? foncieres?)\b/,
  produits_participations: /\bdividendes?\b/,
  // Other countries give theirs back, which was a cost here.
  remboursement_tva:
    /^(?!.*\b(spf|belg\w*|bzst|bundes\w*|finanzamt)\b).*\b(d[gdr]fip|remb\w*|rbt)\b.*\btva\b/,
  revenus_immeubles: rentWords,
  services_bancaires: /\b(annul\w*|extourne|ristourne)\b.*\b(frais|cotis\w*|commissions?|agios)\b/,
  // Also what a fund pays back of a training.
  subvention_exploitation:
    /^(?=.*\bremb\w*\b).*\bformations?\b|\b(asp(?! [a-z])|agence de services et|subventions?|aides? (unique )?(a l |aux? )?(appren\w*|embauches?|emplois?))\b(?!.*\b(invest\w*|equipements?|materiel)\b)/,
  subvention_investissement: /\bsubventions?\b.*\b(invest\w*|equipements?|materiel)\b/,
  taxe_carburant_rendue: /\b(accise|ticpe)\b/,
  urssaf: /\b(urssaf|agirc|arrco)\b|^(?=.*\b(remb\w*|cotis\w*|trop percu)\b).*\bprev(oyance)?\b/,
};

/** Others are told by their own names alone. */
export const wordsOf = (category: string, isPaid: boolean): RegExp | undefined =>
  (isPaid ? paidWords : receivedWords)[category] ?? eitherWay[category];

/** What a notice of the tax office is for: a tax that is no return's, or a fine. */
export const noticed: readonly string[] = ["prelevement_obligatoire", "amende"];

/** "CB AMENDE.GOUV", "PRLV DGFIP CFE": the office has another name on its notice. */
export const saysNoticed = (text: string) =>
  noticed.some((category) => paidWords[category]?.test(bankWords(text)));

/** An insurer's money for damage: the company's own, or what he pays of a customer's repair. */
export const saysClaim = (text: string) =>
  receivedWords.indemnite_assurance?.test(plainWords(text)) === true;

/** "VIR DDFIP 29 REMB CRÉDIT TVA" is for no invoice of a school or a town. */
export const saysTaxBack = (text: string) =>
  ["remboursement_tva", "prelevement_obligatoire"].some((category) =>
    receivedWords[category]?.test(bankWords(text)),
  );

/** He buys invoices, and pays them before their customers do. */
export const saysFactor = (text: string) => eitherWay.affacturage?.test(plainWords(text)) === true;

const ofPartnersAccount = new RegExp(`\\b${partnersAccount}`);

/** Money that a partner or a sister company lent, or gets back. */
export const saysPartnersAccount = (text: string) => ofPartnersAccount.test(plainWords(text));

/** For staff who were ill, and not for what a customer bought. */
export const saysSickPay = (text: string) => ofSickPay.test(plainWords(text));

export const saysPay = (text: string) => paidWords.salaires_net?.test(plainWords(text)) === true;
export const saysCash = (text: string) =>
  paidWords.retrait_especes?.test(plainWords(text)) === true;
