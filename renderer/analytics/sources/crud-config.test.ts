/*
 * Checks that a row's lists are parsed for its form, by the type of the field.
 */
import { expect, test } from "vitest";
import { recordOfRow } from "./crud-config";

test("a record keeps its lines when its form opens", () => {
  const fields = [
    { key: "label", label: "Libellé", type: "text" },
    { key: "echeances", label: "Échéances", type: "lines" },
  ] as const;
  // The label has brackets too, but its field is plain text and must stay as it is.
  const row = {
    id: "com_1",
    label: "[Bail]",
    echeances: '[{"due_date":"2026-01-01","amount":800}]',
  };
  expect(recordOfRow(row, fields)).toEqual({
    ...row,
    echeances: [{ due_date: "2026-01-01", amount: 800 }],
  });
  expect(recordOfRow({ ...row, echeances: "janvier" }, fields).echeances).toBeUndefined();
});
