/*
 * Checks that paging through a sorted view neither repeats nor loses a row when many rows share
 * the value sorted by.
 */
import { expect, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";

test("the pages of a sorted view hold each of its rows once", async () => {
  const { books, done, year } = await openBookkeeping();
  try {
    // Fifty lines of 10 on each of two accounts: debits equal credits, and the sort column has
    // only ties to offer within an account.
    await done("od_manual_action", "CREATE", {
      type_od: "autre",
      date_piece: `${year}-05-15`,
      libelle: "Répartition",
      justification: "Essai",
      lignes: Array.from({ length: 100 }, (_, index) => ({
        compte: index % 2 ? "408" : "6061",
        libelle: `Ligne ${index}`,
        [index % 2 ? "credit" : "debit"]: 10,
      })),
    });
    const seen: string[] = [];
    // Pages start at 0, 30, 60 and 90, so the borders at 30 and 90 fall among lines of one
    // account.
    for (let offset = 0; offset < 100; offset += 30) {
      const page = { table: "v_ecritures", sort: "account_code", offset, limit: 30 };
      const { rows } = await books.done("database_table_rows", page);
      seen.push(...(rows as unknown[]).map((row) => JSON.stringify(row)));
    }
    expect(new Set(seen).size).toBe(100);
  } finally {
    await books.close();
  }
});
