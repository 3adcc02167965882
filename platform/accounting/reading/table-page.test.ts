/*
 * Tests on a real database how a page is cut from a statement: its order, filters, search, limit
 * and total, and the refusal of unknown columns. The tests share one ledger, but the rows that
 * they read are written out in the statements themselves, so none depends on stored data.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Ledger, openLedger } from "../database/testing/ledger";
import type { TablePage } from "../records/table-page";
import { readPage } from "./table-page";

let ledger: Ledger;
beforeAll(async () => {
  ledger = await openLedger();
});
afterAll(() => ledger.close());

/**
 * The rows stand out of order, two share the amount 20.50, and name, amount and day are each
 * missing once. The statement uses $1 itself, so what a page adds must be numbered from $2.
 */
const statement = {
  sql: `SELECT * FROM (VALUES
      (4, 'Bric', 20.50, date '2026-03-15'), (2, 'Élan', -5, date '2026-03-01'),
      (3, 'alma', NULL, NULL), (1, 'Zola', 20.50, date '2026-01-31'), (5, NULL, 3, '2025-03-15')
    ) AS row (id, name, amount, day) WHERE id < $1`,
  order: "id",
  values: [9],
};

test("the last day of a filter counts to its end", async () => {
  const moment = { sql: "SELECT timestamptz '2026-03-10 17:20+00' AS at" };
  const at = { type: "date", from: "2026-03-10", to: "2026-03-10" } as const;
  // As text, "2026-03-10 17:20" sorts behind "2026-03-10", so a comparison with the whole moment
  // would lose it.
  const read = await ledger.write((tx) => readPage(tx, moment, { filters: { at } }));
  expect(read.total).toBe(1);
});

const both = { from: "2026-01-01", to: "2026-03-10" };
// The ids of the expected rows are joined into one text: 34215 stands for alma, Bric, Élan, Zola
// and the missing name. The total counts what the filters leave, before the cut, hence one page of
// two rows out of 5.
test.each<[string, TablePage, ids: string, total: number]>([
  ["everything in its own order", {}, "12345", 5],
  ["one page", { limit: 2, offset: 2 }, "34", 5],
  ["French order, missing values last", { sort: "name" }, "34215", 5],
  ["the same backwards", { sort: "name", order: "desc" }, "12435", 5],
  ["amounts by size, equal ones in their own order", { sort: "amount", order: "desc" }, "14523", 5],
  ["a sorted page", { sort: "amount", limit: 2, offset: 1 }, "51", 5],
  ["texts in any case", { filters: { name: { type: "text", value: "AL" } } }, "3", 1],
  ["a search in all columns", { search: " 2026-03 " }, "24", 2],
  ["amounts", { filters: { amount: { type: "number", min: 3, sign: "positive" } } }, "145", 3],
  ["days", { filters: { day: { type: "date", ...both } } }, "12", 2],
  ["months", { filters: { day: { type: "date", months: ["2026-03"] } } }, "24", 2],
  [
    "several filters, cut",
    {
      filters: {
        name: { type: "select", selected: ["Zola", "Bric"] },
        amount: { type: "number", max: 30 },
      },
      limit: 1,
    },
    "1",
    2,
  ],
])("a table shows %s", async (_, page, ids, total) => {
  const read = await ledger.write((tx) => readPage(tx, statement, page));
  expect(read.columns).toEqual(["id", "name", "amount", "day"]);
  expect([read.rows.map(({ id }) => id).join(""), read.total]).toEqual([ids, total]);
});

test("columns that aren't there enter no SQL", async () => {
  const name = 'id" DESC; --';
  // The name would close its quotes and end the statement. Sort and filters are two separate ways
  // into the SQL, so both are tried.
  for (const page of [{ sort: name }, { filters: { [name]: { type: "number" } } }] as const) {
    const read = ledger.write((tx) => readPage(tx, statement, page));
    await expect(read).rejects.toThrow("Cette colonne n’existe pas.");
  }
});
