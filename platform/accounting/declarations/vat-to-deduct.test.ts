/*
 * Checks what a trader who leaves the franchise may still deduct on goods and equipment bought
 * before, in the action plan and in his first return with VAT. The purchases are booked and
 * approved under the franchise, and that state is kept and restored before each test. A test then
 * leaves the franchise, reads the proposed entries and writes them, after which plan and return
 * should no longer name them.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type { WorkflowPresentation } from "../records/workflow";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";

let desk: Bookkeeping;
let since: string;
let restore: () => Promise<void>;

const bill = (name: string, on: string, accounting_category: string, net: number) =>
  desk.invoice({
    numero_facture: name,
    description: name,
    date_facture: `${desk.year}-${on}`,
    accounting_category,
    rent_details: null,
    montants: {
      ttc: net * 1.2,
      has_taxes: true,
      detail_ht: [{ montant_ht: net, taux_tva: "20.00" }],
    },
  });

/** His years end in September: the first return with VAT is ready whenever the tests run. */
const trader = {
  ...monthlyRegime,
  regime_imposition: "IR",
  closing_month: 9,
  closing_day: 30,
};

/** The micro regime ends on the same day, or never was. */
const leaveFranchise = (regime_fiscal_depuis?: string) =>
  desk.books.done("init_fiscal_config", {
    ...trader,
    tva_depuis: since,
    ...(regime_fiscal_depuis && { regime_fiscal_depuis }),
  });

const record = (params: object) =>
  desk.books.done("entity_action", { entity: "fixed_asset", action: "CREATE", params });

beforeAll(async () => {
  desk = await openBookkeeping();
  await desk.books.done("init_company", {
    siren: trader.siren,
    name: "Atelier Lumen",
    forme_juridique: "Entrepreneur individuel",
    date_creation: `${Number(desk.year) - 3}-02-01`,
  });
  const franchise = { assujetti_tva: false, regime_tva: "FRANCHISE", regime_fiscal: "MICRO" };
  await desk.books.done("init_fiscal_config", { ...trader, ...franchise });
  const saw = await bill("Scie", "03-03", "immo_materiel_industriel", 3000);
  // The price includes the 600 of VAT, as none was deducted then. `source_doc_id` leads to the
  // bill from which that VAT is read later.
  await record({
    label: "Scie",
    acquisition_date: `${desk.year}-03-03`,
    acquisition_amount: 3600,
    account_code: "2154",
    source_doc_id: saw,
  });
  await bill("Bois", "09-03", "achat_marchandises", 2000);
  await desk.approveAll();
  // The first day after the September closing, so that VAT starts along with an exercise.
  since = `${desk.year}-10-01`;
  // Kept only now, with everything approved and the franchise still in force: each test chooses
  // for itself how to leave it.
  restore = await desk.books.keep();
});
beforeEach(() => restore());
afterAll(() => desk.books.close());

async function planned() {
  const { presentation } = await desk.books.done("workflow_status", { scope: "global" });
  const { quick_actions } = (presentation as WorkflowPresentation).action_plan;
  return quick_actions.filter(({ title }) => title.startsWith("Déduire la TVA"));
}

async function firstReturn() {
  const [period] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
    [since],
  );
  const params = { period_id: period?.id, form_code: "CA3" };
  const { to_check } = await desk.done("fiscal_action", "PREPARE", params);
  const cells = await desk.books.rows<{ cell_ref: string; amount: number }>(
    `SELECT cell_ref, amount FROM form_cell_values($1, 'CA3')
     WHERE cell_ref IN ('19_TAXE', '20_TAXE') ORDER BY cell_ref`,
    [period?.id],
  );
  return {
    remarks: (to_check as string[]).filter((text) => /franchise/.test(text)),
    deducted: cells.map(({ amount }) => amount),
  };
}

/**
 * Amounts may be written with no-break spaces, which the plain spaces of a pattern would not
 * match.
 */
const plain = (text: string) => text.replace(/\s/g, " ");

test("what was bought in the franchise is deducted once, and the return names only what is left", async () => {
  await leaveFranchise(since);
  const [stock, equipment] = await planned();
  // Bought in March and used in one calendar year before VAT began, the saw keeps 4 of 5 years:
  // 600 × 4/5 = 480.
  expect(equipment?.entry?.lignes).toEqual([
    { compte: "44562", debit: 480, credit: null },
    { compte: "758", debit: null, credit: 480 },
  ]);
  expect(await firstReturn()).toEqual({
    remarks: [expect.stringMatching(/stocks/), expect.stringMatching(/matériel/)],
    deducted: [0, 0],
  });

  // Its owner brings this stock along, which is no profit.
  expect(stock?.entry?.lignes?.map(({ compte }) => compte)).toEqual(["44566", "108"]);
  // The plan knows the accounts but not how much is left on the shelves, so the amount is filled
  // in here: all the wood, 2000 at 20 %.
  const lignes = [
    { compte: "44566", debit: 400 },
    { compte: "108", credit: 400 },
  ];
  // An entry by hand that debits 44566 from the first day with VAT on marks the stock as done. The
  // equipment is looked up on 44562, so its proposal stays.
  await desk.done("od_manual_action", "CREATE", { ...stock?.entry, lignes });
  await desk.approveAll();
  expect((await planned()).map(({ title }) => title)).toEqual(["Déduire la TVA du matériel"]);
  expect(await firstReturn()).toEqual({
    remarks: [expect.stringMatching(/matériel/)],
    deducted: [0, 400],
  });

  await desk.done("od_manual_action", "CREATE", { ...equipment?.entry });
  await desk.approveAll();
  expect(await planned()).toEqual([]);
  expect(await firstReturn()).toEqual({ remarks: [], deducted: [480, 400] });
});

test("each calendar year takes a fifth off, and who knows the VAT is told which part to add", async () => {
  await leaveFranchise();
  // No bill is linked, so the VAT is unknown and the summary can only tell a fraction.
  const own = { acquisition_amount: 2400, account_code: "2154" };
  const year = Number(desk.year);
  // Eleven days of December count as a whole year: the lathe has lost two fifths and keeps 3/5.
  await record({ ...own, label: "Tour", acquisition_date: `${year - 1}-12-20` });
  // Five calendar years have been used up, so nothing is left and the summary leaves the press
  // out.
  await record({ ...own, label: "Presse", acquisition_date: `${year - 4}-12-20` });
  const [stock, equipment] = await planned();
  const summary = equipment?.summary ?? "";
  expect(plain(summary)).toMatch(
    /déclaration. Tour : ajoutez 3\/5 de la TVA de sa facture ; Scie : 480,00 € \(4\/5 de 600,00 €\)\.$/,
  );
  // Counted in the books of the year before with its VAT, the stock costs less now.
  expect(stock?.entry?.lignes).toMatchObject([{ compte: "44566" }, { compte: "6037" }]);
});
