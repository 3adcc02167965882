/*
 * Walks a company whose first day is 1 October of last year through what its founder bought
 * before: equipment he brings along, receipts he paid, and a bill somebody has still to pay. The
 * books are opened and filled once; restart then runs before each test, so a test can expect exact
 * journal contents without cleaning up after another. Tests act through the accounting tools,
 * answer the questions that documents raise, and compare the journal, the depreciation schedule or
 * the planned steps. Amounts are debit minus credit, so what stands on the credit side is
 * negative.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type { WorkflowPresentation } from "./records/workflow";
import { type Bookkeeping, openBookkeeping } from "./testing/bookkeeper";
import { monthlyRegime } from "./testing/books";
import { lastYear } from "./testing/newcomer";

// A company that was founded in October of last year, and what its founder had before.
const firstDay = `${lastYear}-10-01`;
/**
 * Filled in beforeAll; the helpers below read it when they are called, so they work only inside a
 * test.
 */
let desk: Bookkeeping;
let restart: () => Promise<void>;
beforeAll(async () => {
  desk = await openBookkeeping();
  const { siren } = monthlyRegime;
  await desk.books.done("init_company", { siren, date_creation: firstDay });
  await desk.books.done("init_fiscal_config", monthlyRegime);
  await desk.books.prepare("UPDATE company SET created_at = $1", [firstDay]);
  // Kept last, so that what restart returns to has the company, its fiscal regime and the changed
  // created_at.
  restart = await desk.books.keep();
});
afterAll(() => desk.books.close());
beforeEach(() => restart());

/**
 * 720 over 36 months is 20 a month. It was bought seven months before the first day, so a schedule
 * counted from the purchase would differ from one counted from the first day.
 */
const computer = {
  label: "Ordinateur",
  acquisition_date: `${lastYear}-03-01`,
  acquisition_amount: 720,
  account_code: "2183",
  useful_life_months: 36,
};
const record = (action: string, params: object) =>
  desk.books.done("entity_action", { entity: "fixed_asset", action, params });

/**
 * One row for each entry that has lines. trim_scale drops trailing zeros, so a debit of 720.00
 * reads "2183 720" and the credit against it "455 -720". Only the date orders the entries: two of
 * the same day would have no fixed order.
 */
const written = () =>
  desk.books.rows(
    `SELECT entry_date AS day, decision, array_agg(account_code || ' ' || trim_scale(debit - credit) ORDER BY line_no) AS lines
     FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
     GROUP BY header.id ORDER BY entry_date`,
  );
/**
 * Only the earliest period is read, which is enough to see from which day value is lost and how
 * much the first period takes.
 */
const lost = () =>
  desk.books.rows<{ start: string; amount: number }>(
    `SELECT period_start AS start, amount FROM depreciation_schedule ORDER BY period_start LIMIT 1`,
  );

/** "455 -600": what the company owes its founder. */
const balances = async () =>
  (
    await desk.books.rows<{ line: string }>(
      `SELECT account_code || ' ' || trim_scale(sum(debit - credit)) AS line FROM journal_entry_line
       GROUP BY account_code HAVING sum(debit - credit) <> 0 ORDER BY account_code`,
    )
  ).map(({ line }) => line);

test("equipment that the founder brings along gets its entry, and loses value from the first day on", async () => {
  // The card is accepted without brought_along, but with a remark to check and no journal entry.
  const untold = await record("CREATE", computer);
  expect(untold.to_check).toEqual([expect.stringContaining("indiquez que vous l’avez apporté")]);
  expect(await written()).toEqual([]);
  // October to December is three months at 20, so 60; counted from March it would be ten months
  // and 200.
  expect(await lost()).toEqual([{ start: firstDay, amount: 60 }]);

  await record("PATCH", { id: untold.id, patch: { brought_along: true } });
  const entry = { day: firstDay, decision: "PENDING", lines: ["2183 720", "455 -720"] };
  expect(await written()).toEqual([entry]);
  // It follows what is put right, until it is approved.
  await record("PATCH", { id: untold.id, patch: { acquisition_amount: 600 } });
  expect(await written()).toEqual([{ ...entry, lines: ["2183 600", "455 -600"] }]);
  // The entry is still pending, so it goes together with its card.
  await record("DELETE", { id: untold.id });
  expect(await written()).toEqual([]);
});

test("a sole trader puts it in as his own", async () => {
  // A second init_company changes the legal form of the company that beforeAll made. The same
  // equipment is then credited to 108 instead of 455.
  const form = { siren: monthlyRegime.siren, forme_juridique: "Entrepreneur individuel" };
  await desk.books.done("init_company", form);
  await record("CREATE", { ...computer, brought_along: true });
  expect(await written()).toMatchObject([{ lines: ["2183 720", "108 -720"] }]);
});

/**
 * Joins the five lists of the plan, so that a test finds a step wherever the workflow puts it.
 */
const planned = async () => {
  const answer = await desk.books.done("workflow_status", { read_only: true, scope: "global" });
  const { quick_actions, soon, later, watch, blocked } = (
    answer.presentation as WorkflowPresentation
  ).action_plan;
  return [...quick_actions, ...soon, ...later, ...watch, ...blocked];
};

test("who said nothing of it is asked at the year's end", async () => {
  await record("CREATE", computer);
  const asked = async () => (await planned()).find(({ title }) => title.includes("apporté"));
  // The step carries the entry it proposes, which is passed on unchanged as the parameters of the
  // manual action. Once that is written, the step must be gone.
  await desk.done("od_manual_action", "CREATE", (await asked())?.entry ?? {});
  expect(await written()).toMatchObject([{ day: firstDay, lines: ["2183 720", "455 -720"] }]);
  expect(await asked()).toBeUndefined();
});

/**
 * 750 net and 20% VAT make 150 of tax and 900 in all. The overrides are spread last and replace
 * whole fields: a test that gives montants has to give all of it.
 */
const receipt = (more: object) =>
  desk.bring("FRAIS", {
    date_frais: `${lastYear}-03-01`,
    emetteur: "Boutique du Port",
    numero_ticket: "T-1",
    expense_category: "immo_materiel_informatique",
    settlement_channel: "manager_personal_455",
    montants: { ttc: 900, has_taxes: true, detail_ht: [{ montant_ht: 750, taux_tva: "20.00" }] },
    ...more,
  });
const answer = (document_id: string, resolution: object) =>
  desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id,
    code: "bought_before",
    resolution,
  });
const codes = async (id: string) => (await desk.questionsOf(id)).map(({ code }) => code);

test("a receipt from before the first day asks whether it was for the company", async () => {
  const id = await receipt({});
  expect(await desk.questionsOf(id)).toMatchObject([{ code: "bought_before" }]);
  // The value given here, not the 900 on the receipt, becomes the amount that the asset card is
  // expected to take.
  await answer(id, { action: "own", value: 600 });
  expect(await desk.questionsOf(id)).toMatchObject([
    { code: "immobilisation_pending", details: { context: { acquisition_amount: 600 } } },
  ]);
  await record("CREATE", { ...computer, acquisition_amount: 600, source_doc_id: id });
  expect(await balances()).toEqual(["2183 600", "455 -600"]);
  // 600 over 36 months, for three months, is 50.
  expect(await lost()).toEqual([{ start: firstDay, amount: 50 }]);
});

test("what was bought for the company keeps its VAT, and what bears none isn't asked about", async () => {
  const supplies = { expense_category: "petit_materiel" };
  const ours = await receipt(supplies);
  await answer(ours, { action: "company" });
  expect(await balances()).toEqual(["44566 150", "455 -900", "6063 750"]);
  // Its bill has no number of the company yet, but its name.
  const addressed = await desk.invoice({ date_facture: `${lastYear}-03-12` });
  expect(await codes(addressed)).not.toContain("bought_before");
  // The same purchase without VAT: there is no tax to keep or lose, and the question must not
  // come.
  const untaxed = { ttc: 80, has_taxes: false, detail_ht: [], montant_non_taxable: 80 };
  expect(
    await codes(await receipt({ ...supplies, numero_ticket: "T-2", montants: untaxed })),
  ).not.toContain("bought_before");
});

test.each([
  ["for himself", { expense_category: "petit_materiel" }, "own", ["455 -900", "6063 900"]],
  [
    "for the company",
    { expense_category: "petit_materiel" },
    "company",
    ["44566 150", "455 -900", "6063 750"],
  ],
])(
  "a company that isn't there yet has no card: what its founder bought %s is owed to him",
  async (_, more, action, owed) => {
    // The receipt claims a bank payment, yet the debt is expected on 455 and no bank movement is
    // to be looked for. Bought for himself, the whole 900 is cost; bought for the company, 150 of
    // it is VAT.
    const id = await receipt({ ...more, settlement_channel: "bank" });
    await answer(id, { action });
    expect(await balances()).toEqual(owed);
    expect(await codes(id)).not.toContain("no_match");
  },
);

test("what was bought before the first day is asked about before the first month's VAT is declared", async () => {
  await receipt({});
  const question = (await planned()).find(({ subject_key }) => subject_key === "pieces.qualify");
  expect(question).toMatchObject({
    severity: "blocking",
    business_scope: { label: `TVA octobre ${lastYear}` },
  });
});

// Each row has the answer, the balances it leads to, and the codes that remain besides the
// approval. Paid by the founder, the 120 is owed to him and the VAT stands on 44566; paid by bank,
// the supplier is still owed and the VAT waits on 4458.
test.each([
  ["manager_personal_455", ["44566 20", "455 -120", "6132 100"], []],
  ["bank", ["401 -120", "4458 20", "6132 100"], ["no_match"]],
])("a bill from before asks who paid it: %s", async (paid, owed, left) => {
  const id = await desk.invoice({ date_facture: `${lastYear}-09-20`, settlement_channel: "bank" });
  const code = "payment_method_undetermined";
  expect(await codes(id)).toEqual([code]);
  const steps = await planned();
  const question = steps.find(({ subject_key }) => subject_key === "payments.tell");
  expect(question?.business_scope.label).toBe(`TVA octobre ${lastYear}`);
  // All that waits is approved in one click: the question would go with it.
  expect(steps.map(({ subject_key }) => subject_key)).not.toContain("entries.approve");
  const resolution = { action: paid };
  await desk.done("document_action", "RESOLVE_BLOCKING", { document_id: id, code, resolution });
  expect(await codes(id)).toEqual([...left, "accounting_validation_pending"]);
  expect(await balances()).toEqual(owed);
  const next = await planned();
  expect(next.map(({ subject_key }) => subject_key)).toContain("entries.approve");
  const debts = next.filter(({ subject_key }) => subject_key === "pieces.unpaid");
  // The codes left serve as a count here: none for the founder's payment, one unpaid bill for the
  // bank's.
  expect(debts.map(({ business_scope }) => business_scope.label)).toEqual(
    left.map(() => `TVA octobre ${lastYear}`),
  );
});
