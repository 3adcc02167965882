import { expect, test } from "vitest";
import { documentSchemas } from "../../../platform/accounting/annotation/documents";
import { resolveSchema } from "../../forms/schema/schema-fields";
import { isRequired, isShown } from "./form-field";

test.each([
  ["nothing", {}, true],
  ["the other category", { expense_category: "divers" }, false],
  ["each line", { lignes_economiques: [{ accounting_category: "divers" }] }, false],
  ["one of its lines", { lignes_economiques: [{ accounting_category: "divers" }, {}] }, true],
])("a piece needs its category where %s tells it", (_, beside, isNeeded) => {
  const category = { key: "accounting_category", title: "", required: false, nullable: false };
  expect(isRequired({ ...category, type: "enum" }, beside)).toBe(isNeeded);
});

test.each([
  [
    "Clientèle du marché",
    [
      "Dont par carte",
      "Dont en titres-restaurant",
      "Dont par chèque",
      "Dont en compte, à facturer",
    ],
  ],
  ["Clientech SARL", []],
])("how customers paid is asked of who counts a till: %s", (nom, titles) => {
  const data = { settlement_channel: "bank", receiver: { nom } };
  const shown = resolveSchema(documentSchemas.FACTURE).filter((field) =>
    isShown(field, data, data),
  );
  expect(shown.map(({ title }) => title).filter((title) => title.startsWith("Dont"))).toEqual(
    titles,
  );
});
