import { expect, test } from "vitest";
import { namedBy, namedIn, tellsAnother } from "./bank-texts";

test.each<[string, string | null, string | undefined, string | undefined]>([
  ["VIR SARL MIKE", "SARL Lima", undefined, undefined],
  ["VIR SARL MIKE", "SARL", undefined, undefined],
  ["PRLV EDF 1126", "EDF Entreprises", undefined, "name"],
  ["CB HP STORE", "HP", undefined, "name"],
  ["CB PRETAVENTE", "Point de vente", undefined, undefined],
  ["VIR LES HALLES", "Les Délices", undefined, undefined],
  ["CB PLACE DU MARCHE", "Brico Marché", undefined, undefined],
  ["PRLV MUTUELLE DES ARTS RC PRO", "Mobil'Com Pro", undefined, undefined],
  ["PRLV MOBILCOM PRO", "Mobil'Com Pro", undefined, "name"],
  ["CB HOTEL DE FRANCE", "Orange France", undefined, undefined],
  ["CB HOTEL DE FRANCE", "Hôtel de France", undefined, "name"],
  ["CB DECATHLON LYON", "Phox Lyon", undefined, undefined],
  ["PRLV ECHEANCE PRET BANQUE DU PORT", "Station du Port", undefined, undefined],
  ["CB STATION PORT 0512", "Station du Port", undefined, "name"],
  ["VIR SOLDE FA 2026 001", null, "FA-2026-001", "number"],
  ["VIR FACT2026-12", null, "2026-12", "number"],
  ["VIR FACT 2026-12", null, "2026-1", undefined],
  ["VIR SCI 26 02", "SCI des Quais", "SCI-26.02", "number"],
  ["CB 1203 GARE", null, "1203", undefined],
])("%s tells of %s %s: %s", (text, thirdParty, number, told) => {
  expect(namedBy(text, { thirdParty, number })).toBe(told);
});

test.each([
  ["REMISE CB 01/12 CYCLES DU FAUBOURG", "SCI du Faubourg", undefined],
  ["VIR CYCLES DU FAUBOURG SCI MOREL", "SCI Morel", "name"],
  ["PRLV SCI DU FAUBOURG LOYER", "SCI du Faubourg", "name"],
])("%s, in the books of Les Cycles du Faubourg, tells %s: %s", (text, thirdParty, told) => {
  expect(namedIn(text, "Les Cycles du Faubourg")({ thirdParty })).toBe(told);
});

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
