/*
 * Checks the date on which sold_by_year() says the franchise ended, or null if it didn't, with one
 * shared ledger that is emptied and filled anew for each row.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { enter, type Ledger, openLedger, settings } from "./testing/ledger";

const year = new Date().getFullYear() - 1;

let ledger: Ledger;
beforeAll(async () => {
  ledger = await openLedger();
  await ledger.run(settings("RSI", "MENSUEL"));
});
afterAll(() => ledger.close());

// A sale is written as day, account and sum. The last column is either the word exempt or the day
// on which the exercise begins, by default the first of January.
test.each([
  ["usual goods", "03-10 707 80000", null],
  ["goods, a bit more than allowed", "03-10 707 60000, 12-05 707 30000", `${year + 1}-01-01`],
  ["far more, beyond the limit in May", "03-10 707 60000, 05-20 707 60000", `${year}-05-20`],
  ["work, whose limits are lower", "03-10 706 30000, 05-20 706 12000", `${year}-05-20`],
  ["in three months as much as in a year", "11-10 706 10000", `${year + 1}-01-01`, "10-01"],
  ["more than allowed, taken back since", "03-10 706 42000, 05-20 706 -12000", null],
  ["lessons, exempt by their nature, and goods", "03-10 706 50000, 05-20 707 9000", null, "exempt"],
  ["lessons and too many goods", "03-10 706 50000, 05-20 707 95000", `${year}-05-20`, "exempt"],
])("the franchise ends after %s", async (_, sold, ends, more = "") => {
  const isExempt = more === "exempt";
  await ledger.run(
    "DELETE FROM journal_entry_header",
    "DELETE FROM period",
    `INSERT INTO period (id, type, start_date, end_date) VALUES
       ('year', 'EXERCICE', '${year}-${isExempt || !more ? "01-01" : more}', '${year}-12-31')`,
    `UPDATE fiscal_settings SET ventes_exonerees = ${isExempt}`,
  );
  await ledger.write(async (tx) => {
    for (const sale of sold.split(", ")) {
      const [day, account, sum] = sale.split(" ");
      // The customer's line mirrors the sale, so each entry balances: "05-20 706 -12000" becomes
      // "411 -12000, 706 12000", which lowers the 42000 sold before to 30000.
      await enter(tx, {
        day: `${year}-${day}`,
        lines: `411 ${sum}, ${account} ${-Number(sum)}`,
        exercise: "year",
      });
    }
  });
  expect(await ledger.rows("SELECT franchise_ended FROM sold_by_year()")).toEqual([
    { franchise_ended: ends },
  ]);
});
