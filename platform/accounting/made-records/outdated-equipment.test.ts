/*
 * Records a bill of 6,000 and the equipment bought with it, posts a year of depreciation, then
 * corrects the bill and checks what the register and the ledger say. While the depreciation is
 * unapproved, both follow the correction at once. After approval, the bill raises a question and
 * nothing moves until it is answered. The tests share one set of books, put back to the same
 * starting point before each.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";

let desk: Bookkeeping;
let restart: () => Promise<void>;
let bill: string;
beforeAll(async () => {
  desk = await openBookkeeping();
  bill = await desk.invoice({
    accounting_category: "immo_corporelle_materiel",
    montants: taxed(6000),
  });
  // The link to the bill is what lets a later correction reach this equipment.
  await desk.books.done("entity_action", {
    entity: "fixed_asset",
    action: "CREATE",
    params: {
      label: "Four",
      source_doc_id: bill,
      account_code: "2154",
      useful_life_months: 60,
      acquisition_date: `${desk.year}-03-12`,
      acquisition_amount: 6000,
    },
  });
  const [{ id: period_id } = { id: "" }] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND start_date = $1",
    [`${desk.year}-01-01`],
  );
  // Left unapproved here, because the first test needs depreciation that may still be rewritten.
  // The others approve it through reverseBill.
  await desk.done("accounting_action", "POST_DEPRECIATION", { period_id });
  restart = await desk.books.keep();
});
beforeEach(() => restart());
afterAll(() => desk.books.close());

const register = () =>
  desk.books.rows(
    `SELECT account_code AS account, acquisition_amount AS price,
       (SELECT amount FROM depreciation_schedule WHERE fixed_asset_id = asset.id
        ORDER BY period_end LIMIT 1) AS lost
     FROM fixed_asset asset`,
  );
/**
 * Debits less credits, so an entry and its reversal cancel out to 0, as does having no entry at
 * all.
 */
const writtenOff = async () =>
  (
    await desk.books.rows<{ sum: number }>(
      `SELECT coalesce(sum(debit - credit), 0) AS sum FROM journal_entry_line
       WHERE account_code LIKE '6811%'`,
    )
  )[0]?.sum;
const codes = async () => (await desk.questionsOf(bill)).map(({ code }) => code);

/**
 * Approval has to come first: it covers the depreciation too, which from then on can only be
 * reversed, not rewritten.
 */
async function reverseBill() {
  await desk.approveAll();
  const params = { document_id: bill, date_piece: `${desk.year}-12-31` };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", params);
}

const answer = (action: string, actor?: "LLM") =>
  desk.done(
    "document_action",
    "RESOLVE_BLOCKING",
    { document_id: bill, code: "asset_outdated", resolution: { action } },
    actor,
  );

test("depreciation that nobody approved follows the bill, and goes with it", async () => {
  await desk.correct(bill, { montants: taxed(3000) });
  // 3,000 over 60 months is 600 a year. From 12 March to year end, in months of 30 days, is 289
  // days of 360: 600 × 289 / 360 = 481.67.
  expect(await register()).toEqual([{ account: "2154", price: 3000, lost: 481.67 }]);
  expect(await writtenOff()).toBe(481.67);
  await desk.correct(bill, { accounting_category: "honoraires" });
  expect([await register(), await writtenOff()]).toEqual([[], 0]);
});

test.each([
  ["none after all", { accounting_category: "honoraires" }, []],
  [
    "cheaper, and of another kind",
    { accounting_category: "immo_corporelle_mobilier", montants: taxed(3000) },
    [{ account: "2184", price: 3000, lost: 481.67 }],
  ],
])("the owner is asked once depreciation was approved: %s", async (_, correction, expected) => {
  await reverseBill();
  const before = await register();
  await desk.correct(bill, correction);
  expect([await codes(), await register()]).toEqual([["asset_outdated"], before]);
  await answer("follow");
  expect(await codes()).not.toContain("asset_outdated");
  // The schedule still plans 481.67 for equipment that stays, yet the ledger is at 0, since the
  // approved entry was reversed.
  expect([await register(), await writtenOff()]).toEqual([expected, 0]);
});

test("what the agent answers is done when its reversal is approved", async () => {
  await reverseBill();
  await desk.correct(bill, { accounting_category: "honoraires" });
  await answer("follow", "LLM");
  // The agent's reversal is only proposed so far, so the equipment must stay until approval.
  expect(await register()).toHaveLength(1);
  await desk.approveAll();
  expect([await register(), await writtenOff()]).toEqual([[], 0]);
});

test("equipment that the owner keeps isn't asked about again", async () => {
  await reverseBill();
  await desk.correct(bill, { accounting_category: "honoraires" });
  await answer("keep");
  // An unrelated correction has the bill examined again, which would bring the question back if
  // the answer were not remembered.
  await desk.correct(bill, { description: "Conseil" });
  expect(await codes()).not.toContain("asset_outdated");
  expect(await register()).toHaveLength(1);
});
