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

const owedByAlpha = [
  { compte: "411", debit: 2400, tiers_name: "Alpha" },
  { compte: "4458", credit: 400 },
  { compte: "101", credit: 2000 },
];

const held = () => database.read((tx) => vatTakenOver(tx, `${desk.year}-12-31`));

test("VAT that was taken over waits on when another claim is given up", async () => {
  await write("soldes_depart", "01-01", owedByAlpha);
  await write("autre", "06-01", [
    { compte: "654", debit: 2500 },
    { compte: "4458", debit: 400 },
    { compte: "44571", debit: 100 },
    { compte: "411", credit: 3000, tiers_name: "Beta" },
  ]);
  expect(await held()).toEqual({ owed: 400, deductible: 0 });
});

test("VAT of opening balances that others replaced waits no longer", async () => {
  const document_id = await write("soldes_depart", "01-01", owedByAlpha);
  const date_piece = `${desk.year}-03-01`;
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", { document_id, date_piece });
  expect(await held()).toEqual({ owed: 0, deductible: 0 });
});
