/*
 * Checks, on a real test database, how the query in findSeller puts together the legal form of a
 * sole trader.
 */
import { expect, onTestFinished, test } from "vitest";
import type { Reader } from "../core/database";
import { openTestBooks } from "../testing/books";
import { findSeller } from "./seller";

test("a sole trader signs by his own name, once", async () => {
  const books = await openTestBooks();
  onTestFinished(() => books.close());
  // The query runs through first alone; an empty result gives undefined, as findSeller's callers
  // expect.
  const reader = {
    first: async (sql: string, values?: readonly unknown[]) => (await books.rows(sql, values))[0],
  } as unknown as Reader;
  const signed = async (name: string) => {
    const trader = { forme_juridique: "Entrepreneur individuel", dirigeant: "Kevin Tessier" };
    await books.done("init_company", { siren: "123456789", name, ...trader });
    return (await findSeller(reader, "2026-01-01"))?.legal_form;
  };
  expect(await signed("Tessier Électricité")).toBe("Kevin Tessier, Entrepreneur individuel");
  // Only case differs here, which the query levels with lower(), so the manager is left out.
  expect(await signed("Kevin TESSIER")).toBe("Entrepreneur individuel");
});
