/*
 * Runs the matching of bank movement texts over tables of sample texts, each with the answer
 * expected. The first tests go through namedAmong and namedBy, which weigh third parties against
 * each other and look for piece numbers. The next ones ask whether a text tells some other
 * invoice, how customers paid, and whether a closing shares a telling word with a movement. Rows
 * stand alone, though the matcher remembers the texts it has read.
 */
import { expect, test } from "vitest";
import {
  isNamedBy,
  isRemittance,
  type Means,
  meansOf,
  namedAmong,
  namedBy,
  tellsAnother,
  tellsBillBeside,
} from "./bank-texts";

/**
 * Articles are dropped, so a text has to hold both "cycles" and "faubourg" before these words stop
 * telling others. "PRLV SCI DU FAUBOURG LOYER" lacks the first and still names the SCI.
 */
const company = "Les Cycles du Faubourg";

// Each row holds a text, the names it tells, and names that must not be found. In "VIR INST LEA
// FOURNEL", Léa is said with two words and Hugo with one, so Hugo gives way. In "VIR M OU MME
// MOREL" all three are said by "morel" alone and none in full, so all stay.
test.each<[string, readonly string[], readonly string[]]>([
  // One word that tells a name from others is enough; who has none has to be said as a whole.
  ["PRLV EDF 1126", ["EDF Entreprises"], []],
  ["PRLV SEPA ORANGE BUSINESS SERVICES", ["Orange"], ["AB Services", "Services Plus"]],
  ["PRLV SEPA AB SERVICES", ["AB Services"], ["Orange Business Services"]],
  ["VIR SEPA PLUXEE FRANCE PLUXEE RESTAURANT 8812", ["Pluxee France"], ["Up France", "HP France"]],
  ["CB HOTEL DE FRANCE", ["Hôtel de France"], ["Orange France", "Hôtel Bellevue"]],
  ["CB STATION PORT 0512", ["Station du Port"], ["Boulangerie du Port"]],
  ["PRLV MUTUELLE DES ARTS RC PRO", ["Mutuelle des Arts"], ["Mobil'Com Pro"]],
  ["CB DECATHLON LYON", [], ["Phox Lyon"]],
  ["VIR CPAM LOIRE ATLANTIQUE", ["CPAM de Loire-Atlantique"], ["Grossiste Santé Atlantique"]],
  // Of one trade.
  ["VIR CARROSSERIE QUERE", [], ["Carrosserie Abgrall"]],
  ["VIR CHATEAU TALBERT", [], ["Château Morvan", "Domaine du Château"]],
  ["VIR VALERIE QUERE", ["Valérie Abgrall"], []],
  ["VIR INST BLANCHISSERIE DU CENTR", ["Blanchisserie du Centre"], ["Blanchisserie Morvan"]],
  [
    "PAIEMENT CB 0101 CARROSSERIE FOURNITURE CARTE 12345678",
    ["Carrosserie Fournitures"],
    ["Carrosserie Abgrall"],
  ],
  ["CB PRETAVENTE", [], ["Point de vente"]],
  ["VIR SARL MIKE", [], ["SARL Lima", "SARL"]],
  // Who is said in part gives way.
  ["VIR INST LEA FOURNEL", ["Léa Fournel"], ["Hugo Fournel"]],
  ["VIR M OU MME MOREL", ["Lina Morel", "Hugo Morel", "Quincaillerie Morel"], []],
  [
    "VIR SEPA RECU /DE CLAIRE MARTIN /MOTIF LOYER",
    ["Claire Martin"],
    ["Paul Martin", "Martin SAS"],
  ],
  ["VIR ZOE", ["Zoé"], ["Zoé Lambert"]],
  ["CB PAUL GARE DE LYON 12/03", ["Paul"], ["Paul Marchand"]],
  // One company under two names.
  ["PRLV SEPA AXA FRANCE IARD", ["AXA France IARD", "AXA"], ["MMA IARD", "HP France"]],
  // What banks write of any money is nobody's name.
  ["REMISE CARTE 12/03", [], ["Carte Blanche"]],
  ["REMISE CB SANS CONTACT 1203", [], ["Sans Souci"]],
  ["VIR SEPA 2 BENEFICIAIRES", [], ["Les Bénéficiaires"]],
  ["CB PRET A MANGER 12/03", ["Prêt à Manger"], ["Prêt-à-Partir"]],
  ["RETRAIT DAB 1203 AGEN", [], ["Dab Electro", "Agen Primeurs"]],
  // Spelled otherwise.
  ["CARTE 12/03/26 AMAZON.FR CB*1234", ["Amazon"], []],
  ["CB AMZN MKTP FR*2H4K71 12/03", ["Amazon"], []],
  ["CB SKETCHWOOD.IO 52,00 USD", ["Sketchwood Inc."], []],
  ["CB42METRO FRANCE 04/06/26", ["Metro France"], ["Hôtel de France"]],
  ["PAIEMENT CB 1203 TOTALENERGIES STATION", ["Total Énergies"], ["Total Sport"]],
  ["PRLV MOBILCOM PRO", ["Mobil'Com Pro"], []],
  ["PRLV SEPA BNP PARIBAS LEASE GROUP", ["B.N.P. Lease"], []],
  ["VIR SEPA MENUISERIE BERTRAN", ["Menuiserie Bertrandeau"], ["Menuiserie Gallois"]],
  ["VIR SEPA A2B TRANSPORTS", ["A2B Transports"], ["Transports Girard"]],
  // Who was paid stands behind the service, and who pays before the purpose.
  ["CB PAYPAL *SPOTIFY 35314369001", ["Spotify"], ["PayPal"]],
  ["CB SUMUP *FOOD TRUCK NINO 12/03", ["Food Truck Nino"], ["SumUp"]],
  [
    "/DE ASSURANCES DU MIDI /MOTIF SINISTRE GARAGE LENOIR",
    ["Assurances du Midi"],
    ["Garage Lenoir"],
  ],
  ["/DE MME GENEVIEVE AUBERT /MOTIF FACTURE ATELIER BRUME", ["Atelier Brume"], []],
  // The own name tells no other.
  ["REMISE CB 01/12 CYCLES DU FAUBOURG", [], ["SCI du Faubourg"]],
  ["VIR CYCLES DU FAUBOURG SCI MOREL", ["SCI Morel"], []],
  ["PRLV SCI DU FAUBOURG LOYER", ["SCI du Faubourg"], []],
])("%s tells of %j, and not of %j", (text, meant, others) => {
  // Both lists go in together, as a name said in part is only dropped when a better one is among
  // the same pieces.
  const parties = [...meant, ...others].map((thirdParty) => ({ thirdParty }));
  const isNamed = namedAmong(text, parties, company);
  // Filtering keeps the order of the parties, so a missing name fails as well as one too many.
  expect(parties.filter(isNamed).map(({ thirdParty }) => thirdParty)).toEqual(meant);
});

test("a landlord may bear the name of the company", () => {
  const lessor = { thirdParty: "SCI Lenoir" };
  // Only a text with both "garage" and "lenoir" counts as naming the company. The second one does,
  // so "lenoir" is taken out and nothing of the lessor is left.
  const isNamedIn = (text: string) => namedAmong(text, [lessor], "Garage Lenoir")(lessor);
  expect(isNamedIn("PRLV SCI LENOIR LOYER")).toBe("name");
  expect(isNamedIn("REMISE CB 0112 GARAGE LENOIR")).toBeUndefined();
});

// Behind a title, two words of which just one is the company's are read as a person: "PAUL
// MARTIN". "LOYER" is a purpose and thus no surname, and a second "MARTIN" further on names the
// SCI after all.
test.each([
  ["VIR M PAUL MARTIN", undefined],
  ["VIR MARTIN LOYER", "name"],
  ["VIR M MARTIN LOYER", "name"],
  ["VIR M PAUL MARTIN SCI MARTIN", "name"],
])("%s pays SCI Martin: %s", (text, told) => {
  expect(namedBy(text, { thirdParty: "SCI Martin" })).toBe(told);
});

// Separators don't count, but a number may not go on: "2026-1" is found in "2026-12" and refused
// because a digit follows. "1203" is too short to be looked for.
test.each([
  ["VIR SOLDE FA 2026 001", "FA-2026-001", "number"],
  ["VIR FACT2026-12", "2026-12", "number"],
  ["VIR FACT 2026-12", "2026-1", undefined],
  ["VIR SCI 26 02", "SCI-26.02", "number"],
  ["CB 1203 GARE", "1203", undefined],
])("%s tells of the piece %s: %s", (text, number, told) => {
  expect(namedBy(text, { number })).toBe(told);
});

// Only numbers of the same form are compared, here "f" and three digits. One match among several
// is enough for false, and a number without leading letters has no form to compare.
test.each([
  ["VIR OCRE F-884", "F-902", true],
  ["VIR OCRE F-902", "F-902", false],
  ["VIR HOTEL FA 2026 029 ET FA 2026 031", "FA-2026-031", false],
  ["VIR HOTEL FA2026029", "FA-2026-031", true],
  ["CB OCRE 041226", "551203", false],
  ["VIR FACTURE 884", "F-902", false],
])("%s tells another invoice than %s: %s", (text, number, isOther) => {
  expect(tellsAnother(text, number)).toBe(isOther);
});

// Digits are compared by containment either way: "0701" holds 701, and 2026118 holds 118. "MARS"
// has too many letters and "03" too few digits for the pattern to get to a number, and without a
// word for a bill nothing is read.
test.each([
  ["VIR HORN FA 2026-118", "F-701", true],
  ["VIR HORN FACTURE N° 118", "F-701", true],
  ["VIR HORN FACT 0701", "F-701", false],
  ["VIR HORN FA 118", "FA-2026-118", false],
  // A month, and a day.
  ["VIR HORN FACT MARS 2026", "F-701", false],
  ["VIR HORN FACT 03 2026", "F-701", false],
  ["VIR HORN 2026118", "F-701", false],
])("%s tells a bill beside %s: %s", (text, number, isBeside) => {
  expect(tellsBillBeside(text, number)).toBe(isBeside);
});

// Vouchers are tried first, then cheques, then insurers, and card is what remains. "UP FRANCE" is
// known as vouchers by its issuer, yet isn't a remittance.
test.each<[string, Means, boolean]>([
  ["REMCB 1207 ST", "card", true],
  ["CREDIT CARTES COMMERCANT 0044", "card", true],
  ["VIR SEPA UP FRANCE REMB BORD 26101", "vouchers", false],
  ["VIR CENTRALE TITRES RESTAURANT", "vouchers", true],
  ["REM.CHQ 00001CH 2 CHQ", "cheque", true],
  ["Encaissement de chèques", "cheque", true],
  ["VIR C.P.A.M. 341 DECOMPTE 00412", "insurer", false],
])("%s brings money by %s, and names none of those who paid: %s", (text, means, isUnnamed) => {
  expect([meansOf(text), isRemittance(text)]).toEqual([means, isUnnamed]);
});

// One shared word is enough if it is neither common nor written of any money. "sumup" is such a
// word, while "paiements", "carte" and "ventes" are not, nor is the bank's own "VIREMENT EN VOTRE
// FAVEUR DE".
test.each([
  ["VIR SUMUP PAYMENTS LTD", "z 41 sumup, ventes de mars", true],
  ["VIR PAIEMENTS CARTE", "ventes par carte de mars", false],
  // A customer who tells his invoice.
  ["VIR MARTIN SAS FACT FA-2026-106", "fa-2026-101 clôture de caisse", false],
  // The same bank wrote of somebody else.
  ["VIREMENT EN VOTRE FAVEUR DE MARTIN SAS", "VIREMENT EN VOTRE FAVEUR DE SUMUP", false],
  ["VIR EUROPEEN EMIS LOGITEL POUR: HAMEL", "VIR EUROPEEN EMIS LOGITEL POUR: SCI DU PORT", false],
])("%s is named by the closing %s: %s", (text, says, isNamed) => {
  expect(isNamedBy(text, says)).toBe(isNamed);
});
