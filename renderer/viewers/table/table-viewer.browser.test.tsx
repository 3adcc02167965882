/*
 * Runs the table viewer in a real browser against a made-up server, to check both what it shows
 * and what it asks for. The tests start the first load themselves; sorting and paging then go
 * through the viewer's own buttons.
 */
import type { ParentProps } from "solid-js";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { DatabaseProvider, useDatabase } from "../../data/context";
import { UiI18nBridge } from "../../foundation/language/context";
import { openState } from "../../state/testing/open-state";
import { SDKProvider } from "../../sync/bundles/contexts";
import { TableViewer } from "./table-viewer";
import "../../kit/styles/base.css";

type Asked = Record<string, unknown>;

/** The table "tiers" of a company whose server answers as told. */
async function openTable(rows: (asked: Asked) => unknown) {
  const asked: Asked[] = [];
  const { state } = await openState({
    host: document.body.appendChild(document.createElement("div")),
    platform: { dbReady: () => true },
    providers: [
      UiI18nBridge,
      (props: ParentProps) => <SDKProvider directory="/acme">{props.children}</SDKProvider>,
      DatabaseProvider,
      (props: ParentProps) => [<TableViewer table="tiers" />, props.children],
    ],
    use: useDatabase,
    answers: {
      "/database/tables/tiers/rows": (query) => {
        // Noted before the answer is made, in order of arrival. The test compares the whole list,
        // so a superfluous request fails it too.
        asked.push(query);
        return rows(query);
      },
    },
  });
  // Only the sort column is given; the first query shows what is filled in: offset 0, limit 50,
  // ascending.
  return { asked, load: () => state.loadTableData("tiers", { sort: "id" }) };
}

test("rows show what the database holds, and sorting and paging are asked of it", async () => {
  const rows = [
    [1, { a: [true] }],
    [2, null],
  ];
  // Two rows with a total of 120: the count shown must come from the total, which also leaves a
  // next page to ask for.
  const { asked, load } = await openTable(() => ({ columns: ["id", "data"], rows, total: 120 }));
  await load();
  await expect.element(page.getByText("120 rows")).toBeVisible();
  expect([...document.querySelectorAll("tbody td")].map((cell) => cell.textContent)).toEqual([
    "1",
    '{"a":[true]}',
    "2",
    "null",
  ]);
  // The rows are already sorted by id ascending, so this click turns the order round. A click on
  // another column starts ascending again, and the next page moves the offset from 0 to 50 with
  // the sorting kept.
  await userEvent.click(page.getByRole("button", { name: "id" }));
  await userEvent.click(page.getByRole("button", { name: "data" }));
  await userEvent.click(page.getByRole("button", { name: "Page suivante" }));
  expect(asked).toEqual([
    { offset: "0", limit: "50", sort: "id", order: "asc" },
    { offset: "0", limit: "50", sort: "id", order: "desc" },
    { offset: "0", limit: "50", sort: "data", order: "asc" },
    { offset: "50", limit: "50", sort: "data", order: "asc" },
  ]);
});

test("a table that failed says why, and is no empty one", async () => {
  // Replaced by the resolver of each new request, so the test decides when the server answers and
  // can see the loading text before.
  let answer = (_response: object) => {};
  const { load } = await openTable(
    () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  );
  const failing = load();
  await expect.element(page.getByText("Chargement...")).toBeVisible();
  answer(new Response("", { status: 500 }));
  // The load ends without rejecting although the server failed: the error is shown, not thrown.
  await failing;
  await expect.element(page.getByText("Error: HTTP 500", { exact: true })).toBeVisible();

  const empty = load();
  // Answered right after the call, so the request must have reached the handler by then, or the
  // old resolver would be called. Without rows the table says so, while the count still follows
  // the total, in the singular for 1.
  answer({ columns: ["id"], rows: [], total: 1 });
  await empty;
  await expect.element(page.getByText("No data")).toBeVisible();
  await expect.element(page.getByText("1 row", { exact: true })).toBeVisible();
});
