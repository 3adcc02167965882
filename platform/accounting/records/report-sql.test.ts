/*
 * Checks that a period's days land in a statement's own outer clause, on the column its table is
 * dated by, and that an undated statement comes back unchanged.
 */
import { expect, test } from "vitest";
import { betweenDays } from "./report-sql";

// In the WITH row the parentheses hide `v_ecritures`, and `sale` is no dated table, so the column
// comes from the outer words `s.entry_date`.
test.each([
  ["SELECT * FROM v_ecritures e ORDER BY 1", "WHERE e.entry_date"],
  [
    "SELECT sum(debit) FROM journal_entry_header h JOIN journal_entry_line l ON header_id = h.id WHERE account_code LIKE '6%' GROUP BY journal_code",
    "AND h.entry_date",
  ],
  ["SELECT count(*) FROM bank_transaction", "WHERE value_date"],
  [
    "WITH sale AS (SELECT * FROM v_ecritures) SELECT s.entry_date, credit FROM sale s",
    "WHERE s.entry_date",
  ],
  ["SELECT name FROM third_party", undefined],
])("a period chooses the rows of: %s", (sql, clause) => {
  const restricted = betweenDays(sql, { from: "2025-03-01", to: "2025-03-31" });
  if (clause) expect(restricted).toContain(`${clause} >= '2025-03-01' AND`);
  else expect(restricted).toBe(sql);
});
