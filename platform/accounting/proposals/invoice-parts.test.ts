/*
 * Checks how money is matched to invoices that are paid in parts, by a customer's card and by his
 * insurer. All tests share four invoices: the first reads the parts from their texts, the second
 * leaves only the insurers' parts open, and the third takes the texts away, so that only open and
 * paid sums are left to go by.
 */
import { expect, test } from "vitest";
import { suggestionsFor } from "./testing/as-shown";
import { movement, piece } from "./testing/rent";

const sold = (party: string, date: string, open: number, says: string) =>
  piece(party, { nature: "FACTURE_CLIENT", sign: 1, party, date, open, says });
/**
 * Both parts add up to what is open, as 300 + 180 = 480 for Aline; Dina has no part by card. The
 * newest comes first here, while the expected lines begin with the oldest.
 */
const glasses = [
  sold(
    "Aline",
    "2026-03-06",
    480,
    "part mutuelle 300,00 € (Ligeria), reste 180,00 € payé par carte",
  ),
  sold("Bruno", "2026-03-05", 420, "part mutuelle 240 € (Previa), reste 180 € payé par carte"),
  sold("Dina", "2026-03-04", 390, "part mutuelle 390 € (Previa)"),
  sold(
    "Émile",
    "2026-03-02",
    515.5,
    "part mutuelle 400 € (Ligeria), reste 115,50 € payé par carte",
  ),
];

test("of many open invoices the one that tells it was paid in part by card", () => {
  const paid = (amount: number) =>
    suggestionsFor({ pieces: glasses }, { ...movement, amount, label: "REMISE CB 0012" }).map(
      ({ lines, state }) => `${lines[0]?.choice} ${state}`,
    );
  expect(paid(115.5)).toEqual(["Émile likely"]);
  // Two texts tell the same 180 €, so both are offered rather than one picked.
  expect(paid(180)).toEqual(["Aline likely", "Bruno likely"]);
  // An insurer's part is none of a card.
  expect(paid(24)).toEqual([]);
});

test("an insurer pays his parts of several invoices at once, and none of another one's", () => {
  // The sums go by position in the list above: Ligeria owes 300 + 400 = 700, Previa 240 + 390 =
  // 630.
  const pieces = glasses.map((one, index) => ({ ...one, open: [300, 240, 390, 400][index] ?? 0 }));
  const paid = (amount: number, label: string) =>
    suggestionsFor({ pieces }, { ...movement, amount, label })[0]?.lines.map((one) => one.choice);
  expect(paid(700, "VIR MUTUELLE LIGERIA TIERS PAYANT 0312")).toEqual(["Émile", "Aline"]);
  expect(paid(630, "VIR PREVIA SANTE TIERS PAYANT 0312")).toEqual(["Dina", "Bruno"]);
  expect(paid(700, "VIR PREVIA SANTE TIERS PAYANT 0312")).toBeUndefined();
});

test("an insurer whom no invoice names pays what their customers have left of several in a row", () => {
  const pieces = glasses.map((one, index) => ({
    ...one,
    says: null,
    open: [217.83, 263.52, 390, 158.79][index] ?? 0,
    paid: [193.17, 285.48, 0, 42.21][index] ?? 0,
  }));
  const paid = (amount: number) =>
    suggestionsFor({ pieces }, { ...movement, amount, label: "VIR MUTUELLE LIGERIA TIERS PAYANT" })
      .slice(0, 1)
      .flatMap(({ lines }) => lines.map(({ choice }) => choice));
  // 158.79 + 263.52 + 217.83 = 640.14, which passes over Dina, of whose invoice nothing is paid
  // yet. Below, 376.62 would be Émile's and Aline's without Bruno's.
  expect(paid(640.14)).toEqual(["Émile", "Bruno", "Aline"]);
  // One in between waits for another insurer: that some come to a sum is chance.
  expect(paid(376.62)).toEqual([]);
});
