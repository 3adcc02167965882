/*
 * Checks that card and cheque deposits, which name nobody, find the parts of invoices that fall
 * due around their day. Invoices tell their parts in free text, suggestionsFor picks those that
 * add up to the deposit, and the tests compare both the choice and how sure it is.
 */
import { expect, test } from "vitest";
import { suggestionsFor } from "./testing/as-shown";
import { movement, piece } from "./testing/rent";

/**
 * Paid and open together must equal the parts told, or the text is not read as parts: Hugo's 490 +
 * 400 + 400 are his 490 paid and 800 open. The party serves as id, so choices read as names.
 */
const billed = (party: string, date: string, paid: number, open: number, says: string) =>
  piece(party, { nature: "FACTURE_CLIENT", sign: 1, party, date, paid, open, says });
const pupils = [
  billed("Léa", "2026-01-02", 850, 400, "450,00 € le 02/01, 400 € le 02/02, 400 € le 02/03"),
  billed("Hugo", "2026-01-09", 490, 800, "490,00 € le 09/01, 400,00 € le 09/02, 400,00 € le 09/03"),
  billed("Manon", "2025-12-11", 0, 1190, "390 € le 11/12/2025, 400 € le 11/01/26, 400 € le 11/02"),
  billed(
    "Zoé",
    "2026-01-05",
    300,
    620,
    "05/01/2026 : 300 €, 05/02/2026 : 310 €, 05/03/2026 : 310 €",
  ),
  billed("Tom", "2026-01-06", 330, 660, "Forfait B, 3 x 330 € : 06/01, 06/02 et 06/03"),
  billed("Noé", "2026-02-09", 0, 55, "Leçon de conduite"),
  billed("Inès", "2026-02-07", 0, 1090, "Forfait payable en 3 fois"),
];

// Cards look first at what is due on their own day: 400 + 55 on 9 February. Failing that, parts up
// to ten days old count. On 13 February both Manon and Hugo owe 400, so the latest part is
// proposed, but as doubtful. Cheques tell no day and are measured from the bank's date.
test.each([
  ["a part beside a lesson of that day", "REMISE CB DU 09/02", 455, "Hugo 400,00, Noé 55,00"],
  ["a part, though another pupil has just this left", "REMISE CB DU 09/02", 400, "Hugo 400,00"],
  ["one that came some days late", "REMISE CB DU 13/02", 400, "Manon 400,00 ?"],
  ["one whose day is told before its sum", "REMISE CB DU 05/02", 310, "Zoé 310,00"],
  ["one of equal parts", "REMISE CB DU 06/02", 330, "Tom 330,00"],
  ["cheques of a week", "REMISE CHEQUES 0088", 800, "Manon 400,00, Hugo 400,00"],
])("parts that invoices tell are paid by card or cheque: %s", (_, label, amount, told) => {
  const paid = { ...movement, operation_date: "2026-02-14", label, amount };
  const [found] = suggestionsFor({ pieces: pupils }, paid);
  const lines = found?.lines.map((line) => `${line.choice} ${line.amount}`).join(", ");
  expect(`${lines}${found?.state === "doubtful" ? " ?" : ""}`).toBe(told);
});

// Zoé's 310 € of 5 February fit alone and are likely. They turn doubtful when a card may pay a
// first part of the 1090 € invoiced that very day, or when a debt is older than the start of the
// books.
test.each([
  ["nothing else", "REMISE CB DU 07/02", [], "likely"],
  [
    "a first part of that day",
    "REMISE CB DU 07/02",
    [billed("Inès", "2026-02-07", 0, 1090, "Forfait payable en 3 fois")],
    "doubtful",
  ],
  [
    "what another pupil owed when the books began",
    "REMISE CHEQUES 0088",
    [billed("Paul repris", "2025-12-20", 0, 610, "")],
    "doubtful",
  ],
])("a part that came some days late may be %s", (_, label, others, state) => {
  const told = billed(
    "Zoé",
    "2026-01-05",
    300,
    620,
    "300 € le 05/01, 310 € le 05/02, 310 € le 05/03",
  );
  const paid = { ...movement, operation_date: "2026-02-09", label, amount: 310 };
  const [found] = suggestionsFor({ begun: "2026-01-01", pieces: [told, ...others] }, paid);
  expect([found?.lines[0]?.choice, found?.state]).toEqual(["Zoé", state]);
});
