/*
 * Checks what is proposed when a movement meets pieces that are settled already: a second payment,
 * money taken back by the bank, a supplier's refund or an invoice that was given up. The pieces
 * mostly have nothing open, so the sum paid, the name in the label and the time between decide.
 */
import { expect, test } from "vitest";
import { suggestionsFor } from "./testing/as-shown";
import { movement, named, piece } from "./testing/rent";

// The dates are 26 days apart. Beyond 20 days isRatherNext takes money that comes in for the next
// invoice, whose own piece may not be written yet.
test.each([
  ["2026-02-08", "last"],
  ["2026-03-06", "doubtful"],
])(
  "a payment that comes after the one for the invoice of %s is rather for the next: %s",
  (date, state) => {
    const invoice = piece("last", { date, open: 0, paid: 1200, sign: 1, party: "Ateliers Brume" });
    const fee = { ...movement, amount: 1200, label: "VIR ATELIERS BRUME" };
    expect(suggestionsFor({ pieces: [invoice] }, fee)).toMatchObject([{ state }]);
  },
);

test("a cheque that bounced, or a card that was contested, is looked for among what was paid", () => {
  const paid = (id: string, sum: number) => piece(id, { party: id, open: 0, paid: sum, sign: 1 });
  // Neither label below that speaks of a payment taken back names a customer, so the sum paid has
  // to equal the 168 moved; 368 must not match.
  const pieces = [paid("Odile Ferrand", 368), paid("Yves Tanguy", 168)];
  const found = (label: string) =>
    suggestionsFor({ pieces }, { ...movement, amount: -168, label }).map(
      ({ lines }) => lines[0]?.choice,
    );
  expect(found("CONTESTATION CARTE 4412")).toEqual(["Yves Tanguy"]);
  expect(found("CHEQUE IMPAYE 7781204")).toEqual(["Yves Tanguy"]);
  expect(found("CB PAPETERIE")).toEqual([]);
  // A shop of the same name.
  expect(found("CB OPTIQUE TANGUY")).toEqual([]);
});

test("who sold something before may buy something now", () => {
  const repair = (paid: number) => piece("repair", { party: "Garage Lenoir", open: 0, paid });
  const sold = { ...movement, amount: 4800, label: "VIR GARAGE LENOIR CAMIONNETTE" };
  const isDoubtful = (paid: number) =>
    suggestionsFor({ pieces: [repair(paid)] }, sold).map((one) => one.state === "doubtful");
  // 4,800 is far more than the 342 once paid, so it is hardly a refund; where 4,800 was paid, all
  // of it may have come back.
  expect([isDoubtful(342), isDoubtful(4800)]).toEqual([[true], [false]]);
});

test("what was bought anew isn't the return of a credit note", () => {
  const pieces = [
    piece("bill", { ...named, open: 0, paid: 120 }),
    piece("credit", { ...named, nature: "AVOIR_FOURNISSEUR", sign: 1, open: 0, paid: 120 }),
  ];
  // This also holds when nothing is suggested.
  expect(suggestionsFor({ pieces }, movement).every(({ state }) => state === "doubtful")).toBe(
    true,
  );
});

test("who pays an invoice that was given up pays too much for no other one", () => {
  const ofGarage = { party: "Garage Petit", sign: 1 } as const;
  const pieces = [
    piece("lost", { ...ofGarage, open: 0, paid: 1200, is_given_up: true }),
    piece("next", { ...ofGarage, open: 480 }),
  ];
  // The lost invoice was closed at just these 1,200, while the open one of 480 would be overpaid
  // by 720. Only the first suggestion matters here, since the order tells which is likelier.
  const [first] = suggestionsFor(
    { pieces },
    { ...movement, amount: 1200, label: "VIR GARAGE PETIT" },
  );
  expect(first?.lines).toMatchObject([{ choice: "lost" }]);
});
