/*
 * Checks how printedSection writes the cells of tables: when a string of digits is an amount, a
 * count, a date or a code, and what the total row holds.
 */
import { expect, test } from "vitest";
import { printedSection } from "./printed-report";

// Without its kind, "2026.014" would pass for an amount because of the point, and be printed as "2
// 026,01".
test("an invoice's number is no amount where the page says so, nor is a count", () => {
  const [table] = printedSection({
    type: "table",
    columns: [
      { key: "numero", label: "N° facture", align: "L", kind: "text" },
      { key: "total", label: "Factures", align: "R", kind: "number" },
    ],
    rows: [["2026.014", "12"]],
  });
  expect(table).toMatchObject({ rows: [{ cells: ["2026.014", "12"] }] });
});

test("amounts, counts and days are printed as French readers know them, codes as they are", () => {
  const [table] = printedSection({
    type: "table",
    // Pages tell only some of the columns of numbers.
    columns: [
      { key: "code", label: "Compte", align: "L" },
      { key: "jour", label: "Date", align: "L" },
      { key: "solde", label: "Solde", align: "L" },
      { key: "part", label: "Part", align: "L" },
      { key: "pieces", label: "Pièces", align: "R" },
    ],
    rows: [
      ["706000", "2025-03-09", "-1234567.5", "0.5", "1200"],
      ["411", "", "1200", "12", "3"],
    ],
    footer: { type: "sum", columns: ["solde", "pieces"], sums: { pieces: 1200 } },
  });
  if (table?.kind !== "table") throw new Error("no table");
  const sides = table.columns.map(({ align }) => align);
  expect(sides).toEqual(["left", "left", "right", "right", "right"]);
  // French number formats group by special no-break spaces; they are made plain so that the
  // expected texts can be typed.
  const texts = table.rows.map(({ cells }) => cells.map((text) => text.replace(/\s/g, " ")));
  // The balance is added up from the cells, but the count shows the 1200 that the footer gives,
  // not 1203.
  expect(texts).toEqual([
    ["706000", "09/03/2025", "-1 234 567,50", "0,50", "1 200"],
    ["411", "", "1 200,00", "12,00", "3"],
    ["Total", "", "-1 233 367,50", "", "1 200"],
  ]);
});
