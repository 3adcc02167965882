import { expect, test } from "vitest";
import { isRequired } from "./form-field";

test.each([
  ["nothing", {}, true],
  ["the other category", { expense_category: "divers" }, false],
  ["each line", { lignes_economiques: [{ accounting_category: "divers" }] }, false],
  ["one of its lines", { lignes_economiques: [{ accounting_category: "divers" }, {}] }, true],
])("a piece needs its category where %s tells it", (_, beside, isNeeded) => {
  const category = { key: "accounting_category", title: "", required: false, nullable: false };
  expect(isRequired({ ...category, type: "enum" }, beside)).toBe(isNeeded);
});
