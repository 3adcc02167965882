/*
 * Draws the viewer in a real browser and checks line numbers, paging, filters, alignment and the
 * limit on columns through what is on the page.
 */
import { createSignal } from "solid-js";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../../kit/testing";
import { CsvViewer } from "./csv-viewer";

/**
 * Each line ends with a separator, which leaves the fourth column, Note, empty.
 */
const rowsOf = (start: number, count: number) =>
  Array.from({ length: count }, (_, index) => `${start + index};Pain ${index % 3};x${index};`);
const firstRow = () =>
  [...(document.querySelector("tr[data-index]")?.children ?? [])].map((cell) => cell.textContent);

test("a file keeps its line numbers through pages and filters; another file starts anew", async () => {
  const lines = ["Date;Famille;Désignation;Note", ...rowsOf(1, 250)];
  const [source, setSource] = createSignal(lines.join("\n"));
  show(() => <CsvViewer source={source()} path="ventes.csv" />);
  expect(firstRow()).toEqual(["2", "1", "Pain 0", "x0", ""]);
  await userEvent.click(page.getByRole("button", { name: "Page suivante" }));
  expect(firstRow()[0]).toBe("102");

  const funnels = page.getByTitle("Filtrer cette colonne");
  // None for the line numbers, nor for a column without values.
  expect(funnels.elements()).toHaveLength(3);
  await userEvent.click(funnels.nth(1));
  await userEvent.click(page.getByRole("checkbox", { name: "Pain 2" }));
  await expect.element(page.getByText("1/1")).not.toBeInTheDocument();
  expect(firstRow().slice(0, 3)).toEqual(["4", "3", "Pain 2"]);

  // The single line counts as data, not as a header, so it has number 1; it also shows that the
  // old filter is gone.
  setSource("a;b\n");
  expect(firstRow()).toEqual(["1", "a", "b"]);
  setSource(" \n;;\n");
  await expect.element(page.getByText("CSV vide")).toBeVisible();
});

test("amounts stand at the right, under each other; dates and codes don't", () => {
  // Compte holds whole numbers without cents and stays at the left. Débit's empty first field
  // doesn't count against it.
  const lines = [
    "Date;Compte;Débit;Solde",
    "12/11;512000;;1 234,56 €",
    "13/11;401000;1,098.00;-10.1",
  ];
  show(() => <CsvViewer source={lines.join("\n")} path="releve.csv" />);
  const heads = [...document.querySelectorAll<HTMLElement>("th[data-align=right]")];
  expect(heads.map(({ textContent }) => textContent?.trim())).toEqual(["Débit", "Solde"]);
});

test("a file with more columns than a page can draw shows its first ones, and says so", async () => {
  // 200,000 separators make 200,001 fields. The text looked for ends where the thousands are set
  // apart.
  show(() => <CsvViewer source={`Date;Montant\n1${";".repeat(200_000)}x`} path="tableau.csv" />);
  await expect.element(page.getByText("200 colonnes affichées sur 200")).toBeVisible();
  // The 200 columns and the one for line numbers.
  expect(document.querySelectorAll("th")).toHaveLength(201);
});
