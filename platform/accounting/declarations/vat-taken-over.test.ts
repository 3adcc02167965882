/*
 * Checks how much VAT from opening balances still waits at the end of the year, once entries by
 * hand, known debtors and reversals are taken into account. The total covers the whole books, so
 * each test opens its own.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { Database } from "../core/database";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { vatTakenOver } from "./vat-taken-over";

let desk: Bookkeeping;
let database: Database;
beforeEach(async () => {
  desk = await openBookkeeping();
  database = new Database(desk.books.address);
});
afterEach(async () => {
  await database.close();
  await desk.books.close();
});

async function write(type_od: string, day: string, lignes: object[]) {
  const entry = { type_od, date_piece: `${desk.year}-${day}`, libelle: day, lignes };
  const given = { ...entry, justification: "Essai" };
  const { id } = await desk.done("od_manual_action", "CREATE", given);
  await desk.approveAll();
  return id;
}

/** Nobody can tell whose VAT it is: at no usual rate both owe this much. */
const owedByTwo = [
  { compte: "411", debit: 1400, tiers_name: "Alpha" },
  { compte: "411", debit: 1000, tiers_name: "Delta" },
  { compte: "4458", credit: 350 },
  { compte: "101", credit: 2050 },
];

const held = () => database.read((tx) => vatTakenOver(tx, `${desk.year}-12-31`));

test("VAT that was taken over waits on when another claim is given up", async () => {
  await write("soldes_depart", "01-01", owedByTwo);
  // Beta's lost claim takes 400 off 4458 and 100 off 44571, both as debits, so nothing falls due
  // and the entry is left out. Counted, it would turn the 350 into -50.
  await write("autre", "06-01", [
    { compte: "654", debit: 2500 },
    { compte: "4458", debit: 400 },
    { compte: "44571", debit: 100 },
    { compte: "411", credit: 3000, tiers_name: "Beta" },
  ]);
  expect(await held()).toMatchObject({ owed: 350, deductible: 0 });
});

test("VAT whose debtor is known needs no word: his payment brings it due", async () => {
  // 400 is exactly the VAT within 2400 at 20 %, so it is Alpha's and is taken off what is held:
  // 400 - 400 = 0.
  await write("soldes_depart", "01-01", [
    { compte: "411", debit: 2400, tiers_name: "Alpha" },
    { compte: "4458", credit: 400 },
    { compte: "101", credit: 2000 },
  ]);
  expect(await held()).toMatchObject({ owed: 0, deductible: 0 });
});

test("VAT of opening balances that others replaced waits no longer", async () => {
  // Left standing, these balances would hold 350, as in the first test.
  const document_id = await write("soldes_depart", "01-01", owedByTwo);
  const date_piece = `${desk.year}-03-01`;
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", { document_id, date_piece });
  expect(await held()).toMatchObject({ owed: 0, deductible: 0 });
});
