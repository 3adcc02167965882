/*
 * Checks which categories categoriesTold reads from a bank's label, the sign and size of the
 * amount, and what is known of the company. The tests offer it a list of categories, add facts
 * such as managers, staff, a till, unpaid capital or earlier deposits to nothingKnown, and compare
 * the categories found. Order counts, as the likeliest comes first; an empty result means that the
 * label alone doesn't tell. The rows depend on one another as pairs: many differ by a single word,
 * sign or fact, which shows what turns the result.
 */
import { expect, test } from "vitest";
import { categoriesTold } from "./categories-told";
import { nothingKnown } from "./known";

/**
 * All of these are offered for every row of the next test, so a row also proves that none of the
 * others is found. The manager's own contributions, gerant_securite_sociale, are not in this list,
 * so a label with "URSSAF TNS" gives urssaf here and the other category in the test that offers
 * both.
 */
const labels = {
  amende: "Amende",
  apport_associe: "Apport d'associé",
  assurance: "Assurance",
  avance_groupe: "Avance entre sociétés",
  avances_acomptes_personnel: "Avances et acomptes au personnel",
  depense_personnelle_associe: "Dépense personnelle associé",
  depot_especes: "Dépôt d'espèces",
  depot_garantie_recu: "Dépôt de garantie reçu",
  emprunt_versement: "Versement d'emprunt",
  immo_autres_creances_immobilisees: "Autres créances immobilisées",
  immo_autres_titres: "Autres titres immobilisés",
  immo_depot_caution: "Dépôt et caution",
  immo_participation: "Titres de participation",
  impot_benefice: "Impôt sur les bénéfices",
  indemnite_assurance: "Indemnité d'assurance",
  indemnites_journalieres: "Indemnités journalières",
  interets: "Intérêts",
  loyer: "Loyer",
  pas_salaries: "PAS salariés",
  prelevement_obligatoire: "Prélèvement obligatoire",
  remboursement_cca: "Remboursement CCA",
  remboursement_tva: "Remboursement TVA",
  remuneration_gerant: "Rémunération du gérant",
  retrait_especes: "Retrait d'espèces",
  salaires_net: "Salaires nets",
  services_bancaires: "Services bancaires",
  subvention_exploitation: "Subvention d'exploitation",
  tva_guichet_unique: "TVA d’autres pays (guichet unique)",
  tva_paiement: "Paiement de TVA",
  urssaf: "URSSAF",
  versement_cca: "Versement CCA",
} as const;

// Several categories are written with blanks between them, the likeliest first; a row without one
// expects nothing to be found. Without an amount, 120 € are paid out. The sign can turn the
// meaning: a deposit of guarantee with "RESTITUTION" comes in and is still the company's own. So
// can the size: "GARANTIE BANCAIRE" at 35.08 is a bank's fee, at 10,000 a deposit. A word alone
// may not be enough: "RETRAITE" means contributions from a fund, but nothing for a retirement
// home, and "ASP" needs its aid or its full name.
test.each<[text: string, category?: string, amount?: number]>([
  ["FRAIS TENUE DE COMPTE", "services_bancaires"],
  ["05/10 COTISATION CARTE PRO", "services_bancaires"],
  ["F COTIS EUROCOMPTE PRO", "services_bancaires"],
  ["FACT SGT2610 DONT TVA 0,58EUR", "services_bancaires"],
  ["PRLV SCI DES QUAIS LOYER", "loyer"],
  ["PRLV LOCAM PREMIER LOYER MAJORE"],
  ["VIR LEO ROUX REMB FRAIS"],
  ["Léo Roux · note de frais"],
  // Of staff, or the company's own insurer.
  ["PRLV MUTUELLE COTISATION T4", "urssaf assurance"],
  ["PRLV SEPA MMA IARD SA", "assurance"],
  ["PRLV MUTUELLE DES ARTS LIB/PRIME", "assurance"],
  ["PRLV SEPA HISCOX LIB/PRIME", "assurance"],
  ["VIR PAUL MARCHAND PRIME"],
  ["PRLV PRO BTP", "urssaf"],
  ["ABONNEMENT COMPTE PRO", "services_bancaires"],
  ["VIR ANA CORVAISIER REMB FRAIS", "remboursement_cca"],
  ["VIR CORVAISIER ANA APPORT", "versement_cca", 120],
  ["VIR A CORVAISIER", "versement_cca", 120],
  ["VIR MME GUIVARCH NOLWENN", "versement_cca", 120],
  ["VIR NOLWENN GUIVARC H", "versement_cca", 120],
  ["VIR C MOREL APPORT", "versement_cca", 120],
  ["VIR C MOREL APPORT CAPITAL", "apport_associe", 120],
  ["PRLV URSSAF 11/26", "urssaf"],
  ["PRLV AGIRC ARRCO", "urssaf"],
  ["VIR URSSAF REMBOURSEMENT", "urssaf", 120],
  ["VIR SALAIRE LEA FOURNEL NOVEMBRE", "salaires_net"],
  ["VIR LAMPES CORVAISIER"],
  ["PRLV ASSURANCE AUTO", "assurance"],
  ["PRLV MUTUELLE DES ARTS RC PRO", "assurance"],
  ["PRLV PREVOYANCE MEDICALE RCP", "assurance"],
  ["PRLV PREVOYANCE MEDICALE COTISATION", "urssaf"],
  ["VIR ASSURANCE MALADIE IJ", "indemnites_journalieres", 120],
  ["VIR CPAM DU RHONE INDU IJ", "indemnites_journalieres"],
  ["VIR LEA FOURNEL IJSS"],
  ["VIR CPAM IJ ANA CORVAISIER", "indemnites_journalieres", 120],
  ["VIR AG2R PREVOYANCE LEA FOURNEL", "indemnites_journalieres", 120],
  ["VIR AG2R PREVOYANCE REMB COTISATION", "urssaf", 120],
  ["PRLV URSSAF TNS ANA CORVAISIER", "urssaf"],
  ["PRLV MUTUELLE ANA CORVAISIER"],
  ["PRLV CAISSE DU BATIMENT RETRAITE", "urssaf"],
  ["PRLV SEPA CIPAV", "urssaf"],
  ["VIR MAISON DE RETRAITE LES LILAS"],
  ["ANNULATION FRAIS IRREGULARITE", "services_bancaires", 8],
  ["VIR MUTUELLE DES ARTS INDEMNISATION SINISTRE", "indemnite_assurance", 320],
  ["VIR REGION SUBVENTION", "subvention_exploitation", 1500],
  ["VIR FIF PL REMB FORMATION", "subvention_exploitation", 900],
  ["VIR DGFIP REMB CREDIT TVA", "remboursement_tva", 120],
  ["VIR INST DIRECTION GENERALE DES RBT TVA 2T", "remboursement_tva", 120],
  ["VIR DRFIP BRETAGNE RBT TVA 2T", "remboursement_tva", 120],
  ["PRLV SEPA DGFIP TVA1 092026", "tva_paiement"],
  ["INTERETS DEBITEURS T3", "interets"],
  ["PRLV DGFIP TVA", "tva_paiement"],
  ["PRLV DGFIP 3310CA3", "tva_paiement"],
  ["CARROSSERIE LESAGE TVA FACTURE F26-70350"],
  ["CARROSSERIE LESAGE TVA F26-70350"],
  ["TELEREGLEMENT TVA FEVRIER", "tva_paiement"],
  ["PRLV DGFIP MAJORATION TVA", "amende"],
  ["PRLV DGFIP TVA INTERETS DE RETARD", "amende"],
  ["CB AMENDE.GOUV", "amende"],
  ["CB INPI GUICHET UNIQUE"],
  ["PRLV DGFIP PAS 0526", "pas_salaries"],
  ["PRLV SEPA DGFIP PASDSN082026", "pas_salaries"],
  ["PRLV SEPA DIRECTION GENERALE DES FINANCES PUBLIQUES PASDSN082026", "pas_salaries"],
  ["PRLV DIRECTION GENERALE DES FINANCES PUB IS1-092026-2571", "impot_benefice"],
  ["PRLV SEPA DGFIP IS1-092026-2571", "impot_benefice"],
  ["PRLV SEPA DGFIP CFE1-2026", "prelevement_obligatoire"],
  ["PRLV DGFIP IMPOT SOCIETES SOLDE 2026", "impot_benefice"],
  ["PRLV DGFIP CFE 2026", "prelevement_obligatoire"],
  ["IMPOT TAXE FONCIERE", "prelevement_obligatoire"],
  ["VIR CAPITAL SOCIAL", "apport_associe", 8000],
  ["VERSEMENT ESPECES", "depot_especes", 350],
  ["RETRAIT DAB NANTES FONDS DE CAISSE", "retrait_especes"],
  ["RETRAIT DAB NANTES", "depense_personnelle_associe retrait_especes"],
  ["VIR ANA CORVAISIER REMUNERATION", "remuneration_gerant"],
  ["VIR SALAIRE ANA CORVAISIER", "salaires_net"],
  ["VIR SALAIRE INES DOUCET", "remuneration_gerant"],
  ["PRLV DGFIP 2777 INTERETS CCA", "remboursement_cca"],
  ["VIR DGFIP DEGREVEMENT CFE", "prelevement_obligatoire", 120],
  ["VIR ASP AIDE APPRENTI", "subvention_exploitation", 500],
  // Banks cut long names.
  ["VIR INST AGENCE DE SERVICES ET", "subvention_exploitation", 500],
  ["VIR INST ASP AIDE UNIQUE APPREN", "subvention_exploitation", 500],
  ["VIR ASP PLOMBERIE", undefined, 500],
  ["DEBLOCAGE PRET 0042", "emprunt_versement", 24_000],
  ["ECHEANCE PRET 0042", "emprunt_versement"],
  ["VIR ANA CORVAISIER PRET SOCIETE", "versement_cca emprunt_versement", 4000],
  ["VIR C MOREL PRET SOCIETE", "versement_cca emprunt_versement", 4000],
  ["ECHEANCE PRET 0042 ANA CORVAISIER", "emprunt_versement"],
  ["CB PRET A MANGER"],
  ["VIR SCI DES QUAIS DEPOT DE GARANTIE", "immo_depot_caution depot_garantie_recu"],
  ["VIR SCI DES QUAIS RESTITUTION CAUTION", "immo_depot_caution depot_garantie_recu", 1300],
  ["VIR PAUL REY CAUTION", "depot_garantie_recu immo_depot_caution", 1300],
  ["VIR PAUL REY REMB CAUTION", "depot_garantie_recu immo_depot_caution"],
  ["COMMISSION CAUTION BANCAIRE", "services_bancaires"],
  ["GARANTIE BANCAIRE 751674", "services_bancaires", -35.08],
  ["GARANTIE BANCAIRE 751674", "immo_depot_caution depot_garantie_recu", -10_000],
  ["FRAIS CAUTION LOCATIVE", "services_bancaires"],
  ["DROITS DE GARDE", "services_bancaires"],
  ["VIR VERS COMPTE A TERME", "immo_autres_creances_immobilisees"],
  ["INTERETS COMPTE A TERME", "interets", 180],
  ["VERSEMENT INTERETS DEPOT A TERME", "interets", 180],
  ["ECHEANCE COMPTE A TERME CAPITAL ET INTERETS", "immo_autres_creances_immobilisees", 20_180],
  ["SOUSCRIPTION PARTS SOCIALES", "immo_autres_titres"],
  ["VIR VICTOR SALAUN CESSION PARTS SOCIALES", "immo_participation"],
  ["VIR VICTOR SALAUN ACHAT PARTS LUMEN", "immo_participation"],
  ["VIR LUMEN SUD AVANCE DE TRESORERIE", "avance_groupe"],
  ["VIR LUMEN SUD AVANCE COMPTE COURANT", "avance_groupe"],
  ["VIR LUMEN SUD REMBOURSEMENT COMPTE COURANT ASSOCIE", "avance_groupe", 5000],
  ["VIR LUMEN SUD REMB CCA", "avance_groupe", 5000],
  ["VIR ANA CORVAISIER REMB COMPTE COURANT", "remboursement_cca"],
  ["VIR ANA CORVAISIER REMB CCA", "versement_cca", 5000],
  ["VIR TVA FACTURE CL 1 BEN CARROSSERIE LESAGE"],
  ["VIR DGFIP TVA 3310CA3", "tva_paiement"],
  ["VIR SPF FINANCES REMB TVA", undefined, 640],
  ["VIR SCP MARTIN COMMISSAIRES DE JUSTICE SAISIE FERNANDES", "avances_acomptes_personnel"],
  ["PRLV MULTIRISQUE PRO", "assurance"],
  ["PRLV CARCEPT PREV", "urssaf"],
])("what a bank writes means its category, or none: %s", (label, category, amount = -120) => {
  // Inside this callback, category and label are those of the list and hide the row's own, which
  // are used again below. The two sides keep an associate's account apart by direction: money that
  // comes in from a manager is versement_cca, even where the label says "REMB CCA".
  const categories = Object.entries(labels).map(([category, label]) => ({
    category,
    label,
    ...(category === "versement_cca" && { side: "IN" as const }),
    ...(category === "remboursement_cca" && { side: "OUT" as const }),
  }));
  // Banks write these names in capitals without accents, in either order, with an initial, or with
  // the apostrophe left out or turned into a blank. A surname alone beside another word must not
  // match, as it may be a shop's. Whether a manager is employed decides what "SALAIRE" means:
  // salaires_net for one who is, remuneration_gerant for one who isn't.
  const managers = [
    { name: "Ana Corvaisier", is_employed: true },
    { name: "Inès Doucet", is_employed: false },
    { name: "Nolwenn Guivarc’h", is_employed: true },
  ];
  // No day is given, so nothing in this table may depend on one; the table with URSSAF's days has
  // its own test.
  const found = categoriesTold(
    { ...nothingKnown, categories, managers },
    { id: "", amount, label },
  );
  // Compares the whole list, so an extra category or another order fails too.
  expect(found.map((one) => one.category)).toEqual(category?.split(" ") ?? []);
});

test("cash is rather taken for the till where there is one", () => {
  // Listed in the order expected without a till, so only the second expectation shows that the
  // order is changed by what is known and not taken from this list.
  const both = ["depense_personnelle_associe", "retrait_especes"];
  const categories = both.map((category) => ({ category, label: category }));
  const taken = { id: "", amount: -200, label: "RETRAIT DAB NANTES" };
  const told = (hasTill: boolean) =>
    categoriesTold({ ...nothingKnown, categories, hasTill }, taken).map(({ category }) => category);
  expect(told(false)).toEqual(both);
  // Both stay on offer: the till changes which one is first and removes neither.
  expect(told(true)).toEqual(both.toReversed());
});

// The columns are the label, whether the manager is employed, the expected categories, whether
// there is staff, and the day. "TNS" or "TI" settles it for the manager. Otherwise a plain URSSAF
// debit may be for either: staff goes first on the 16th, the manager on the 20th or where there is
// no staff, and an employed manager leaves urssaf alone. The day doesn't turn the order for
// another fund, and "TESE" or "CIBTP" mean staff whatever the day or the staff known.
test.each([
  ["PRLV URSSAF RHONE ALPES TNS", false, "gerant_securite_sociale"],
  ["PRLV URSSAF ILE DE FRANCE TI", false, "gerant_securite_sociale"],
  ["PRLV URSSAF RHONE ALPES", false, "urssaf gerant_securite_sociale"],
  ["PRLV URSSAF RHONE ALPES", false, "gerant_securite_sociale urssaf", false],
  ["PRLV URSSAF RHONE ALPES", true, "urssaf"],
  ["PRLV URSSAF RHONE ALPES", false, "gerant_securite_sociale urssaf", true, "2026-11-20"],
  ["PRLV MALAKOFF HUMANIS", false, "urssaf gerant_securite_sociale", true, "2026-11-20"],
  ["PRLV CIBTP OUEST", false, "urssaf", false],
  ["PRLV SEPA URSSAF TESE", false, "urssaf", true, "2026-11-20"],
  ["VIR INES DOUCET PRELEVEMENT PERSONNEL", false, "remboursement_cca"],
])(
  "%s, of a manager who is employed %s, means %s",
  (label, is_employed, means, hasStaff = true, operation_date = "2026-11-16") => {
    // The list holds only what these rows can mean, with urssaf first, so rows that expect
    // gerant_securite_sociale before it prove a real preference.
    const categories = ["urssaf", "gerant_securite_sociale", "remboursement_cca"].map(
      (category) => ({
        category,
        label: category,
      }),
    );
    const managers = [{ name: "Inès Doucet", is_employed }];
    const known = { categories, managers, hasStaff };
    // 16 November 2026 is a Monday, so a debit due on Sunday the 15th would be dated so. Rows with
    // the 20th test the other day.
    const paid = { id: "", amount: -560, label, operation_date };
    const found = categoriesTold({ ...nothingKnown, ...known }, paid);
    expect(found.map((one) => one.category).join(" ")).toBe(means);
  },
);

// Capital is possible only up to what is still unpaid: 5000 fits, 5001 doesn't. An earlier 5000
// leaves nothing for 3000, whether its label speaks of capital or only names the manager. An
// earlier 2500 told as capital leaves 5000 - 2500 = 2500, which fits just so. "AVANCE" rules
// capital out even where the sum fits.
test.each([
  [5000, "", undefined, "apport_associe versement_cca"],
  [5001, "", undefined, "versement_cca"],
  [5000, "AVANCE", undefined, "versement_cca"],
  // Told after it, or not yet.
  [3000, "", { label: "VIR DEPOT CAPITAL NOTAIRE", amount: 5000 }, "versement_cca"],
  [3000, "", { label: "VIREMENT RECU CLAIRE VASSEUR", amount: 5000 }, "versement_cca"],
  [2500, "", { label: "VIR JEAN VASSEUR CAPITAL", amount: 2500 }, "apport_associe versement_cca"],
])(
  "of 5000 € of capital that nobody paid yet, %d € %s from the manager mean, beside %o, %s",
  (amount, said, other, means) => {
    const categories = ["versement_cca", "apport_associe"].map((category) => ({
      category,
      label: category,
    }));
    const managers = [{ name: "Claire Vasseur", is_employed: true }];
    // The id differs from that of the other movement, so that the two can be told apart in the
    // list below.
    const movement = { id: "own", amount, label: `VIREMENT RECU CLAIRE VASSEUR ${said}` };
    // The movement stands in the list as well, as it would among all of a bank's. It must not
    // count against itself: 5000 - 5000 would leave nothing, and the first row could not find
    // apport_associe.
    const movements = [movement, ...(other ? [{ id: "other", ...other }] : [])].map((one) => {
      return { ...one, date: null, place: "", bank: null, waits: false };
    });
    const known = { categories, managers, movements, unpaidCapital: 5000 };
    const found = categoriesTold({ ...nothingKnown, ...known }, movement);
    expect(found.map((one) => one.category).join(" ")).toBe(means);
  },
);

// A deposit that comes back is known by the earlier one: same party, opposite sign and no more
// than was given. 541.20 after 600 is still the company's own, with a part kept. 900 after 600 is
// more than was given, and 350 from somebody else has no earlier payment, so both are deposits
// received. "INST" in only one of the labels must not hide that the party is the same.
test.each([
  ["VIR SALLE DES REMPARTS CAUTION", -600, "VIR INST SALLE DES REMPARTS CAUTION", 541.2, "own"],
  ["VIR INST AURELIE BONNET CAUTION", 350, "VIREMENT A AURELIE BONNET CAUTION", -350, "theirs"],
  ["GARANTIE BANCAIRE 751674", -10_000, "GARANTIE BANCAIRE 751674", 10_000, "own"],
  // Somebody else's, and more than was given.
  ["VIR SALLE DES REMPARTS CAUTION", -600, "VIR INST AURELIE BONNET CAUTION", 350, "theirs"],
  ["VIR SALLE DES REMPARTS CAUTION", -600, "VIR SALLE DES REMPARTS CAUTION", 900, "theirs"],
])("after %s (%d), %s (%d) is %s deposit", (first, paid, label, amount, whose) => {
  // What the company gave as a deposit is own, what others gave to it is theirs.
  const [own, theirs] = ["immo_depot_caution", "depot_garantie_recu"];
  // Theirs is listed first, so a result of own can't come from the order of the list.
  const categories = [theirs, own].map((category) => ({ category, label: category }));
  // The earlier payment is known only through suretyMoves; it isn't among the movements to
  // explain.
  const before = { label: first, amount: paid, date: "2026-03-02" };
  const back = { id: "back", label, amount, operation_date: "2026-03-12" };
  const [found] = categoriesTold({ ...nothingKnown, categories, suretyMoves: [before] }, back);
  // Only the likeliest is compared, so the other one may follow it.
  expect(found?.category).toBe(whose === "own" ? own : theirs);
});
