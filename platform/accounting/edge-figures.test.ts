/*
 * Checks entries, questions and form boxes for unusual sales and payslips, all in one set of books
 * opened before the first test. Pieces are brought in as extracted data, then approved or
 * corrected, and the resulting lines or boxes are compared. As the books are shared, an answer
 * given in one test is still there for the tests after it.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "./testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

/**
 * The day is month and day, as in "02-28", and also makes the invoice number. Keys in more replace
 * the defaults whole: a test that gives montants must give its ttc again.
 */
const sale = (day: string, ttc: number, more: object) =>
  desk.bring("FACTURE_CLIENT", {
    numero_facture: `V-${day}`,
    date_facture: `${desk.year}-${day}`,
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Clients de passage" },
    accounting_category: "prestation_services",
    montants: { ttc, has_taxes: false },
    ...more,
  });

/** Filled boxes among those that are named, "2033B:217". */
async function boxes(type: string, ...places: readonly string[]) {
  // A box that is zero or absent is left out of the result, so a test can name a box just to prove
  // it empty. The period is the one that holds 15 February.
  const found: Record<string, number> = {};
  for (const place of places) {
    const [form, cell] = place.split(":");
    const [row] = await desk.books.rows<{ amount: number }>(
      `SELECT amount FROM period, form_cell_values(period.id, $1)
       WHERE type = $2 AND $3 BETWEEN start_date AND end_date AND cell_ref = $4 AND amount <> 0`,
      [form, type, `${desk.year}-02-15`, cell],
    );
    if (row) found[place] = row.amount;
  }
  return found;
}

test("services sold in the Union are exports", async () => {
  const id = await sale("01-20", 10_000, {
    receiver: { nom: "Licht GmbH", country_code: "DE", tax_id: "DE123456789" },
    intra_eu: true,
  });
  await desk.skipPayment(id);
  await desk.approve(id);
  expect(await boxes("EXERCICE", "2033B:217", "2033B:218")).toEqual({
    "2033B:217": 10_000,
    "2033B:218": 10_000,
  });
});

test("tips on a till report are owed to the staff, and no return counts them", async () => {
  // The till took 1400: 1000 of sales, 100 of VAT at 10 % and 300 of tips.
  const line = (montant_ht: number, accounting_category: string, taux_tva: string) => ({
    montant_ht,
    accounting_category,
    taux_tva,
  });
  const id = await sale("02-28", 1400, {
    accounting_category: "vente_marchandises",
    montants: {
      ttc: 1400,
      has_taxes: true,
      montant_non_taxable: 300,
      detail_ht: [{ montant_ht: 1000, taux_tva: "10.00" }],
    },
    lignes_economiques: [
      line(1000, "vente_marchandises", "10.00"),
      line(300, "salaires_net", "0.00"),
    ],
  });
  await desk.skipPayment(id);
  await desk.approve(id);
  // Debits are positive and credits negative, so the lines add up to zero: 1400 - 1000 - 300 -
  // 100.
  expect((await desk.entriesOf(id))[0]?.lines).toEqual([
    "707 -1000",
    "421 -300",
    "44571 -100",
    "411 1400",
  ]);
  // The second box is named but missing from the answer: the 300 of tips isn't declared as an
  // untaxed sale.
  expect(await boxes("TVA", "CA3:A1_BASE_HT", "CA3:E2_BASE_HT")).toEqual({
    "CA3:A1_BASE_HT": 1000,
  });
});

/** A payslip with 440 € of contributions on 2 000 €. */
const payslip = (month: string, net_a_payer: number, more: object = {}) =>
  desk.bring("BULLETIN_PAIE", {
    periode: `${desk.year}-${month}-28`,
    employe: "Léo Roux",
    salaire_brut: 2000,
    cotisations_salariales: 440,
    cotisations_patronales: 800,
    prelevement_source: 0,
    net_a_payer,
    ...more,
  });
/**
 * An advance is money out of the bank, hence the minus, matched directly to the category of staff
 * advances.
 */
const advance = async (month: string, amount: number) => {
  const { txn_id } = await desk.movement(month, -amount);
  const params = { txn_id, category: "avances_acomptes_personnel", justification: "Acompte" };
  await desk.done("reconciliation_action", "MATCH_DIRECT", params);
};
/**
 * Reads the errors of the first question alone, and gives an empty list where the piece raises
 * none.
 */
const missing = async (id: string) =>
  (await desk.questionsOf(id))[0]?.details?.context?.errors ?? [];

// The columns are the case, its month, what is withheld, what was paid ahead, and whether a
// question is expected.
test.each<[string, string, number, number, boolean]>([
  ["an employee's part of meal vouchers", "03", 72, 0, false],
  ["more than vouchers can be", "04", 500, 0, true],
  ["just what was paid ahead", "05", 100, 100, true],
])(
  "what a payslip takes off unsaid is asked for: %s",
  async (_, month, withheld, ahead, isAsked) => {
    if (ahead) await advance(month, ahead);
    // The payslip explains 2000 - 440 = 1560 of net pay. Whatever is below that was taken off
    // without a word.
    const id = await payslip(month, 1560 - withheld);
    const asked = await missing(id);
    expect(asked).toEqual(isAsked ? [expect.stringContaining("acompte déjà versé")] : []);
    if (!isAsked) return;
    await desk.correct(id, { acomptes_verses: withheld });
    expect((await desk.entriesOf(id))[0]?.lines).toContain(`425 ${-withheld}`);
    // What was paid ahead is no claim any more.
    await desk.approveAll();
    expect(await boxes("EXERCICE", "2033A:072")).toEqual({});
  },
);

test("meals at work are told once, not each month", async () => {
  // Both payslips hold back an amount that could be meals, 187 and 190, and both ask.
  const first = await payslip("08", 1560 - 187);
  const beside = await payslip("11", 1560 - 190);
  for (const id of [first, beside]) {
    expect(await missing(id)).toEqual([expect.stringContaining("repas")]);
  }
  // Saying that no advance was paid settles November too, and September with its 204. October's
  // 500 is too far from these and still asks.
  await desk.correct(first, { acomptes_verses: 0 });
  expect(await missing(beside)).toEqual([]);
  expect(await missing(await payslip("09", 1560 - 204))).toEqual([]);
  expect(await missing(await payslip("10", 1560 - 500))).toHaveLength(1);
});

test("tips that a payslip pays on without a word are asked for, and are no charge", async () => {
  // 1860 is 300 more than the 1560 that the payslip explains.
  const id = await payslip("07", 1860);
  expect(await missing(id)).toEqual([expect.stringContaining("pourboires")]);
  await desk.correct(id, { pourboires: 300 });
  // The 300 are taken from what account 421 already owes the staff, not from a charge. Account 431
  // bears both contributions, 440 + 800, and the lines add up to zero.
  expect((await desk.entriesOf(id))[0]?.lines).toEqual([
    ...["641 2000", "645 800", "431 -1240", "421 300", "421 -1860"],
  ]);
});

test("travel and meals that come with the pay are told once, not each month", async () => {
  // Here the net pay is above 1560, by 170 and 185. One answer settles similar amounts, earlier
  // months included, while 400 still raises a question.
  const first = await payslip("05", 1560 + 170);
  const beside = await payslip("02", 1560 + 185);
  expect(await missing(beside)).toEqual([expect.stringContaining("repas")]);
  await desk.correct(first, { pourboires: 0 });
  expect(await missing(beside)).toEqual([]);
  expect(await missing(await payslip("01", 1560 + 400))).toHaveLength(1);
});

test("an advance that is read after its payslip raises the same question", async () => {
  // 120 are missing from the 1560. They raise no question until a bank movement of the same amount
  // shows up as an advance.
  const id = await payslip("06", 1440);
  expect(await missing(id)).toEqual([]);
  await advance("06", 120);
  expect(await missing(id)).toEqual([expect.stringContaining("120,00")]);
});
