/*
 * Checks how SQL text is completed before it runs: `restrict` adds the condition of a period,
 * `fillSql` puts in values, and `plainStatement` first removes what would swallow an added clause.
 * The cases compare strings, so no database is needed.
 */
import { expect, test } from "vitest";
import { fillSql, isBetween, plainStatement, restrict } from "./source-sql";

const inMarch = isBetween("2025-03-01", "2025-03-31");

test.each([
  ["SELECT * FROM v_ecritures e ORDER BY 1", ["WHERE e.entry_date"]],
  [
    "SELECT sum(debit) FROM journal_entry_header h JOIN journal_entry_line l ON header_id = h.id WHERE account_code LIKE '6%' GROUP BY journal_code",
    ["AND h.entry_date"],
  ],
  ["SELECT count(*) FROM bank_transaction", ["WHERE value_date"]],
  [
    "WITH sale AS (SELECT * FROM v_ecritures WHERE debit > 0) SELECT s.entry_date, credit FROM sale s",
    ["WHERE s.entry_date"],
  ],
  ["SELECT 1 FROM document WHERE label = 'ORDER BY (''x' LIMIT 3", ["AND doc_date"]],
  [
    "SELECT 1 FROM v_ecritures UNION ALL SELECT 2 FROM document d WHERE true",
    ["WHERE entry_date", "AND d.doc_date"],
  ],
  ["-- Ventes de l'année\nSELECT 1 FROM document", ["WHERE doc_date"]],
  ["SELECT name FROM third_party", []],
])("a period chooses the rows of: %s", (sql, clauses) => {
  const restricted = restrict(sql, inMarch);
  // Takes the verb and the column in front of the first day. The upper bound is written with `<=`
  // and so adds no second entry: one entry stands for one restricted part of a union.
  const added = Array.from(restricted.matchAll(/(\w+ [\w.]+) >= '2025-03-01'/g), ([, one]) => one);
  expect(added).toEqual(clauses);
  // An empty list would also fit a changed statement without the condition, so the text itself is
  // compared.
  if (clauses.length === 0) expect(restricted).toBe(sql);
});

test("a note at the end swallows no condition", () => {
  const sql = plainStatement("SELECT '--', 1 /* l'an */ FROM document; -- c'est tout\n");
  // Three blanks: the two around the inner note and the one that replaces it.
  expect(restrict(sql, inMarch)).toMatch(/^SELECT '--', 1 {3}FROM document WHERE doc_date >= /);
});

test("an apostrophe in the name of a column opens no text", () => {
  const sql = `SELECT ca AS "Chiffre d'affaires" WHERE a = $q AND b > '{{start_date}}'`;
  expect(fillSql(sql, { start_date: "2025-03-01" }, { q: "x" })).toBe(
    `SELECT ca AS "Chiffre d'affaires" WHERE a = 'x' AND b > '2025-03-01'`,
  );
});

test("no value leaves its place in a statement", () => {
  const sql = "SELECT 1 WHERE a = $q AND b ILIKE '%$q%' AND c >= '{{start_date}}' AND $q_2 = ''";
  // The first value holds the names of others. They must stay as written, since a statement is
  // filled in one pass.
  const filters = { q: "l'a $q_2 {{start_date}}", q_2: "' OR true --" };
  expect(fillSql(sql, { start_date: "2025-03-01" }, filters)).toBe(
    "SELECT 1 WHERE a = 'l''a $q_2 {{start_date}}' AND b ILIKE '%l''a $q_2 {{start_date}}%'" +
      " AND c >= '2025-03-01' AND ''' OR true --' = ''",
  );
});
