/*
 * Checks on which accounts a purchase bill is booked while fixed assets naming it in
 * `source_doc_id` are added, changed, moved or deleted. `buy` brings in a bill read as a charge,
 * `add` creates the asset, and `booked` reads back the lines of the bill's first entry as "account
 * amount". The tests share one `desk`, so what each records stays for the next.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";

const desk = await openFreshBookkeeping();

const buy = (more: object) =>
  desk.invoice({ accounting_category: "petit_materiel", montants: taxed(900), ...more });
const booked = async (id: string) => (await desk.entriesOf(id))[0]?.lines;
const change = (action: string, params: object) =>
  desk.books.done("entity_action", { entity: "fixed_asset", action, params });
async function add(source_doc_id: string, acquisition_amount: number) {
  const params = {
    label: "Four",
    source_doc_id,
    account_code: "2154",
    useful_life_months: 60,
    acquisition_date: `${desk.year}-03-12`,
    acquisition_amount,
  };
  return change("CREATE", params);
}

/**
 * Together 900 like the bill, so a price of 700 can only mean the first line; the second keeps its
 * own category and stays on 6226.
 */
const lines = [
  { description: "Four", montant_ht: 700, taux_tva: "20.00" },
  { description: "Pose", montant_ht: 200, taux_tva: "20.00", accounting_category: "honoraires" },
];

test.each([
  ["the whole bill", {}, 900, ["2154 900", "44562 180", "404 -1080"]],
  ["one of its lines", { lignes_economiques: lines }, 700, ["2154 700", "6226 200"]],
])("a charge is equipment while that is added to it: %s", async (_, more, price, expected) => {
  const bill = await buy(more);
  const before = await booked(bill);
  const { id } = await add(bill, price);
  expect(await booked(bill)).toEqual(expect.arrayContaining(expected));
  // Without the asset nothing is told about the bill any more, so the categories that were read
  // apply again.
  await change("DELETE", { id });
  expect(await booked(bill)).toEqual(before);
});

test("equipment that was added follows its bill, and moves to the one that it was bought with", async () => {
  const [wrong, right] = [await buy({}), await buy({ numero_facture: "R", montants: taxed(950) })];
  const { id } = await add(wrong, 900);
  // The whole bill was told to be equipment, not an amount of 900, so the account holds when the
  // total becomes 950.
  await desk.correct(wrong, { montants: taxed(950) });
  expect(await booked(wrong)).toContain("2154 950");
  await change("PATCH", { id, patch: { source_doc_id: right, account_code: "2183" } });
  // Both bills stand at 950 here: only the account tells which one has the equipment.
  expect([(await booked(wrong))?.[0], (await booked(right))?.[0]]).toEqual([
    "6063 950",
    "2183 950",
  ]);
});

test.each([
  ["its price isn't on the bill", 800, false],
  ["the bill was approved as a charge, and reversed", 900, true],
])("the owner tells what a bill has bought: %s", async (_, price, isApproved) => {
  const bill = await buy({});
  if (isApproved) await desk.approve(bill);
  const { to_check } = await add(bill, price);
  // The warning needs an approved purchase entry without an account in class 2; a bill not yet
  // approved gives none.
  expect(to_check).toEqual(isApproved ? [expect.stringContaining("deux fois")] : undefined);
  if (isApproved) {
    const taken = { document_id: bill, date_piece: `${desk.year}-12-31` };
    await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", taken);
    await desk.correct(bill, {});
  }
  // An asset of 800 matches nothing on a bill of 900. Once the owner confirms the purchase, the
  // whole 900 goes to 2154, not 800.
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: bill,
    code: "asset_outdated",
    resolution: { action: "bought" },
  });
  expect((await desk.entriesOf(bill)).map(({ lines }) => lines[0])).toContain("2154 900");
});

test("equipment without its bill is asked about at the end of the year: the books don't hold its price", async () => {
  await buy({});
  // No `source_doc_id`: there is no bill that could be booked as this equipment.
  await change("CREATE", {
    label: "Camionnette",
    account_code: "2182",
    useful_life_months: 60,
    acquisition_date: `${desk.year}-06-15`,
    acquisition_amount: 12_000,
  });
  const answer = await desk.books.done("workflow_status", { read_only: true, scope: "global" });
  // The dot accepts whichever character separates the thousands.
  expect(JSON.stringify(answer)).toMatch(/12.000,00\u00a0€ d’équipement sont au registre/);
});
