/*
 * Runs the local table in a browser on generated rows and checks searching, sorting, paging, arrow
 * keys and groups by what is on the page. `showTable` mounts it with 45 rows and returns the
 * setter of the rows, so that a test can replace them while the table is shown.
 */
import { createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../../kit/testing";
import type { DataTableColumn } from "../data-table/columns";
import { TolvoLocalDataTable, type TolvoLocalDataTableProps } from "./local-table";

type Operation = { id: number; label: string; amount: number | null };

/**
 * Even ids are "Loyer", odd ones "Remise". Amounts fall as ids rise, so descending amounts follow
 * the ids, except for row 3, which has none.
 */
const operations = (count: number): Operation[] =>
  Array.from({ length: count }, (_, id) => ({
    id,
    label: id % 2 ? `Remise ${id}` : `Loyer ${id}`,
    amount: id === 3 ? null : 1000 - id,
  }));
const columns: DataTableColumn<Operation>[] = [
  { key: "label", label: "Libellé", filter: { type: "text" } },
  { key: "amount", label: "Montant", align: "right" },
];
/**
 * Reads the first cell of the rows drawn at this moment, without waiting for a change.
 */
const labels = () =>
  [...document.querySelectorAll("tr[data-index] > td:first-child")].map((cell) => cell.textContent);
const button = (name: string) => page.getByRole("button", { name, exact: true });
/**
 * A locator looks for its element only when used, so it can be made before a table exists.
 */
const search = page.getByPlaceholder("Rechercher...");

/**
 * The given props are spread last and so replace the defaults.
 */
function showTable(props: Partial<TolvoLocalDataTableProps<Operation>> = {}) {
  const [rows, setRows] = createSignal(operations(45));
  show(() => (
    <div style={{ height: "900px" }}>
      <TolvoLocalDataTable rows={rows()} columns={columns} countLabel="opération" {...props} />
    </div>
  ));
  return setRows;
}

test("searching, sorting and filtering begin with the first page; a reset restores the start", async () => {
  showTable({ defaultSort: "amount", defaultOrder: "desc" });
  // Row 3 has no amount and is not between 2 and 4.
  expect(labels().slice(0, 4)).toEqual(["Loyer 0", "Remise 1", "Loyer 2", "Loyer 4"]);
  await userEvent.click(button("Page suivante"));
  await expect.element(page.getByText("2/3")).toBeVisible();
  // Turning the page alone is nothing to reset.
  await expect.element(button("Réinitialiser")).not.toBeInTheDocument();

  // Blanks around the word and its case do not count. The odd ids from 1 to 43 make 22 rows, which
  // need two pages.
  await userEvent.fill(search, " REMISE ");
  await expect.element(page.getByText("22 opérations")).toBeVisible();
  await expect.element(page.getByText("1/2")).toBeVisible();
  // The column was sorted descending, so a click turns it round: 43 has the smallest amount, 957,
  // and the row without one does not come first.
  await userEvent.click(button("Montant"));
  expect(labels()[0]).toBe("Remise 43");

  await userEvent.click(button("Réinitialiser"));
  await expect.element(search).toHaveValue("");
  expect(labels()[0]).toBe("Loyer 0");
});

test("arrows lead from the search to the first row found, and back", async () => {
  const onRowClick = vi.fn();
  showTable({ onRowClick });
  // The first arrow reaches row 1 and the second row 3, the next "Remise".
  await userEvent.type(search, "remise{ArrowDown}{ArrowDown}{Enter}");
  expect(onRowClick).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ id: 3 }));
  // Two steps up lead back to the search, where typing replaces the old word instead of adding to
  // it.
  await userEvent.keyboard("{ArrowUp}{ArrowUp}loyer");
  await expect.element(search).toHaveValue("loyer");
});

test("the page follows rows that become fewer, and nothing left is said so", async () => {
  const setRows = showTable();
  await userEvent.click(button("Page suivante"));
  await userEvent.click(button("Page suivante"));
  await expect.element(page.getByText("3/3")).toBeVisible();
  // At twenty rows a page, 21 rows leave no third page; the table falls back to the second, which
  // holds one row.
  setRows(operations(21));
  await expect.element(page.getByText("2/2")).toBeVisible();
  expect(labels()).toEqual(["Loyer 20"]);
  setRows([]);
  await expect.element(page.getByText("0 opération", { exact: true })).toBeVisible();
  await expect.element(page.getByText("Aucune donnée")).toBeVisible();
});

test("groups are made of a page's rows, and open without asking anybody", async () => {
  showTable({
    pageSize: 2,
    // Called with the two rows of the page, while the page count still follows all 45 rows: 23
    // pages.
    groupedRows: (rows) =>
      rows.map((parent) => ({
        key: `${parent.id}`,
        parent,
        children: [{ ...parent, label: `Détail ${parent.id}` }],
        level: 0,
      })),
  });
  // Opens this group alone; the other one on the page stays closed.
  await userEvent.click(page.getByText("Remise 1"));
  await expect.element(page.getByText("Détail 1")).toBeVisible();
  await expect.element(page.getByText("Détail 0")).not.toBeInTheDocument();
  await expect.element(page.getByText("1/23")).toBeVisible();
});
