/*
 * Draws the form table in a real browser page from a stubbed source and checks what a reader can
 * do with it: copy amounts, show empty lines, search and follow footnotes. showForm mounts the
 * table and hands back the setter of its rows, so a test can change the books after the first
 * drawing. labels reads the first cell of the table rows on show, titles included.
 */
import { createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { PlatformProvider } from "../../foundation/platform/context";
import { pagePlatform } from "../../foundation/testing/page-platform";
import { show } from "../../kit/testing";
import { type MdxSourceData, SourceCtx, type SourceRow } from "../sources/contexts";
import { tableOf } from "../sources/source-table";
import { MdxFormTable } from "./form-table";

/**
 * There is no depth column, so readCells gives both sections depth 0.
 */
const columns = ["cell_label", "display_order", "column_type", "amount", "pdf_code", "row_type"];
const form: SourceRow[] = [
  ["TVA brute", 10, null, null, null, "SECTION"],
  ["Taux normal (1)", 20, "BASE_HT", -6172, "08", "DECLARATIVE"],
  ["Taux normal (1)", 21, "TAXE", -1234.4, "08", "DECLARATIVE"],
  ["Taux réduit", 30, "TAXE", 0, "09", "DECLARATIVE"],
  ["Total", 40, "TAXE", 1234, "16", "CALCULATION"],
  ["Renvois", 50, null, null, null, "SECTION"],
  ["(1) Dont importations", 60, "TAXE", 3, "24", "DECLARATIVE"],
];

function showForm(props: { loading?: boolean } = {}) {
  const [rows, setRows] = createSignal(form);
  const source: MdxSourceData = {
    // While loading there are no columns yet, although the rows are already set.
    columns: () => (props.loading ? [] : columns),
    cells: () => tableOf({ columns, rows: rows() }).cells,
    rows,
    kinds: () => ({}),
    loading: () => props.loading ?? false,
    error: () => undefined,
    scopeInfo: () => undefined,
    filters: () => ({}),
    setFilter: () => undefined,
    refresh: () => undefined,
  };
  show(() => (
    <PlatformProvider value={pagePlatform}>
      <SourceCtx.Provider value={source}>
        <MdxFormTable hideEmpty />
      </SourceCtx.Provider>
    </PlatformProvider>
  ));
  return { setRows };
}

const labels = () =>
  [...document.querySelectorAll("[data-form-table-root] :is(th, td):first-child")].map((cell) =>
    cell.textContent?.trim(),
  );

test("a click on a box to report copies what stands in it; totals aren't reported", async () => {
  // The mock keeps the test away from the real clipboard and records what would be written.
  const write = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();
  showForm();
  // Without exact, the name for case 08 would also match the button for its tax, which goes on
  // with "(Taxe)".
  const copy = (name: string) => page.getByRole("button", { name, exact: true });
  await copy("Copier le montant de la case 08").click();
  expect(write).toHaveBeenCalledWith("(6\u202f172)");
  await expect.element(copy("Montant de la case 08 copié")).toBeVisible();
  // One code stands for both columns.
  await copy("Copier le montant de la case 08 (Taxe)").click();
  // Negative amounts stand in brackets and are rounded: -1234.4 is copied as 1 234 with a narrow
  // space.
  expect(write).toHaveBeenCalledWith("(1\u202f234)");
  // Total is a CALCULATION, so its cell isn't to be reported and has no button.
  expect(page.getByRole("button", { name: /case 16/ }).query()).toBeNull();
});

test("empty lines are a choice for all forms, and a search leads to lines and footnotes", async () => {
  // The choice about empty lines is stored, and one left behind would change what the button says.
  localStorage.clear();
  showForm();
  expect(labels()).not.toContain("Taux réduit");
  await page.getByRole("button", { name: "Afficher les lignes vides" }).click();
  await expect.poll(labels).toContain("Taux réduit");

  // The search runs over the lines left after hiding, so this line of 0 is found because empty
  // lines are on show by now.
  await page.getByRole("searchbox").fill("réduit");
  // The footnote isn't on show: no label refers to it.
  await expect.poll(labels).toEqual(["TVA brute", "Taux réduit"]);
  await page.getByRole("searchbox").fill("normal");
  // The "(1)" is gone from the label because its footnote isn't among the blocks found.
  await expect.poll(labels).toEqual(["TVA brute", "Taux normal"]);
  await page.getByRole("searchbox").fill("pétrole");
  await expect.element(page.getByText("Aucun résultat")).toBeVisible();
  await page.getByRole("button", { name: "Réinitialiser" }).click();
  await expect.element(page.getByRole("link", { name: "(1)" })).toBeVisible();
});

test("a change of the books that leaves the form as it is doesn't draw it anew", async () => {
  const { setRows } = showForm();
  const row = page.getByText("Taux normal").element();
  // New arrays with equal values: the signal changes, but isSame stops the update before the form
  // is grouped again.
  setRows(form.map((cells) => [...cells]));
  expect(row.isConnected).toBe(true);
  setRows(form.slice(0, 2));
  // Here "(1)" stays: the form no longer has that footnote at all, so it doesn't count as hidden.
  await expect.poll(labels).toEqual(["TVA brute", "Taux normal (1)"]);
});

test("before the first answer there is nothing to search in", async () => {
  showForm({ loading: true });
  await expect.element(page.getByText("Chargement...")).toBeVisible();
  // The toolbar stands inside SourceContent, so the search waits for the first answer as well.
  expect(page.getByRole("searchbox").query()).toBeNull();
});
