/*
 * Tests the setup tools against one set of books that is opened once and shared, so the order of
 * the tests matters: the company is recorded first, the regime next, and the later tests change
 * what these left behind. Steps that must succeed go through done, and those whose status is
 * looked at go through call.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { monthlyRegime, openTestBooks, type TestBooks } from "../testing/books";

let books: TestBooks;
beforeAll(async () => {
  books = await openTestBooks();
});
afterAll(() => books.close());

const siren = "123456789";
/**
 * The liability is told as true here, and the refusal of FRANCHISE further down relies on that
 * contradiction.
 */
const regime = { ...monthlyRegime, assujetti_tva: "true", closing_month: "12" };

test("the identity: what is left out stays, an emptied field is cleared, the SIREN stays", async () => {
  const identity = {
    siren,
    name: "Atelier",
    adresse: "1 rue du Port, 29200 Brest",
    siret: "12345678900011",
    ville_rcs: "Brest",
    capital: "10 000,00",
  };
  const created = await books.done("init_company", { ...identity, dirigeant: "Ana Le Gall" });
  expect(created.presentation).toMatchObject({ _db_mutations: [{ table: "company", inserts: 1 }] });

  await books.done("init_company", { siren, name: "Atelier Brest" });
  const printed = "share_capital() AS capital, metadata->'company'->>'registered_in' AS town";
  expect(
    await books.rows(`SELECT name, address->>'street' AS street, ${printed} FROM company`),
  ).toEqual([{ name: "Atelier Brest", street: identity.adresse, capital: 10_000, town: "Brest" }]);
  // The siret isn't among the emptied fields, so the query below must still find it.
  await books.done("init_company", {
    siren,
    adresse: "",
    dirigeant: "",
    capital: "",
    ville_rcs: "",
  });
  expect(
    await books.rows(
      `SELECT ${printed}, address, tax_id_secondary, metadata->'company'->'representatives' AS managers FROM company`,
    ),
  ).toEqual([
    { capital: null, town: null, address: {}, tax_id_secondary: identity.siret, managers: [] },
  ]);

  expect(await books.call("init_company", { siren: "987654321", name: "Autre" })).toMatchObject({
    status: "ERROR",
  });
  expect(await books.call("init_company", { siren, name: " " })).toMatchObject({
    status: "ERROR",
    validation_errors: [{ loc: ["name"] }],
  });
});

test("the regime plans exercises, periods and obligations; repeating it changes nothing", async () => {
  const first = await books.done("init_fiscal_config", regime);
  const exercises = first.exercises as { period_id: string; label: string }[];
  expect(exercises).toHaveLength(2);
  expect(first.obligations_created).toBeGreaterThan(20);
  const again = await books.done("init_fiscal_config", regime);
  expect(again).toMatchObject({ exercises, obligations_created: 0, obligations_deleted: 0 });
  expect(again.presentation).not.toHaveProperty("_db_mutations");

  // Only the rhythm is sent, the rest comes from the stored row. Two exercises of four quarters
  // make the 8 VAT periods, and the 24 obligations that go match two years of twelve months.
  const quarterly = await books.done("init_fiscal_config", { siren, regime_tva: "TRIMESTRIEL" });
  expect(quarterly.obligations_deleted).toBe(24);
  expect(await books.rows("SELECT count(*) FROM period WHERE type = 'TVA'")).toEqual([
    { count: 8 },
  ]);
  expect(
    await books.call("init_fiscal_config", { ...regime, regime_tva: "FRANCHISE" }),
  ).toMatchObject({ status: "ERROR" });
});

test("defaults of fixed assets", async () => {
  await books.done("init_fixed_asset_defaults", { siren, useful_life_months: "36" });
  // The amount is rounded to cents, so 500.004 is read back as 500, and the 36 months of the call
  // before must still be there.
  await books.done("init_fixed_asset_defaults", { siren, capitalization_threshold: 500.004 });
  expect(
    await books.rows("SELECT metadata->'fixed_asset_defaults' AS defaults FROM fiscal_settings"),
  ).toEqual([{ defaults: { useful_life_months: 36, capitalization_threshold: 500 } }]);
});

test("a company whose first day is told late has no exercise before it", async () => {
  // The exercises come in the order of their start, so index 1 is the later of the two. A creation
  // on 15 January of its year leaves that one alone, now starting on this day.
  const { exercises } = await books.done("init_fiscal_config", regime);
  const year = (exercises as { start_date: string }[])[1]?.start_date.slice(0, 4);
  const date_creation = `${year}-01-15`;
  await books.done("init_company", { siren, name: "Atelier Brest", date_creation });
  expect(await books.rows("SELECT start_date FROM period WHERE type = 'EXERCICE'")).toEqual([
    { start_date: date_creation },
  ]);
});

test("a sole trader fills his missing legal form in, and turns into no company", async () => {
  const forme_juridique_depuis = `${new Date().getFullYear()}-01-01`;
  // Both calls send a day. The first passes because no form was stored yet, and the second fails
  // because one is stored by then.
  const choose = async (forme_juridique: string) =>
    (await books.call("init_company", { siren, forme_juridique, forme_juridique_depuis })).status;
  expect(await choose("Entrepreneur individuel")).toBe("OK");
  expect(await choose("SARL")).toBe("ERROR");
});
