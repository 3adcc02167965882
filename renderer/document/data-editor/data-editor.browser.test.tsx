import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { openPiece } from "../testing/open-piece";

const text = { type: "string" };
const party = { nom: text, registration_number: text, country_code: text };
const fields = { sender: { type: "object", properties: party } };
const field = (name: string | RegExp) => page.getByRole("combobox", { name });

test("a supplier's name is proposed while it is typed, and what came with it goes with it", async () => {
  const known = { nom: "Garage du Pont Neuf", registration_number: "552100554", hint: "Brest" };
  const { changes } = await openPiece({ fields, tools: { query: () => ({ rows: [known] }) } });
  await page.getByRole("button", { name: /^Document/ }).click();
  await page.getByRole("button", { name: /^Émetteur/ }).click();
  await userEvent.type(field("Nom"), "garage du pont");
  await expect.element(page.getByRole("option")).toHaveTextContent(known.nom);
  await userEvent.keyboard("{Enter}");
  const number = page.getByRole("textbox", { name: /SIREN/ });
  await expect.element(number).toHaveValue(known.registration_number);

  await userEvent.fill(field("Nom"), "Garage des Halles");
  await expect.element(number).toHaveValue("");
  await userEvent.fill(field("Nom"), "GARAGE DU PONT NEUF");
  expect(changes).toEqual([]);
  await userEvent.keyboard("{Escape}{Enter}");
  const { hint: _, ...sender } = known;
  await vi.waitFor(() =>
    expect(changes).toMatchObject([{ params: { patch: { extract_json: { sender } } } }]),
  );
});

test("who copies the total alone is asked for the VAT within it, once", async () => {
  const number = { type: "number" };
  const lines = { type: "array", items: { properties: { montant_ht: number, taux_tva: text } } };
  const amounts = { ttc: number, has_taxes: { type: "boolean" }, detail_ht: lines };
  const montants = { type: "object", properties: amounts, required: ["has_taxes"] };
  const { changes, rewrite } = await openPiece({ nature: "FRAIS", data: {}, fields: { montants } });
  await page.getByRole("button", { name: /^Document/ }).click();
  await page.getByRole("button", { name: /^Montants/ }).click();
  await userEvent.fill(page.getByRole("textbox", { name: "TTC" }), "90");
  await page.getByRole("button", { name: /^Soumis à TVA/ }).click();
  await page.getByRole("option", { name: "Oui, à 20 %" }).click();
  await page.getByRole("button", { name: "Sauvegarder" }).click();
  const detail_ht = [{ montant_ht: 75, taux_tva: "20.00" }];
  const extract_json = { montants: { ttc: 90, has_taxes: true, detail_ht } };
  await vi.waitFor(() => expect(changes).toMatchObject([{ params: { patch: { extract_json } } }]));
  rewrite(extract_json);
  await expect.element(page.getByRole("switch", { name: "Soumis à TVA" })).toBeChecked();
  await expect.element(page.getByText("Enregistré")).toBeVisible();
});
