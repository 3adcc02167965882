/*
 * Checks how one bank movement is matched with several pieces at once: rents less costs, a month's
 * receipts, deposits of cheques, an insurer's payment, expenses and wages. The cases go through
 * suggestionsFor, so a sum of several pieces also competes with single pieces and with plain
 * categories. Several lists hold a second combination with the same total, and the expected lines
 * show which one must win.
 */
import { expect, test } from "vitest";
import type { PayablePiece } from "./known";
import { suggestionsFor } from "./testing/as-shown";
import { movement, piece } from "./testing/rent";

test("a manager pays out rents less his own bill, and less the repair that he paid", () => {
  const party = "Agence du Port";
  const payout = { ...movement, amount: 1086.28, label: "VIR AGENCE DU PORT" };
  const bill = (id: string, open: number, more = {}) => piece(id, { open, ...more });
  const pieces = [
    bill("rents", 1330, { sign: 1, party, category: "revenus_immeubles" }),
    bill("fee", 111.72, { party }),
    bill("insurer", 240, { party: "Assurances Rey" }),
  ];
  const linesFor = (more: readonly PayablePiece[]) =>
    suggestionsFor({ pieces: [...pieces, ...more] }, payout)[0]?.lines.map(
      ({ choice, amount }) => `${choice} ${amount}`,
    );
  // 1330 less the fee of 111.72 is 1218.28, which is 132 more than the payout. The plumber's bill
  // fills that gap exactly; without it, 132 of the rents stay open, and the insurer's 240 is not
  // forced in.
  expect(linesFor([bill("plumber", 132, { party: "Plomberie Morel" })])).toEqual([
    "rents 1330,00",
    "fee 111,72",
    "plumber 132,00",
  ]);
  // Its bill may still come.
  expect(linesFor([])).toEqual(["rents 1198,00", "fee 111,72"]);
});

test("a month's receipts are paid by their invoice, which rounds its VAT once", () => {
  const party = "Primeurs Morel";
  const receipts = [
    piece("a", { party, open: 210.11, date: "2026-02-06" }),
    piece("b", { party, open: 198.4, date: "2026-02-20" }),
    piece("c", { party, open: 80, date: "2026-03-04" }),
  ];
  // February's receipts make 408.51, a cent less than what was paid. ofOneMonth allows one cent
  // for each receipt, here two, and the difference gets a line of its own, whose choice is empty.
  const paid = { ...movement, amount: -408.52, label: "PRLV PRIMEURS MOREL" };
  const [found] = suggestionsFor({ pieces: receipts }, paid);
  expect(found?.lines.map(({ choice, amount }) => `${choice} ${amount}`)).toEqual([
    "b 198,40",
    "a 210,11",
    " 0,01",
  ]);
});

test("a deposit of cheques may be sales to several clients, which nobody names", () => {
  const sale = (id: string, open: number) => piece(id, { open, sign: 1, party: `Client ${id}` });
  const pieces = [sale("a", 70), sale("b", 45), sale("c", 30), sale("d", 20)];
  const deposit = { ...movement, amount: 120, label: "REMISE CHEQUES 3" };
  const [found] = suggestionsFor({ pieces }, deposit);
  expect(found).toMatchObject({
    state: "likely",
    // Whose they are, the owner reads on his own slip.
    description: expect.stringMatching(/Client a 70,00.*Client c 30,00.*Client d 20,00/),
    lines: ["a", "c", "d"].map((choice) => ({ choice })),
  });
  // The same sum without a word for cheques in its label must not be spread over clients whom
  // nobody names.
  expect(suggestionsFor({ pieces }, { ...deposit, label: "VIREMENT" })).toEqual([]);
  const firstBeside = (other: PayablePiece) =>
    suggestionsFor({ pieces: [other, ...pieces] }, deposit)[0]?.lines.map(({ choice }) => choice);
  expect(firstBeside(sale("e", 120))).toEqual(["e"]);
  // It stands first in the list and would make 120 with a and c, but ofNobody sorts suppliers'
  // credit notes last, so d is taken for the same 20.
  const credit = piece("credit", { nature: "AVOIR_FOURNISSEUR", open: 20, sign: 1 });
  expect(firstBeside(credit)).toEqual(["a", "c", "d"]);
});

test("a deposit of cheques is for days on which the till prints some, and not for what was paid online", () => {
  const day = (date: string, open: number, cheque: number | null) =>
    piece(date, {
      nature: "FACTURE_CLIENT",
      party: "Clients de passage",
      sign: 1,
      date,
      open: open + 600,
      means: { card: 600, vouchers: null, cheque, payouts: [] },
    });
  // 81 and 39 make 120 too, and 81 stands first, but those days have no cheques in their means.
  // Only 56 and 64 may count, not the whole open sums of 656 and 664.
  const pieces = [
    day("2026-03-07", 81, null),
    day("2026-03-06", 56, 56),
    day("2026-03-05", 39, null),
    day("2026-02-27", 64, 64),
  ];
  const deposit = { ...movement, amount: 120, label: "REMISE CHEQUES 2 CHQ" };
  const [found] = suggestionsFor({ pieces }, deposit);
  expect(found?.lines.map(({ choice }) => choice)).toEqual(["2026-03-06", "2026-02-27"]);
});

test("a deposit is rather for two invoices than for four, and for none that are written weeks later", () => {
  const sale = (open: number, date = "2026-03-01") =>
    piece(`${open}`, { open, date, sign: 1, party: `Client ${open}` });
  const first = (pieces: readonly PayablePiece[]) =>
    suggestionsFor(
      {
        pieces,
        categories: [{ category: "apport_associe", label: "Apport d'associé" }],
        unpaidCapital: 500,
      },
      { ...movement, amount: 500, label: "REMISE CHEQUE 8801200" },
    )[0]?.lines.map(({ choice }) => choice);
  // 50, 100, 150 and 200 also make 500 and come earlier in the list, but summingUpTo tries two
  // pieces before it tries four.
  expect(first([50, 100, 150, 200, 190, 310].map((open) => sale(open)))).toEqual(["190", "310"]);
  // The founder's cheque is there before his first customers.
  expect(first([sale(190, "2026-03-20"), sale(310, "2026-03-28")])).toEqual(["apport_associe"]);
});

test("an insurer pays for several customers at once, less what one of them may still owe", () => {
  const categories = [{ category: "indemnite_assurance", label: "Indemnité d'assurance" }];
  const pieces = [1960, 1560].map((open) =>
    piece(`${open}`, { nature: "FACTURE_CLIENT", party: `Hugo ${open}`, sign: 1, open }),
  );
  const firstFor = (amount: number) => {
    const label = "VIR MUTUELLE DES ARTS SINISTRES 77801 77915";
    const [first] = suggestionsFor({ categories, pieces }, { ...movement, amount, label });
    return [first?.lines.map(({ choice }) => choice), first?.state === "doubtful"];
  };
  // 3520 is both invoices exactly. 3400 is 120 short, and no credit note explains it, so only the
  // category is left, as a doubtful one.
  expect([3520, 3400].map(firstFor)).toEqual([
    [["1960", "1560"], false],
    [["indemnite_assurance"], true],
  ]);
});

test("who paid for the company gets several receipts back in one sum, which are no part of his wages", () => {
  const pieces = [
    ...[60, 24.96, 40.42, 12].map((open) =>
      piece(`${open}`, { nature: "FRAIS", party: "Parking du Port", open }),
    ),
    piece("pay", { nature: "BULLETIN_PAIE", party: "Paul Marchand", open: 1391 }),
  ];
  const paid = (amount: number) =>
    suggestionsFor({ pieces }, { ...movement, amount, label: "VIR PAUL MARCHAND FRAIS" }).map(
      ({ lines }) => lines.map(({ choice }) => choice),
    );
  // 60, 24.96 and 40.42 make 125.38, and the receipt of 12 stays open. No receipts come to 99,
  // which must not be taken for a part of the 1391 of wages either.
  expect(paid(-125.38)).toEqual([["60", "24.96", "40.42"]]);
  expect(paid(-99)).toEqual([]);
});

// Both payslips make 312 in each case, so the label alone decides: a direct debit has to speak of
// pay, while other labels pass unless they tell of a card or of cash.
test.each([
  ["VIREMENTS SALAIRES", true],
  ["PRLV URSSAF TESE SALAIRES", true],
  ["PRLV HOTEL DES PINS", false],
  ["CARTE 12/06 HOTEL DES PINS", false],
  ["RETRAIT DAB NANTES", false],
])("two payslips may be what %s paid: %s", (label, isProposed) => {
  const pieces = [171.6, 140.4].map((open) =>
    piece(`${open}`, { nature: "BULLETIN_PAIE", party: `Extra ${open}`, open }),
  );
  const found = suggestionsFor({ pieces }, { ...movement, amount: -312, label });
  expect(found.length > 0).toBe(isProposed);
});
