/*
 * Checks how a card statement without VAT is split between the rates of the invoices that it
 * counts and the rate its owner told for the rest. The tests tell papers to a bookkeeping with a
 * real database, answer the questions that these raise, approve, and compare the balance of the
 * VAT account. The papers come in different orders, since an invoice may arrive before its
 * statement, after it, or once it is approved. The sums are chosen so that VAT counted twice or at
 * the wrong rate shows in the balance.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed, untaxed } from "../testing/monthly-papers";
import { deposit, sale, takings } from "../testing/usual-papers";

const desk = await openFreshBookkeeping();

const untold = {
  description: "Relevé mensuel du lecteur de cartes",
  settlement_channel: "bank",
};
/**
 * The 720 is a gross sum in effect: the invoice's 240 is inside it, and what the untaxed_sale
 * answer tells is for the other 480.
 */
const statement = takings("Relevé 03", "03-31", 0, { ...untold, montants: untaxed(720) });
const line = (accounting_category: string, montant_ht: number) => ({
  accounting_category,
  montant_ht,
  taux_tva: "20.00",
});
const invoice = sale({
  montants: taxed(200),
  description: "Buffet, payé par carte",
  settlement_channel: "bank",
});

/**
 * The keys also choose which questions answerAll looks for; a question with another code stays
 * open and isn't reported.
 */
const told: Readonly<Record<string, string>> = {
  invoices_counted: "paid",
  untaxed_sale: "included_10",
  part_changed: "again",
  advance_to_deduct: "deduct",
};

/**
 * Answers one question at a time and asks the database again, because an answer may raise or
 * settle others. It ends when none of these codes is left, so an answer that doesn't clear its
 * question would repeat without end. `more` goes before the usual answers, and the codes come back
 * in the order met.
 */
async function answerAll(
  more: Readonly<Record<string, string>> = {},
  codes = Object.keys(told),
): Promise<readonly string[]> {
  const asked: string[] = [];
  for (;;) {
    const [one] = await desk.books.rows<{ id: string; code: string }>(
      `SELECT id, question->>'code' AS code FROM document, jsonb_array_elements(blocking_reasons) AS question
       WHERE question->>'code' = ANY ($1) ORDER BY created_at LIMIT 1`,
      [codes],
    );
    if (!one) return asked;
    asked.push(one.code);
    const resolution = { action: more[one.code] ?? told[one.code] };
    await desk.done("document_action", "RESOLVE_BLOCKING", {
      document_id: one.id,
      code: one.code,
      resolution,
    });
  }
}

/**
 * Credits are negative in the balances, so the sign is turned to give the VAT owed as a positive
 * sum.
 */
const vat = async () => -((await desk.balances("^44571"))["44571"] ?? 0);

test.each([
  ["before it", [invoice, statement], false, []],
  ["after it", [statement, invoice], false, []],
  ["after it was approved", [statement, invoice], true, ["part_changed"]],
] as const)(
  "a card statement without VAT takes the rates of the invoices that it counts, which come %s",
  async (_, papers, isApproved, more) => {
    const asked: string[] = [];
    for (const paper of papers) {
      await paper.tell(desk);
      asked.push(...(await answerAll()));
      if (isApproved) await desk.approveAll();
    }
    await desk.approveAll();
    // Sorted, because the order of the questions depends on which paper came first; part_changed
    // falls between the other two by the alphabet.
    expect(asked.toSorted()).toEqual(["invoices_counted", ...more, "untaxed_sale"]);
    // 240 at 20 %, and 480 at 10 %.
    expect(await vat()).toBe(40 + 43.64);
  },
);

test("what is exempt of it leaves the VAT of its invoices, and is asked once", async () => {
  await invoice.tell(desk);
  await statement.tell(desk);
  // The 480 without an invoice bear no VAT now, so just the invoice's 40 remain.
  await answerAll({ untaxed_sale: "exempt" });
  // The April paper takes over the answer given for March, by way of their common sales source, so
  // no question is raised.
  await takings("Relevé 04", "04-30", 0, { ...untold, montants: untaxed(300) }).tell(desk);
  expect(await answerAll()).toEqual([]);
  await desk.approveAll();
  expect(await vat()).toBe(40);
});

test("an invoice that was put right while it is aside changes the approved statement", async () => {
  await statement.tell(desk);
  await invoice.tell(desk);
  await answerAll();
  await desk.approveAll();
  const [aside] = await desk.books.rows<{ id: string; data: object }>(
    `SELECT document.id, extract_json AS data FROM document JOIN source_file file ON file.id = source_file_id
     WHERE stage = 'rejected'`,
  );
  // The corrected invoice has 60 of VAT instead of 40, and the statement's rest shrinks to 360
  // with 32.73 inside: 92.73 together.
  await desk.correct(aside?.id ?? "", { ...aside?.data, montants: taxed(300) });
  expect(await answerAll()).toEqual(["part_changed"]);
  await desk.approveAll();
  // 360 at 20 %, and 360 at 10 %.
  expect(await vat()).toBe(92.73);
});

// Both cases leave 600 to pay after the deposit of 300 gross. The printed one has it taken off
// already, 750 - 250 = 500 net; the told one bills 900 and learns of the deposit by the answer
// advance_to_deduct.
test.each([
  ["printed", [line("acompte_fournisseur", -250)], 600],
  ["told", [], 900],
])("an invoice stays for its deposit, and its rest keeps its rate: %s", async (_, less, gross) => {
  await deposit({ montants: taxed(250), date_facture: "02-10" }).tell(desk);
  await sale({
    montants: taxed(gross / 1.2),
    description: "Buffet, solde payé par carte",
    settlement_channel: "bank",
    lignes_economiques: less.length > 0 ? [line("vente_marchandises", 750), ...less] : [],
  }).tell(desk);
  await statement.tell(desk);
  await answerAll();
  await desk.approveAll();
  // 600 at 20 %, and 120 at 10 %; the deposit isn't paid yet.
  expect(await vat()).toBe(100 + 10.91);
});

test.each([
  ["of its VAT", ["untaxed_sale"]],
  ["who counts its invoices", ["invoices_counted"]],
])("it leaves a filed invoice its VAT, whether its owner tells first %s", async (_, codes) => {
  await invoice.tell(desk);
  await desk.approveAll();
  const [period] = await desk.books.rows<{ period_id: string }>(
    "SELECT id AS period_id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${desk.year}-03-01`],
  );
  const form = { ...period, form_code: "CA3" };
  const { declaration_id } = await desk.done("fiscal_action", "PREPARE", form);
  await desk.done("fiscal_action", "SUBMIT", { declaration_id });
  await statement.tell(desk);
  // The first round answers just one of the two questions and the second the remaining ones, which
  // gives both orders.
  await answerAll({}, codes);
  await answerAll();
  await desk.approveAll();
  // The other 40 are declared.
  expect(await vat()).toBe(43.64);
});

test("it takes the answered rate for all once its service no longer counts them", async () => {
  for (const paper of [statement, invoice]) await paper.tell(desk);
  await answerAll();
  const [source] = await desk.books.rows<{ id: string }>("SELECT id FROM sales_source");
  const params = { id: source?.id, patch: { answer: { about: "invoices", answer: "none" } } };
  await desk.books.done("entity_action", { entity: "sales_source", action: "PATCH", params });
  await desk.approveAll();
  // With nothing counted any more, the whole 720 is at 10 %, which holds 65.45 of VAT, and the
  // invoice bears its own 40 beside it.
  expect(await vat()).toBe(40 + 65.45);
});

test("an invoice of this week asks nothing about last week's approved statement", async () => {
  await desk.restart();
  const week = (day: string) =>
    takings(`Relevé ${day}`, day, 0, {
      ...untold,
      montants: untaxed(440),
      description: "Relevé du lecteur de cartes",
    });
  const ofWeek = sale({
    date_facture: "03-19",
    montants: taxed(200),
    description: "Buffet, payé par carte",
    settlement_channel: "bank",
  });
  const asked: string[] = [];
  // The invoice of the 19th arrives when the statement of the 14th is approved and no later one is
  // there. Taken into that week it would raise part_changed.
  for (const paper of [invoice, week("03-14"), ofWeek, week("03-21")]) {
    await paper.tell(desk);
    asked.push(...(await answerAll()));
    await desk.approveAll();
  }
  expect(asked).not.toContain("part_changed");
  // 240 of each week at 20 %, and the rest at 10 %.
  expect(await vat()).toBe(2 * (40 + 18.18));
});
