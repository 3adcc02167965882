/*
 * Checks which pairs of bank labels payer_words takes to be about the same payer and purpose. Each
 * case sends two labels to the database and compares the words found in them. Numbers, dates and
 * months may differ from one label to the next, but a label that leaves the payer open matches
 * nothing, not even itself.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Ledger, openLedger } from "./testing/ledger";

let ledger: Ledger;
// The cases only read, so one database serves them all.
beforeAll(async () => {
  ledger = await openLedger();
});
afterAll(() => ledger.close());

// Being the same text isn't enough: "PRLV SEPA" twice is false, while "FRAIS TENUE DE COMPTE"
// twice is true.
test.each([
  ["PRLV DGFIP TVA FEVRIER", "PRLV DGFIP TVA MARS", true],
  ["PRLV DGFIP TVA 022026", "PRLV DGFIP CFE 2026", false],
  ["PRLV DGFIP TVA1-072026-3310CA3", "PRLV DGFIP TVA1-082026-3310CA3", true],
  ["PRLV DGFIP TVA1-072026-3310CA3", "PRLV DGFIP PASDSN082026", false],
  ["PRLV DGFIP IS1-092026-2571", "PRLV DGFIP CFE1-2026", false],
  ["FRAIS TENUE DE COMPTE", "FRAIS TENUE DE COMPTE", true],
  ["FRAIS REJET CHEQUE 7781204", "FRAIS REJET CHEQUE 7781241", true],
  ["ECH PRET 98765432101 DU 05/03/26", "ECH PRET 98765432138 DU 05/04/26", true],
  ["REMISE CB 1207", "REMISE CB 1208", true],
  // Whom they pay is left open.
  ["CHEQUE 7781299", "CHEQUE 7781300", false],
  ["REMISE DE 3 CHEQUES", "REMISE DE 2 CHEQUES", false],
  ["REM CHQ 0042 ATELIER LUMEN", "REM CHQ 0051 ATELIER LUMEN", false],
  ["PRLV SEPA", "PRLV SEPA", false],
  ["CB PAYPAL 12/03", "CB PAYPAL 12/04", false],
  ["VIR SEPA RECU ACOMPTE DEVIS 14", "VIR SEPA RECU ACOMPTE DEVIS 21", false],
  ["VIR LEA MORVAN ACOMPTE DEVIS 14", "VIR LEA MORVAN SOLDE", true],
  ["VIR PAYPAL EUROPE SARL", "VIR PAYPAL EUROPE SARL", true],
  ["CHEQUE 0000452 GARAGE LENOIR", "CHEQUE 0000489 GARAGE LENOIR", true],
  ["CB PAYPAL *SPOTIFY", "CB PAYPAL *CANVA", false],
  // Behind "MOTIF" only another purpose counts.
  ["VIR RECU DE: MARTIN SAS MOTIF: FACTURE 12", "VIR RECU DE: MARTIN SAS MOTIF: CUISINE", true],
  ["/MOTIF LOYER MARS /BEN ANA CORVAISIER", "/MOTIF LOYER AVRIL /BEN ANA CORVAISIER", true],
  ["/MOTIF LOYER MARS /BEN ANA CORVAISIER", "/MOTIF SALAIRE /BEN ANA CORVAISIER", false],
  ["/DE CLAIRE MARTIN /MOTIF LOYER", "/DE PAUL MARTIN /MOTIF LOYER", false],
])("after %s, %s is about the same: %s", async (last, next, isSame) => {
  // Two equal labels can only come out as false if payer_words gives NULL for them: NULL = NULL is
  // NULL, and IS TRUE turns that into false. Without it the column would be NULL there and the
  // comparison with false would fail.
  const [same] = await ledger.rows<{ is_same: boolean }>(
    "SELECT payer_words($1) = payer_words($2) IS TRUE AS is_same",
    [last, next],
  );
  expect(same?.is_same).toBe(isSame);
});
