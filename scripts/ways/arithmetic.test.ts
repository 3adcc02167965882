/*
 * Checks worthOf on small cases of a single party, "Mairie", that can be worked out by hand. The
 * helpers build papers and payments in euros, and each row of the table pairs them with what is
 * owed and the VAT due, undefined where that can't be told. A last test covers answers that leave
 * the party out altogether.
 */
import { expect, test } from "vitest";
import { type Paper, type Payment, worthOf } from "./arithmetic";

/**
 * The net amount is derived from the total at 20 %: a ttc of 120 has 100 net and 20 VAT. The
 * default category is a service, whose VAT is due as it is paid.
 */
const paper = (id: string, nature: string, ttc: number, more: Partial<Paper> = {}): Paper => ({
  id,
  nature,
  party: "Mairie",
  state: "counts",
  data: {
    accounting_category: "prestation_services",
    montants: { ttc, detail_ht: [{ montant_ht: ttc / 1.2, taux_tva: "20.00" }] },
  },
  answers: {},
  ...more,
});
/**
 * FEE and DIRECT become roles without a paper; any other name is the id of the paper that was
 * paid.
 */
const paid = (moved: number | null, ...parts: readonly (readonly [string, number])[]): Payment => ({
  moved,
  parts: parts.map(([name, amount]) =>
    name === "FEE" || name === "DIRECT"
      ? { role: name, amount, paper: null }
      : { role: "PAYMENT", amount, paper: name },
  ),
});

const sale = paper("sale", "FACTURE_CLIENT", 120);
const other = paper("other", "FACTURE_CLIENT", 120);
const credit = paper("credit", "AVOIR_CLIENT", 120);
const deposit = paper("deposit", "ACOMPTE_CLIENT", 60);
/**
 * Has the same id as deposit, so that takingOff refers to either; a case can hold only one of
 * them.
 */
const larger = paper("deposit", "ACOMPTE_CLIENT", 240);
const takingOff = (answer: string) =>
  paper("final", "FACTURE_CLIENT", 120, {
    answers: { advance_to_deduct: { answer, about: ["deposit"] } },
  });
/**
 * The other category makes the 20 of VAT due with the sale, paid or not.
 */
const goods = paper("goods", "FACTURE_CLIENT", 120, {
  data: { ...sale.data, accounting_category: "vente_marchandises" },
});
const bill = paper("bill", "FACTURE_FOURNISSEUR", 120);

// With the larger deposit of 240 paid, the invoice asks for 120 - 240 = -120: 120 are owed back
// and VAT stays at the deposit's 40. Once 120 went back, nothing is owed and VAT falls to 20.
test.each<[string, readonly Paper[], readonly Payment[], owed: number, vat: number | undefined]>([
  ["a service that is half paid", [sale], [paid(60, ["sale", 60])], 60, 10],
  ["goods that nobody paid", [goods], [], 120, 20],
  ["a bill, paid by its manager", [bill], [paid(null, ["bill", 120])], 0, -20],
  ["one of two services", [sale, other], [paid(120, ["other", 120])], 120, 20],
  ["less a fee", [sale], [paid(118, ["sale", 120], ["FEE", -2])], 0, 20],
  ["money back", [sale], [paid(120, ["sale", 120]), paid(-120, ["sale", 120])], 120, 0],
  [
    "money back before its credit note",
    [sale, credit],
    [paid(120, ["sale", 120]), paid(-120, ["sale", 120])],
    0,
    0,
  ],
  [
    "a credit note that is netted",
    [sale, other, credit],
    [paid(120, ["sale", 120], ["other", 120], ["credit", 120])],
    0,
    20,
  ],
  ["a deposit taken off", [deposit, takingOff("deduct")], [paid(60, ["deposit", 60])], 60, 10],
  [
    "a deposit that came after the invoice which knew of it",
    [
      {
        ...deposit,
        answers: { advance_to_deduct: { answer: "deducted final", about: ["final"] } },
      },
      takingOff("deducted"),
    ],
    [],
    180,
    0,
  ],
  ["a larger deposit that nobody paid", [larger, takingOff("deduct")], [], 120, 0],
  [
    "a larger deposit, until what it was too much goes back",
    [larger, takingOff("deduct")],
    [paid(240, ["deposit", 240])],
    -120,
    40,
  ],
  [
    "a larger deposit, of which the rest went back",
    [larger, takingOff("deduct")],
    [paid(240, ["deposit", 240]), paid(-120, ["final", 120])],
    0,
    20,
  ],
  [
    "a larger deposit, of which the rest went back in cash",
    [larger, takingOff("deduct")],
    [paid(240, ["deposit", 240]), paid(null, ["final", 120])],
    0,
    20,
  ],
  ["another deposit", [deposit, takingOff("keep")], [paid(60, ["deposit", 60])], 120, 10],
  [
    "money back of a payment that isn't in the books yet",
    [deposit],
    [{ ...paid(60, ["deposit", 60]), waits: true }, paid(-60, ["deposit", 60])],
    120,
    undefined,
  ],
  [
    "money back for goods, until it is approved",
    [goods],
    [paid(120, ["goods", 120]), { ...paid(-120, ["goods", 120]), pending: true }],
    120,
    undefined,
  ],
  ["more than was asked", [sale], [paid(150, ["sale", 120])], -30, undefined],
  ["goods and services with a credit note", [sale, goods, credit], [], 120, undefined],
])("%s", (_, papers, payments, owed, vat) => {
  // worthOf counts in cents. An undefined VAT is passed on as it is, since 100 times undefined
  // would be NaN.
  const expected = { owed: 100 * owed, vat: vat === undefined ? vat : 100 * vat };
  expect(worthOf(papers, payments).get("Mairie")).toEqual(expected);
});

// untaxed_sale isn't among the harmless codes, so the party gets no entry at all, while an unclear
// VAT alone would still leave what it owes.
test("nobody can tell what a paper is worth whose answers say otherwise", () => {
  const exempt = { ...sale, answers: { untaxed_sale: { answer: "exempt" } } };
  expect(worthOf([exempt], [])).toEqual(new Map());
});
