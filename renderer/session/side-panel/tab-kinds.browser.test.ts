import { expect, test } from "vitest";
import type { WorkflowInventory } from "../../../platform/accounting/records/workflow";
import { kindOfTab } from "./tab-kinds";

/**
 * Both lists are there by default, since declarationLabel reads their length; the cast spares the
 * tests all other fields.
 */
const inventory = (fields: object) =>
  ({ declarations: [], obligations: [], ...fields }) as unknown as WorkflowInventory;
const forms = (...codes: string[]) => codes.map((form_code) => ({ form_code }));
const days = { start_date: "2026-01-01", end_date: "2026-12-31" };

/**
 * CA3 and CA12 share the name TVA, so the year shows it once. The quarter has no declarations and
 * falls back to its obligations; nothing has no forms, so the label in the id is used.
 */
const periods: Readonly<Record<string, WorkflowInventory>> = {
  year: inventory({ declarations: forms("CA3", "2065", "CA12"), ...days }),
  undated: inventory({ declarations: forms("CA3", "2065") }),
  quarter: inventory({ obligations: forms("2571"), ...days }),
  nothing: inventory(days),
};

test.each([
  ["declaration://year", "TVA, Liasse déc.", "notebook-pen"],
  ["declaration://undated", "TVA, Liasse", "notebook-pen"],
  ["declaration://quarter", "Acompte IS déc.", "notebook-pen"],
  ["declaration://nothing::Mars", "Mars", "notebook-pen"],
  ["declaration://unknown", "Actions", "notebook-pen"],
  ["declaration-artifact://1", "PDF déclaration", "declaration.pdf"],
  ["doc://document://1::a.PDF", "a.PDF", "a.PDF"],
  ["doc://pieces/a.csv::Relevé", "Relevé", "pieces/a.csv"],
  ["view://grand_livre?compte=401", "Grand livre", "book-open"],
  ["view://constructor", "constructor", "list"],
  ["analytics://views/a.mdx::Santé::HeartPulse", "Santé", "heart-pulse"],
  ["analytics://views/a.mdx::Santé::nothing", "Santé", "chart-column"],
  ["table://bank_transaction", "bank_transaction.db", "bank_transaction.db"],
  ["file://exports/a.txt", "a.txt", "exports/a.txt"],
])("%s is called %s", (tab, label, picture) => {
  const known = {
    pathOf: (id: string) => id.split("file://")[1],
    inventoryOf: (id: string) => periods[id] ?? null,
  };
  const face = kindOfTab(tab, known)?.face();
  expect(face && [face.label, "icon" in face ? face.icon : face.file]).toEqual([label, picture]);
});

test.each(["context", "review", "empty", "__tolvo_session__"])("%s has no face", (tab) => {
  expect(kindOfTab(tab, { pathOf: () => undefined, inventoryOf: () => null })).toBeUndefined();
});
