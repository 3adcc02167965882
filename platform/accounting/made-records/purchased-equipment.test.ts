/*
 * Takes bills through the whole bookkeeping and checks that the register of assets and the entries
 * agree with them, also after the bill, its VAT or the company's regime changed. Each test enters
 * a bill, records what its open question proposes, then reads the register or the bill's entry as
 * short texts of account and amount. They share one desk, and the register is read whole, so the
 * exact lists hold only where no asset of another test is left.
 */
import { expect, test } from "vitest";
import { monthlyRegime } from "../testing/books";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";

const desk = await openFreshBookkeeping();

const oven = "immo_corporelle_materiel";
const furniture = "immo_corporelle_mobilier";
type Line = readonly [description: string, net: number, category: string];

/**
 * The bill as a whole takes the category of its first line, and its totals come from the sum of
 * the nets: 4000 and 10,000 give taxed(14000). A discount is simply a line with a negative net.
 */
const billOf = (...lines: readonly Line[]) => ({
  accounting_category: lines[0]?.[2],
  montants: taxed(lines.reduce((sum, [, net]) => sum + net, 0)),
  lignes_economiques: lines.map(([description, montant_ht, accounting_category]) => ({
    description,
    montant_ht,
    taux_tva: "20.00",
    accounting_category,
  })),
});

/**
 * Gives the first open question about equipment, or undefined once none is left. Several kinds on
 * one bill are therefore asked for one after the other.
 */
const asked = async (bill: string) =>
  (await desk.questionsOf(bill)).find(({ code }) => code === "immobilisation_pending")?.details
    ?.context;
/** Records what the bill asks for, as its form proposes it. */
async function record(bill: string, typed: object = {}): Promise<string> {
  // The order matters: what the question proposes replaces the 60 months, and what is typed
  // replaces both.
  const params = { source_doc_id: bill, useful_life_months: 60, ...(await asked(bill)), ...typed };
  const asset = { entity: "fixed_asset", action: "CREATE", params };
  return String((await desk.books.done("entity_action", asset)).id);
}
const answer = (document_id: string, code: string, resolution: object) =>
  desk.done("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution });
/**
 * trim_scale drops the zeros after the decimal point, so that the texts don't depend on how the
 * amount is stored. Assets of one account come in the order in which they were recorded.
 */
const register = async () =>
  (
    await desk.books.rows<{ told: string }>(
      `SELECT account_code || ' ' || trim_scale(acquisition_amount) AS told FROM fixed_asset
       ORDER BY account_code, created_at`,
    )
  ).map(({ told }) => told);
/**
 * Only the first entry of the bill is read, and of it only the accounts of assets and 6063, so VAT
 * and supplier stay out of the comparison.
 */
const equipmentIn = async (bill: string) =>
  (await desk.entriesOf(bill))[0]?.lines.filter((line) => /^(2|6063)/.test(line));

test("each kind of equipment on a bill has its question, its record and its account", async () => {
  // The delivery of 80 shares the category of the oven but gets no question and no record: it
  // stays a charge on 6063.
  const bill = await desk.invoice(
    billOf(["Four", 4000, oven], ["Tables", 10_000, furniture], ["Livraison", 80, oven]),
  );
  await record(bill);
  expect(await asked(bill)).toMatchObject({ label: "Tables", account_code: "2184" });
  await record(bill);
  expect(await asked(bill)).toBeUndefined();
  expect(await register()).toEqual(["2154 4000", "2184 10000"]);
  expect(await equipmentIn(bill)).toEqual(["2154 4000", "2184 10000", "6063 80"]);

  // Told under another account, and put right on the bill: only what nobody typed follows.
  await desk.correct(bill, billOf(["Four", 4200, furniture], ["Tables", 9000, furniture]));
  // With two lines instead of three, the places kept for each asset no longer hold. The oven finds
  // neither its price of 4000 nor its account 2154 and takes the first free line, 4200 on 2184;
  // the tables get the one that is left.
  expect(await register()).toEqual(["2184 4200", "2184 9000"]);
  // A single line can't serve both assets here: once one has taken it, the other names no line and
  // is removed.
  await desk.correct(bill, billOf(["Tables", 9000, furniture]));
  expect(await register()).toEqual(["2184 9000"]);
});

test.each([
  ["one oven", [["Four", 1400, oven]], 1400, 1],
  [
    "an oven among others",
    [
      ["Four", 1400, oven],
      ["Pétrin", 9000, oven],
    ],
    1400,
    1,
  ],
  [
    "two ovens",
    [
      ["Four", 1400, oven],
      ["Four", 1400, oven],
    ],
    1400,
    2,
  ],
  ["two ovens in one line", [["2 fours", 2800, oven]], 1400, 2],
] as const)("a bill with %s has each recorded once", async (_, lines, price, count) => {
  const bill = await desk.invoice(billOf(...lines));
  // The question is read once, before anything is saved, so all calls send the same proposal. The
  // price is set by hand because two ovens in one line of 2800 are recorded at 1400 each.
  const params = { source_doc_id: bill, ...(await asked(bill)), acquisition_amount: price };
  const save = () =>
    desk.books.call("entity_action", { entity: "fixed_asset", action: "CREATE", params });
  // As from as many windows that all had the bill open, and one more.
  const answers = await Promise.all(Array.from({ length: count + 1 }, save));
  // For the line of 2800, the first 1400 leaves 1400 to record and the second leaves 0, so the
  // third call is refused.
  expect(answers.filter(({ status }) => status === "OK")).toHaveLength(count);
  expect(answers.find(({ status }) => status !== "OK")?.message).toMatch(/déjà son immobilisation/);
  expect(await register()).toHaveLength(count);
});

test("one line of a bill may be a charge, and the other one equipment", async () => {
  const bill = await desk.invoice(billOf(["Four", 4000, oven], ["Tables", 10_000, furniture]));
  // The answer concerns only the equipment asked for at that moment, the oven; the question then
  // moves on to the tables.
  await answer(bill, "immobilisation_pending", { action: "expense" });
  expect(await asked(bill)).toMatchObject({ label: "Tables" });
  await record(bill);
  expect(await equipmentIn(bill)).toEqual(["6063 4000", "2184 10000"]);
});

test("a discount comes off the equipment of its account", async () => {
  const bill = await desk.invoice(
    billOf(["Four", 5000, oven], ["Remise", -500, oven], ["Tables", 1000, furniture]),
  );
  // The 500 come off 2154 alone, 5000 - 500 = 4500, and the tables on 2184 keep their full 1000.
  expect(await asked(bill)).toMatchObject({ label: "Four", acquisition_amount: 4500 });
  await record(bill);
  await record(bill);
  expect(await register()).toEqual(["2154 4500", "2184 1000"]);
  expect(await equipmentIn(bill)).toEqual(["2154 4500", "2184 1000"]);
});

const share = (rule_key: string) => ({ rule_key, rate: 100, memo: false });

test.each([
  ["vehicule_tourisme", "vehicule_utilitaire", ["2182 10800", "2182 9000"]],
  ["vehicule_utilitaire", "vehicule_tourisme", ["2182 9000", "2182 10800"]],
])(
  "a vehicle costs what its VAT leaves, also once that is put right: %s, then %s",
  async (first, then, expected) => {
    // Of 9000 net with 1800 of VAT, the passenger car costs 10800 as none of it comes back, and
    // the van 9000. Both orders are tried, so the price has to rise as well as fall.
    const bill = await desk.invoice({
      accounting_category: "immo_corporelle_vehicule",
      description: "Kangoo",
      montants: taxed(9000),
    });
    await answer(bill, "qualification_pending", share(first));
    await record(bill);
    // Has to be read before the rate is set, since the same asset is then changed in place.
    const before = await register();
    await desk.done("qualification_action", "SET_RATE", { doc_id: bill, ...share(then) });
    expect([...before, ...(await register())]).toEqual(expected);
    expect(await equipmentIn(bill)).toEqual(expected.slice(1));
  },
);

test("equipment costs what the company's own VAT leaves", async () => {
  // The bill itself is never corrected here. Without VAT to recover the oven costs 4000 + 800 =
  // 4800, and the former regime brings it back to 4000.
  await record(await desk.invoice(billOf(["Four", 4000, oven])));
  const franchise = { ...monthlyRegime, regime_tva: "FRANCHISE", assujetti_tva: false };
  await desk.books.done("init_fiscal_config", franchise);
  expect(await register()).toEqual(["2154 4800"]);
  await desk.books.done("init_fiscal_config", monthlyRegime);
  expect(await register()).toEqual(["2154 4000"]);
});

test("equipment goes with its bill, unless somebody changed it", async () => {
  const bill = await desk.invoice(billOf(["Four", 4000, oven]));
  const id = await record(bill);
  const removal = { entity: "document", action: "DELETE", params: { id: bill } };
  const change = (patch: object) =>
    desk.books.done("entity_action", {
      entity: "fixed_asset",
      action: "PATCH",
      params: { id, patch },
    });
  // 4100 differs from the 4000 of the bill, so the asset stays and the deletion fails. Values
  // alone are compared: back at 4000 it counts as unchanged and goes with the bill.
  await change({ acquisition_amount: 4100 });
  expect(await desk.books.call("entity_action", removal)).toMatchObject({ status: "ERROR" });
  await change({ acquisition_amount: 4000 });
  await desk.books.done("entity_action", removal);
  expect(await register()).toEqual([]);
});

test("equipment of former versions names its line once the company is opened", async () => {
  const bill = await desk.invoice(billOf(["Four", 4000, oven], ["Tables", 10_000, furniture]));
  await record(bill);
  await record(bill);
  // Puts the assets in the state of those recorded without their lines; opening the company again
  // names them. Without that step the correction would find no earlier bill to compare with, and
  // 4000 and 10000 would stay.
  await desk.books.prepare("UPDATE fixed_asset SET metadata = metadata - 'bill'");
  await desk.books.done("set_database", { dsn: desk.books.address });
  await desk.correct(bill, billOf(["Four", 4200, oven], ["Tables", 9000, furniture]));
  expect(await register()).toEqual(["2154 4200", "2184 9000"]);
});
