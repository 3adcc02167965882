/*
 * Checks which columns are kept and how their titles and values read.
 */
import { expect, test } from "vitest";
import { readableColumns, textOf, titleOf } from "./view-columns";

test("a view shows what people read: no ids, no empty columns, no codes", () => {
  const row = {
    id: "doc_1",
    due_date: null,
    effective_stage: "posted",
    stage: "posted",
    amount: 0,
  };
  // The amount of 0 counts as filled, so its column must stay.
  const columns = readableColumns(Object.keys(row), [row]);
  expect(columns.map(titleOf)).toEqual(["Étape", "Montant"]);
  expect(textOf("effective_stage", row.effective_stage)).toBe("Comptabilisé");
  // With nothing else to show, ids are kept.
  expect(readableColumns(["id"], [row])).toEqual(["id"]);
});
