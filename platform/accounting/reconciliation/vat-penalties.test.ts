/*
 * Pays VAT by bank debits and follows the `vat_penalty` question: when it is raised, what it
 * pre-fills, and how an answer parts the payment in the books. The first test runs on the desk
 * that `beforeAll` opens, and its steps build on each other, so their order matters and later
 * totals include earlier payments. The other two tests open books of their own, with another
 * closing month or regime. `payVat` matches a debit and hands back functions that query the desk
 * anew at each call, so that one payment can be watched while returns are prepared and answers
 * given.
 */
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";

let desk: Bookkeeping;
let year: number;
let vat: string | undefined;
beforeAll(async () => {
  desk = await openBookkeeping();
  await desk.books.done("init_fiscal_config", { ...monthlyRegime, regime_tva: "SIMPLIFIE" });
  // Calendar years know the simplified regime until 2026.
  year = Math.min(Number(desk.year), 2026);
  const exercise = { type: "EXERCICE", period_month: `${year}-06` };
  await desk.done("period_action", "INITIALIZE_PERIOD", exercise);
  const [period] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND end_date = $1",
    [`${year}-12-31`],
  );
  vat = period?.id;
});
afterAll(() => desk.books.close());

/** A debit on the 20th, told as a payment of VAT. */
async function payVat(month: string, amount: number, at = { desk, year: String(year) }) {
  // These shadow the shared desk, so that a test with its own books can pass them. The default is
  // read at each call, after `beforeAll` has set both.
  const { desk, year } = at;
  const { statement, txn_id } = await desk.movement(
    month,
    -amount,
    undefined,
    `${year}-${month}-20`,
  );
  const params = { txn_id, category: "tva_paiement", justification: "Relevé" };
  const { group_id } = await desk.done("reconciliation_action", "MATCH_DIRECT", params);
  // Has to be spelled as `keyOf` does, day first and then the group, or the answer would miss its
  // field.
  const field = `${year}-${month}-20_${group_id}`;
  // Undefined means that no question stands, an empty object that one stands without a known due
  // sum, and a filled one proposes the penalty.
  const asked = async () =>
    (await desk.questionsOf(statement)).find(({ code }) => code === "vat_penalty")
      ?.resolution_schema?.prefill;
  const answer = (penalty: number) =>
    desk.done("document_action", "RESOLVE_BLOCKING", {
      document_id: statement,
      code: "vat_penalty",
      resolution: { [field]: penalty },
    });
  return { statement, field, asked, answer };
}

async function yearlyReturn() {
  await desk.approveAll();
  const params = { period_id: vat, form_code: "CA12" };
  const { to_check } = await desk.done("fiscal_action", "PREPARE", params);
  const [line] = await desk.books.rows<{ amount: number }>(
    "SELECT amount FROM form_cell_values($1, 'CA12') WHERE cell_ref = '30_TAXE'",
    [vat],
  );
  const { named } = await desk.remarksOf("CA12");
  return { paid: line?.amount, named, remarks: (to_check as string[]).join("\n") };
}

/**
 * Debits less credits of approved entries, so a correction and what it corrects are summed
 * together. `trim_scale` drops trailing zeros, which lets the text be compared as it is.
 */
const balances = () =>
  desk.books.rows<{ text: string }>(
    `SELECT account_code || ' ' || trim_scale(sum(debit - credit)) AS text
     FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
     WHERE decision = 'APPROVED' GROUP BY account_code ORDER BY account_code`,
  );

test("a penalty in a late payment of VAT is asked for, and no return takes it off", async () => {
  // Nothing tells yet what was due; what is paid in July comes in time.
  const onTime = await payVat("07", 1600);
  expect(await onTime.asked()).toBeUndefined();
  const late = await payVat("08", 2310);
  expect(await late.asked()).toEqual({});
  // Approved as it was, it is corrected once the return asks.
  const before = await yearlyReturn();
  expect(before).toMatchObject({
    paid: 3910,
    remarks: expect.stringMatching(/08.*pénalité/),
    named: [{ name: "Mouvement 08", doc_id: late.statement }],
  });

  const inputs = [{ cell_ref: "base", amount: 4000 }];
  const told = { period_id: vat, form_code: "3514", inputs };
  await desk.done("fiscal_action", "UPSERT_INPUTS", told);
  // 2310 less the proposed 110 leaves 2200, which is 55 % of the base of 4000. A due sum is
  // recognised when the payment exceeds it by at most a fifth, here up to 2640.
  expect(await late.asked()).toEqual({ [late.field]: 110 });
  await late.answer(110);
  expect(await late.asked()).toBeUndefined();
  const after = await yearlyReturn();
  // 1600 of July and the 2200 that are left of August.
  expect(after).toMatchObject({ paid: 3800, remarks: expect.not.stringContaining("pénalité") });
  expect((await balances()).map(({ text }) => text)).toEqual([
    "44551 3800",
    "512 -3910",
    "6582 110",
  ]);

  // More than was due, and yet no penalty.
  const more = await payVat("11", 1650);
  // Compared with 1600 this time: 1650 is above it and within 1920. The answer of 0 marks the
  // group `without_penalty` and leaves the payment whole, hence 3800 + 1650 = 5450 below.
  expect(await more.asked()).toEqual({ [more.field]: 50 });
  await more.answer(0);
  expect(await more.asked()).toBeUndefined();
  expect(await yearlyReturn()).toMatchObject({ paid: 5450 });

  // What was closed is asked no more.
  const last = await payVat("10", 700);
  // 700 lies below the sums due, so the question stands but proposes nothing.
  expect(await last.asked()).toEqual({});
  await desk.approveAll();
  await desk.done("period_action", "CLOSE", { period_id: vat });
  // Nobody answered: the question goes because `findLateVat` joins open periods alone.
  expect(await last.asked()).toBeUndefined();
});

test("whoever pays VAT in time is asked nothing, whatever the sum", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  // The return of an exercise that closes in January is due by the end of April.
  const regime = { ...monthlyRegime, regime_tva: "SIMPLIFIE", closing_month: 1 };
  await desk.books.done("init_fiscal_config", regime);
  // 3 May counts as April because the day a week earlier is tried too, and the others fall in July
  // or December. For the late days neither date lands in one of these months.
  const inTime = ["05-03", "07-01", "07-23", "12-29"];
  const late = ["09-10", "10-11", "11-12"];
  const days = [...inTime, ...late].map((day) => `${desk.year}-${day}`);
  const statement = await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7610107001011234567890129",
    operations: days.map((date_operation, index) => ({
      type: "MOUVEMENT",
      date_operation,
      libelle: "DGFIP",
      sens: "DEBIT",
      montant: 1000 + index,
    })),
  });
  // The alias lets each row be spread into the parameters below. Row order is of no matter, since
  // the question sorts its payments by day.
  const sql = "SELECT id AS txn_id FROM bank_transaction WHERE document_id = $1";
  for (const movement of await desk.books.rows(sql, [statement])) {
    const params = { ...movement, category: "tva_paiement", justification: "Relevé" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", params);
  }
  const [question] = await desk.questionsOf(statement);
  const fields = Object.values(question?.resolution_schema?.fields ?? {});
  // One statement raises one question, with a field for each late payment and none for the four in
  // time.
  expect(fields.map(({ label }) => label)).toEqual(
    ["10/09", "11/10", "12/11"].map((day) => `Pénalité du ${day}/${desk.year}`),
  );
});

test("who files by quarter is asked about what no return asked for", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const { year } = desk;
  await desk.books.done("init_fiscal_config", { ...monthlyRegime, regime_tva: "TRIMESTRIEL" });
  const sell = (month: string, net: number) =>
    desk.bring("FACTURE_CLIENT", {
      numero_facture: `F-${month}`,
      date_facture: `${year}-${month}-10`,
      accounting_category: "vente_marchandises",
      montants: {
        ttc: net * 1.2,
        has_taxes: true,
        detail_ht: [{ montant_ht: net, taux_tva: "20.00" }],
      },
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Boutique Clarté" },
    });
  // At 20 % these make 1000 of VAT for the first quarter and 400 for the second.
  await sell("02", 5000);
  await sell("05", 2000);
  const file = async (end: string) => {
    await desk.approveAll();
    const [period] = await desk.books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = 'TVA' AND end_date = $1",
      [`${year}-${end}`],
    );
    const params = { period_id: period?.id, form_code: "CA3", regenerate: true };
    return String((await desk.done("fiscal_action", "PREPARE", params)).declaration_id);
  };
  const pay = (month: string, amount: number) => payVat(month, amount, { desk, year });

  // Nothing tells yet what was due.
  const first = await pay("04", 1000);
  await file("03-31");
  // The return now asks for just the 1000 that were paid.
  expect(await first.asked()).toBeUndefined();
  const apart = await pay("06", 30);
  // The one return before it is paid, so nothing is due and the whole 30 is proposed. Answered so,
  // no VAT part is left and the payment becomes a penalty alone.
  expect(await apart.asked()).toEqual({ [apart.field]: 30 });
  await apart.answer(30);
  const both = await pay("08", 440);
  const declaration_id = await file("06-30");
  // The second quarter's 400 is still unpaid, and 440 is within a fifth above it.
  expect(await both.asked()).toEqual({ [both.field]: 40 });
  await both.answer(40);
  expect(await both.asked()).toBeUndefined();
  await desk.approveAll();
  const [paid] = await desk.books.rows(
    `SELECT sum(debit - credit) FILTER (WHERE account_code = '44551') AS vat,
       sum(debit - credit) FILTER (WHERE account_code = '6582') AS penalties
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     WHERE decision = 'APPROVED'`,
  );
  // 1000 + 400 of VAT, and 30 + 40 of penalties.
  expect(paid).toEqual({ vat: 1400, penalties: 70 });

  // Submitted before it is prepared again, because an archived return still counts as having asked
  // for its sum if it was submitted. The new sale adds 100 of VAT, so the second return tells 500
  // and the difference is 100.
  await desk.done("fiscal_action", "SUBMIT", { declaration_id });
  await sell("06", 500);
  await file("06-30");
  const difference = await pay("09", 100);
  expect(await difference.asked()).toBeUndefined();
  // Brought in last but dated July: it equals the 400 that the first, submitted return asked for,
  // though the latest one tells 500.
  const beforeIt = await pay("07", 400);
  expect(await beforeIt.asked()).toBeUndefined();
});
