/*
 * Holds the category codes and labels written in TypeScript against the rows of
 * `ref_fiscal_category`, in books opened once for both tests. The tests only read, so they can
 * share them.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { accountingCategories } from "../records/accounting-categories";
import { openTestBooks, type TestBooks } from "../testing/books";
import { entryKinds, fiscalCategories } from "./categories";

let books: TestBooks;
beforeAll(async () => {
  books = await openTestBooks();
});
afterAll(() => books.close());

test("the codes of extracted data are those of the reference rows", async () => {
  const rows = await books.rows<{ kind: string; codes: string[] }>(
    `SELECT category_type AS kind, array_agg(code ORDER BY code) AS codes
     FROM ref_fiscal_category GROUP BY category_type`,
  );
  // Two kinds have lists of their own, and the spread adds the others. The keys must be the values
  // of `category_type`.
  const known = {
    accounting_category: Object.keys(accountingCategories),
    type_od: entryKinds,
    ...fiscalCategories,
  };
  // Both sides are sorted in JavaScript, since a database's collation may order codes differently.
  // The copy keeps `sort` from reordering the shared lists.
  const sorted = Object.entries(known).map(([kind, codes]) => [kind, [...codes].sort()]);
  expect(Object.fromEntries(rows.map(({ kind, codes }) => [kind, codes.sort()]))).toEqual(
    Object.fromEntries(sorted),
  );
});

test("a category has one name, in the books and on screen", async () => {
  const rows = await books.rows<{ code: string; label: string }>(
    "SELECT code, label FROM ref_fiscal_category WHERE category_type = 'accounting_category'",
  );
  expect(Object.fromEntries(rows.map(({ code, label }) => [code, label]))).toEqual(
    accountingCategories,
  );
});
