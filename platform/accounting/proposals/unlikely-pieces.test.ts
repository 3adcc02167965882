/*
 * Runs whole cases through suggestionsFor over the shared rent fixtures, to show when a piece is
 * held back though its party or sum fits. Several cases ask about the same payment twice, changing
 * only the other movements, the category or the words, so an empty list comes from the rule and
 * not from a piece that never fitted.
 */
import { expect, test } from "vitest";
import { choicesOf, suggestionsFor } from "./testing/as-shown";
import { movement, own, piece } from "./testing/rent";

test("a rent is no part of the next one, which another payment comes to", () => {
  const next = piece("next", {
    date: "2026-12-05",
    open: 1038.36,
    sign: 1,
    party: "Atelier Brume",
  });
  const rent = { ...movement, amount: 1020, label: "VIR ATELIER BRUME NOV" };
  const later = { ...own, id: "later", amount: 1038.36, label: "VIR ATELIER BRUME DEC" };
  expect(suggestionsFor({ pieces: [next] }, rent)).toHaveLength(1);
  // 1038.36 is just what the invoice still owes and its text names the same party, so
  // isForAnotherMovement leaves the invoice to that payment.
  expect(suggestionsFor({ pieces: [next], movements: [later] }, rent)).toEqual([]);
});

test.each([
  ["VIR MARTIN LEA SOLDE SALAIRE", "2026-12-04", "november"],
  ["VIR MARTIN LEA ACOMPTE", "2026-11-30", "november"],
  // Its payslip will take it off.
  ["VIR MARTIN LEA ACOMPTE", "2026-11-12", "avances_acomptes_personnel"],
])("wages are paid in parts, and come to the same each month: %s on %s", (label, day, choice) => {
  const slip = (id: string, date: string) =>
    piece(id, { nature: "BULLETIN_PAIE", party: "Léa Martin", date, open: 1443 });
  // The payment of 1443 equals both payslips. isNextAlike gives it to December's, 0 days away
  // against 31, which keeps November's open for the 443.
  const known = {
    pieces: [slip("december", "2026-12-31"), slip("november", "2026-11-30")],
    movements: [{ ...own, id: "next", amount: -1443, label: "VIR MARTIN LEA", date: "2026-12-31" }],
    categories: [{ category: "avances_acomptes_personnel", label: "Avances et acomptes" }],
  };
  const paid = { ...movement, amount: -443, label, operation_date: day };
  expect(choicesOf(suggestionsFor(known, paid))[0]).toBe(choice);
});

test("of two payments of one sum, the one that doesn't name a supplier isn't for his bill", () => {
  const bill = piece("bill", { party: "Quincaillerie Merle", date: "2026-03-03", open: 1200 });
  const other = { ...movement, amount: -1200, label: "PRLV CARTE EUROPE" };
  // It needs an id of its own: isForAnotherMovement skips a movement with the id of the one it is
  // asked about.
  const paid = { ...other, id: "own", label: "VIR QUINCAILLERIE MERLE A-1" };
  const movements = [paid, other].map((one) => ({ ...own, ...one }));
  expect(suggestionsFor({ pieces: [bill] }, other)).toHaveLength(1);
  expect(suggestionsFor({ pieces: [bill], movements }, other)).toEqual([]);
  expect(suggestionsFor({ pieces: [bill], movements }, paid)).toHaveLength(1);
});

test.each([
  ["VIR FERME DE LANNION", "ferme lannion", []],
  ["VIR LE PHARE ACOMPTE", "le phare", []],
  // It may be the other name of a shop.
  ["VIR LE PHARE", "le phare", ["doubtful"]],
  ["CHEQUE 7781299", null, ["likely"]],
])("%s of just the sum of another supplier's bill: %j", (label, payee, states) => {
  // The bill is exact, so the rules on part payments don't hold it back: what counts is whether
  // the name in the text is somebody else's.
  const bill = piece("bill", { party: "Sono Trieux", date: "2026-03-03", open: 900 });
  const known = { pieces: [bill], payee, parties: ["Sono Trieux", "Ferme de Lannion"] };
  const found = suggestionsFor(known, { ...movement, amount: -900, label });
  expect(found.map(({ state }) => state)).toEqual(states);
});

test("a namesake of the landlord is asked about, and not taken for his rent", () => {
  const rent = piece("rent", { party: "SCI Martin", date: "2026-03-03", open: 600 });
  const known = { pieces: [rent], company: "Boulangerie Martin", parties: ["SCI Martin"] };
  // Both texts hold "Martin", which is in the landlord's name and the company's, and the sum is
  // the same: only the other words differ.
  const stateOf = (label: string, payee: string) =>
    suggestionsFor({ ...known, payee }, { ...movement, amount: -600, label })[0]?.state;
  expect(stateOf("VIR M PAUL MARTIN", "m paul martin")).toBe("doubtful");
  expect(stateOf("VIR MARTIN LOYER", "martin loyer")).toBe("sure");
});

test("advertising is charged at each limit, before its bill of the month's end; other bills aren't paid in part by card", () => {
  const charge = { ...movement, amount: -50, label: "CB REGIE CLARTE 10/03" };
  // 50 of 268 is a part. isOtherPurchase lets it pass for a named advertising bill at most 31 days
  // apart; by card, another bill must be a share that is also written.
  const found = (category: string) =>
    suggestionsFor(
      {
        pieces: [piece("bill", { party: "Régie Clarté", date: "2026-03-31", open: 268, category })],
      },
      charge,
    );
  expect(found("publicite")).toMatchObject([{ lines: [{ choice: "bill", amount: "50,00" }] }]);
  expect(found("petit_materiel")).toEqual([]);
});

test("of two deposits of one price one is for the invoice that is there, the other for the next one", () => {
  const bill = { party: "Enseignes Marchetti", date: "2026-04-20" } as const;
  const found = (deposits: readonly string[] | null) =>
    suggestionsFor(
      { pieces: [piece("bill", { ...bill, deposits })] },
      { ...movement, label: "VIR ENSEIGNES MARCHETTI" },
    );
  // No deposit, or one that this movement paid, keeps the invoice; one paid by another movement
  // drops it.
  expect([null, ["m"], ["another"]].map((one) => found(one).length)).toEqual([1, 1, 0]);
});
