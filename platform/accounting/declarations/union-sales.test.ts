/*
 * Asks owesUnionStatement about six kinds of buyers, on books that all cases share. Each case
 * changes the VAT regime and adds two sales, so the books are put back as they were before the
 * next one. The database opened for reading points at the same books and is closed before they
 * are.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { Database } from "../core/database";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";
import { taxed, untaxed } from "../testing/monthly-papers";
import { sale } from "../testing/usual-papers";
import { owesUnionStatement } from "./union-sales";

let desk: Bookkeeping;
let database: Database;
beforeAll(async () => {
  desk = await openBookkeeping();
  database = new Database(desk.books.address);
});
afterAll(async () => {
  await database.close();
  await desk.books.close();
});

const service = "prestation_services";
const number = "DE811569869";
// Outside the franchise the country is enough. Within it a number is needed too, and goods don't
// count even with one.
test.each([
  ["a German firm buys work", "MENSUEL", { country_code: "DE", tax_id: number }, service, true],
  ["its invoice bears no number", "TRIMESTRIEL", { country_code: "DE" }, service, true],
  ["a Swiss firm does", "MENSUEL", { country_code: "CH" }, service, false],
  ["a firm buys work", "FRANCHISE", { country_code: "DE", tax_id: number }, service, true],
  ["a visitor does", "FRANCHISE", { country_code: "DE" }, service, false],
  ["a firm buys goods", "FRANCHISE", { tax_id: number }, "vente_marchandises", false],
])("%s (%s)", async (_, regime_tva, buyer, accounting_category, owed) => {
  const restore = await desk.books.keep();
  const assujetti_tva = regime_tva !== "FRANCHISE";
  await desk.books.done("init_fiscal_config", { ...monthlyRegime, regime_tva, assujetti_tva });
  const sold = { accounting_category, montants: untaxed(900), receiver: { nom: "Werk", ...buyer } };
  await sale({ ...sold, date_facture: "02-03" }).tell(desk);
  const private_client = { nom: "Frau Roth", country_code: "DE" };
  // Sold with VAT to a private client in April, this must not count: asked on 2 May, the answer is
  // false in each case.
  await sale({ date_facture: "04-03", montants: taxed(90), receiver: private_client }).tell(desk);
  const owes = (day: string) =>
    database.read((tx) => owesUnionStatement(tx, `${desk.year}-${day}`));
  expect([await owes("03-02"), await owes("05-02")]).toEqual([owed, false]);
  await restore();
});
