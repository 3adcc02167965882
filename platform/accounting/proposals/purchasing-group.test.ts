/*
 * Checks that one debit is matched to a whole month's supplier bills when a purchasing group
 * collects it. The shared bills go through suggestionsFor with varying labels and sums, and the
 * chosen ids and the state of the first suggestion are compared. The later tests add a bill of the
 * group's own, and sums that fit only by chance.
 */
import { expect, test } from "vitest";
import { suggestionsFor } from "./testing/as-shown";
import { movement, piece } from "./testing/rent";

const delivered = (id: string, party: string, open: number, more = {}) =>
  piece(id, { party, open, date: "2026-02-12", category: "achat_marchandises", ...more });
/**
 * Expected together are a, b, c and the credit note: 412.30 + 96.11 + 250 - 50 = 708.41.
 * Kerdavid's bill is of the right month and category but doesn't fit the sum, and the last three
 * have the wrong month or category.
 */
const bills = [
  delivered("a", "Lacaze", 412.3),
  delivered("b", "Lacaze", 96.11),
  delivered("c", "Vernay", 250),
  delivered("credit", "Vernay", 50, { nature: "AVOIR_FOURNISSEUR", sign: 1 }),
  delivered("other", "Kerdavid", 119.9),
  delivered("last month", "Vernay", 80, { date: "2026-01-30" }),
  delivered("telephone", "Mobilix", 29.99, { category: "telecom" }),
  delivered("this month", "Sanitaires Réunis", 318, { date: "2026-03-04" }),
];

// 662.30 is 412.30 + 250, which leaves out Lacaze's second bill and Vernay's credit note. A
// supplier counts with his whole month or not at all.
test.each([
  ["all of two suppliers' month, less a credit note", "PRLV GIE ALIZE ACHATS", 708.41, true],
  ["the same, where the bank writes a name alone", "GIE Alizé Achats", 708.41, true],
  [
    "the same, where another supplier bears a word of its name",
    "PRLV ARTISANS REUNIS",
    708.41,
    true,
  ],
  ["only some of a supplier's bills", "PRLV GIE ALIZE ACHATS", 662.3, false],
  ["a transfer, which names who gets it", "VIR GIE ALIZE ACHATS", 708.41, false],
  ["a supplier by name", "PRLV LACAZE", 708.41, false],
])("a purchasing group takes a month's bills of its suppliers: %s", (_, label, sum, isFound) => {
  const [found] = suggestionsFor({ pieces: bills }, { ...movement, label, amount: -sum });
  const choices = found?.lines.map(({ choice }) => choice).toSorted();
  // Both must hold for a match, so a row with false also passes if the right bills are found but
  // are doubtful.
  expect(choices?.join() === "a,b,c,credit" && found?.state === "likely").toBe(isFound);
});

test("what the group bills for itself is taken with them", () => {
  const fee = piece("fee", {
    party: "GIE Alizé Achats",
    open: 54,
    date: "2026-02-28",
    category: "cotisations_professionnelles",
  });
  const found = (sum: number, label = "PRLV GIE ALIZE ACHATS") =>
    suggestionsFor({ pieces: [...bills, fee] }, { ...movement, label, amount: -sum })[0];
  const paid = found(762.41);
  expect(paid?.lines.map(({ choice }) => choice)).toEqual(["a", "b", "c", "credit", "fee"]);
  expect(paid?.state).toBe("likely");
  // Without the 54.00 the sum is that of the four deliveries again, so the fee must stay out
  // although the label names its party.
  expect(found(708.41)?.lines).toHaveLength(4);
  expect(found(54)?.lines.map(({ choice }) => choice)).toEqual(["fee"]);
  // Another one's debit isn't for it.
  expect(found(762.41, "PRLV GIE VISIO")).toBeUndefined();
});

// 100 + 200 + 300 is the only way to 600 here, so it is the whole-euro sum alone that makes the
// match doubtful.
test("a round sum may come to its bills by chance, and is asked about", () => {
  const round = [100, 200, 300].map((open) => delivered(`${open}`, `Supplier ${open}`, open));
  const [found] = suggestionsFor(
    { pieces: round },
    { ...movement, label: "PRLV ACHATS", amount: -600 },
  );
  expect(found?.state).toBe("doubtful");
});
