/*
 * Checks whose bill a movement of exactly its sum pays, judged from the bank's text and payee. The
 * bill has the number F-902 in each row and asks for no deposit, which is why an ACOMPTE pays it
 * only where its own party is named.
 */
import { expect, test } from "vitest";
import { type Whose, whoseAmong } from "./whose-payment";

const parties = [
  "Ferme de Lannion",
  "Mairie de Quimper",
  "EDF Entreprises",
  "Léa Fournel",
  "Amazon",
  "Paul Marchand",
];

// The row with F-884 names the right party and is still "other", because it tells another number
// than F-902.
test.each<[string, payee: string | null, party: string, Whose]>([
  ["VIR FERME DE LANNION ACOMPTE", "ferme lannion", "Ferme de Lannion", "his"],
  ["VIR FERME DE LANNION", "ferme lannion", "Sono Trieux", "other"],
  ["PRLV EDF 1126", "edf", "Sono Trieux", "other"],
  ["VIR FERME DE LANNION F-884", "ferme lannion f", "Ferme de Lannion", "other"],
  ["VIR SALAIRE FOURNEL", "salaire fournel", "Léa Fournel", "his"],
  ["VIR LEA FOURNEL", "lea fournel", "Hugo Fournel", "other"],
  // A shop may have another name than its company.
  ["VIR LE PHARE", "le phare", "Sono Trieux", "unknown"],
  ["VIR LE PHARE ACOMPTE", "le phare", "Sono Trieux", "other"],
  // Banks tell where a card was used, platforms sell for others, and costs are paid back to staff.
  ["CB BRICO QUIMPER", "cb brico quimper", "Sono Trieux", "unknown"],
  ["CB AMAZON 12/03", "cb amazon", "Sono Trieux", "unknown"],
  ["VIR PAUL MARCHAND NOTE DE FRAIS", "paul marchand note frais", "Sono Trieux", "unknown"],
  ["VIR SALAIRE", "salaire", "Sono Trieux", "anybody"],
  ["CHEQUE 7781299", null, "Sono Trieux", "anybody"],
  ["REMISE CB 0012", "remise cb", "Sono Trieux", "anybody"],
])("%s (%s) of just the sum of a bill by %s is %s", (text, payee, thirdParty, whose) => {
  // The billed party joins the known ones, so Sono Trieux and Hugo Fournel are known in their own
  // rows though the list lacks them.
  const isOf = whoseAmong({ text, payee }, [...parties, thirdParty]);
  expect(isOf({ thirdParty, number: "F-902" })).toBe(whose);
});
