import { createStore } from "solid-js/store";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { TablePage } from "../../data/queries/tables";
import { show } from "../../kit/testing";
import { TableViewer } from "./table-viewer";

const books = vi.hoisted(() => ({ tableData: vi.fn(), loadTableData: vi.fn() }));
vi.mock("../../data/context", () => ({ useDatabase: () => books }));

afterEach(() => vi.clearAllMocks());

const empty: TablePage = {
  columns: [],
  rows: [],
  total: 0,
  loading: false,
  page: 0,
  limit: 50,
  order: "asc",
};

function showTable(start: Partial<TablePage>) {
  const [data, setData] = createStore({ page: { ...empty, ...start } });
  books.tableData.mockImplementation(() => data.page);
  show(() => <TableViewer table="tiers" />);
  return (next: Partial<TablePage>) => setData("page", next);
}

test("rows show what the database holds, and sorting and paging are asked of it", async () => {
  showTable({
    columns: ["id", "data"],
    rows: [
      [1, { a: [true] }],
      [2, null],
    ],
    total: 120,
    sort: "id",
  });
  await expect.element(page.getByText("120 rows")).toBeVisible();
  expect([...document.querySelectorAll("tbody td")].map((cell) => cell.textContent)).toEqual([
    "1",
    '{"a":[true]}',
    "2",
    "null",
  ]);
  await userEvent.click(page.getByRole("button", { name: "id" }));
  await userEvent.click(page.getByRole("button", { name: "data" }));
  await userEvent.click(page.getByRole("button", { name: "Page suivante" }));
  expect(books.loadTableData.mock.calls).toEqual([
    ["tiers", { page: 0, sort: "id", order: "desc" }],
    ["tiers", { page: 0, sort: "data", order: "asc" }],
    ["tiers", { page: 1 }],
  ]);
});

test("a table that failed says why, and is no empty one", async () => {
  const change = showTable({ loading: true });
  await expect.element(page.getByText("Chargement...")).toBeVisible();
  change({ loading: false, error: "HTTP 500" });
  await expect.element(page.getByText("Error: HTTP 500")).toBeVisible();
  change({ error: undefined, columns: ["id"], total: 1 });
  await expect.element(page.getByText("No data")).toBeVisible();
  await expect.element(page.getByText("1 row", { exact: true })).toBeVisible();
});
