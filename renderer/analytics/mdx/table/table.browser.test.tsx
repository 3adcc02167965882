/*
 * Draws MdxTable in a real browser and checks what a user sees and can do: search, totals, groups,
 * links, export, and what stays in sight in a narrow place. Most tests go through showTable, which
 * feeds the table from signals and returns their setters, so that rows can change while it stands,
 * along with spies for tabs and forms. Each call takes a new view key, which keeps the state of
 * one table from the next. Expectations are polled where the page needs a moment to follow, and
 * layout is measured from the boxes on screen.
 */
import { createSignal } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { PlatformProvider } from "../../../foundation/platform/context";
import { pagePlatform } from "../../../foundation/testing/page-platform";
import { listen } from "../../../foundation/window-events";
import { show } from "../../../kit/testing";
import { Toast } from "../../../kit/toast/toast";
import { CrudCtx, type MdxSourceData, SourceCtx, type SourceRow } from "../../sources/contexts";
import { MdxSource } from "../../sources/source";
import { tableOf } from "../../sources/source-table";
import { MdxTable } from "./table";

/**
 * Places matter: tests change a row's file with with(4, ...). The rows below have no sixth cell,
 * which leaves them editable.
 */
const names = ["id", "compte", "tiers", "montant", "fichier", "is_editable"];
/**
 * Two rows share account 401, where 10 and 2.5 make 12.5; 512 has -4.5, and all three make 8.
 */
const entries: SourceRow[] = [
  ["1", "401", "Alma", 10, "a.pdf"],
  ["2", "512", "Banque", -4.5, null],
  ["3", "401", "Bric", 2.5, "b.pdf"],
];

/**
 * Numbers the view keys, since the state of a keyed table outlives it.
 */
let views = 0;

/**
 * Refuses each time, so that the message can be tested; the call still records the text and the
 * file name.
 */
const saveTextFile = vi.fn((_text: string, _name: string) =>
  Promise.reject(new Error("Fichier ouvert dans un autre programme")),
);

/**
 * wanted is what the view is opened for. Without isEditable there is no form to open, and so no
 * pencils.
 */
function showTable(
  attributes: Partial<Parameters<typeof MdxTable>[0]>,
  wanted = {},
  { width = "auto", isEditable = true } = {},
) {
  const [rows, setRows] = createSignal<readonly SourceRow[]>(entries);
  const [loading, setLoading] = createSignal(false);
  const source: MdxSourceData = {
    columns: () => names,
    // Cells are read from the signal of rows, so setRows reaches the table as a change of its
    // source would.
    cells: () => tableOf({ columns: names, rows: rows() }).cells,
    rows,
    // Account numbers are declared as text; otherwise their digits would be read as amounts.
    kinds: () => ({ compte: "text" }),
    loading,
    error: () => undefined,
    scopeInfo: () => undefined,
    filters: () => ({}),
    setFilter: () => undefined,
    refresh: () => undefined,
    initialFilters: wanted,
  };
  const openTab = vi.fn();
  const openEdit = vi.fn();
  const crud = { config: { label: "Tiers" }, openCreate: vi.fn(), openEdit, refresh: vi.fn() };
  const viewKey = `vue ${views++}`;
  // A test's attributes come last and so may replace those set here.
  const draw = () => (
    <PlatformProvider value={{ ...pagePlatform, saveTextFile }}>
      <SourceCtx.Provider value={source}>
        <CrudCtx.Provider value={isEditable ? (crud as never) : undefined}>
          <div style={{ height: "400px", width }}>
            <MdxTable tableIndex={0} viewKey={viewKey} openTab={openTab} {...attributes} />
          </div>
        </CrudCtx.Provider>
      </SourceCtx.Provider>
    </PlatformProvider>
  );
  show(draw);
  return { openTab, openEdit, setRows, setLoading };
}

/**
 * Rows of data carry data-index; head and foot are left out.
 */
const shown = () =>
  [...document.querySelectorAll("tr[data-index]")].map((row) => row.textContent?.trim());
/**
 * \s covers the no-break spaces in amounts too, so expectations can be typed with ordinary ones.
 */
const total = () => document.querySelector("tfoot")?.textContent?.replace(/\s/g, " ");

const columns = "compte:Compte, tiers:Tiers, montant:Montant:euro";

test("a table is searched, sorted and summed; its rows lead to their pieces and forms", async () => {
  const { openTab, openEdit } = showTable({
    columns,
    sort: "compte",
    footer: "sum:montant",
    link: "file://{fichier}",
  });
  // 10 - 4.5 + 2.5.
  expect(total()).toBe("Total8,00 €");
  await page.getByRole("searchbox").fill("br");
  await expect.element(page.getByText("1 ligne", { exact: true })).toBeVisible();
  // The total follows the search: of the three rows only Bric is left.
  expect(total()).toBe("Total2,50 €");
  await page.getByText("Bric").click();
  expect(openTab).toHaveBeenCalledExactlyOnceWith("file://b.pdf");
  await userEvent.hover(page.getByText("Bric"));
  await page.getByRole("button", { name: "Modifier" }).click();
  expect(openEdit).toHaveBeenCalledWith(expect.objectContaining({ id: "3", tiers: "Bric" }));
  // The pencil stands in a row that is itself a link, so its click must not open the piece a
  // second time.
  expect(openTab).toHaveBeenCalledOnce();

  // The search has to go first, or Bric would be the only row to sort. The first click on a column
  // sorts upwards, which brings -4.5 to the top.
  await page.getByRole("button", { name: "Réinitialiser" }).click();
  await page
    .getByRole("button", { name: /Montant/ })
    .first()
    .click();
  await expect.poll(() => shown()[0]).toContain("Banque");
});

test("a total counts what another row holds once, and alone where that one isn't shown", async () => {
  const { setRows } = showTable({ columns, footer: "sum:montant:fichier" });
  // Alma's invoice is in the till's closing.
  setRows(entries.map((row) => row.with(4, row[0] === "1" ? "3" : null)));
  // Alma's file now names row 3, which is shown, so her 10 is left out: -4.5 + 2.5.
  await expect.poll(total).toBe("Total−2,00 €");
  // With row 3 out of sight nothing else holds Alma's amount, and it counts again.
  await page.getByRole("searchbox").fill("alma");
  await expect.poll(total).toBe("Total10,00 €");
});

test("what one reads is found, and a column that says nothing of any row takes no room", async () => {
  const { setRows } = showTable({
    columns: "compte:Compte, tiers:Tiers:badge, montant:Montant:euro, fichier:Pièce",
    badges: "tiers:Alma=Cliente fidèle:green",
  });
  const search = page.getByRole("searchbox");
  // "fidele" finds the badge's label without its accent, while "alma", which the badge replaces,
  // finds nothing. The amount is found as it is written, with the true minus sign. id is not a
  // column here, so "id 3" finds nothing.
  for (const [text, found] of [
    ["fidele", 1],
    ["alma", 0],
    ["−4,50 €", 1],
    ["id 3", 0],
  ] as const) {
    await search.fill(text);
    await expect.poll(shown).toHaveLength(found);
  }
  await search.fill("");
  const piece = page.getByRole("columnheader", { name: "Pièce" });
  await expect.element(piece).toBeVisible();
  // No row has a file any more, so the column goes.
  setRows(entries.map((row) => row.with(4, null)));
  await expect.element(piece).not.toBeInTheDocument();
  // With no rows at all each column would be empty; they then all stay, so that the table keeps
  // its head.
  setRows([]);
  await expect.element(piece).toBeVisible();
});

test("while the books change, rows, open groups and place stay", async () => {
  const { setRows, setLoading } = showTable({
    columns,
    groupBy: "compte",
    groupAgg: "sum:montant",
    childColumns: "tiers:Tiers, montant:Montant:euro",
    link: "file://{fichier}",
  });
  await page.getByText("401").click();
  await expect.element(page.getByText("Bric")).toBeVisible();
  // The element itself is kept, to tell a row that stayed from one drawn again with the same
  // words.
  const kept = page.getByText("512").element();
  setLoading(true);
  await expect.element(page.getByText("Bric")).toBeVisible();
  // Clos joins 401, which is open, and must show without another click.
  setRows([...entries, ["4", "401", "Clos", 1, null]]);
  setLoading(false);
  await expect.element(page.getByText("Clos")).toBeVisible();
  expect(kept.isConnected).toBe(true);
  // Alma and Bric have a file; Clos has none and gets no button.
  expect(page.getByRole("button", { name: "Ouvrir la pièce" }).elements()).toHaveLength(2);

  await page.getByRole("button", { name: "Tout replier" }).click();
  await expect.element(page.getByText("Bric")).not.toBeInTheDocument();
});

test("a group with nothing below it leads where its row does: a movement to its statement", async () => {
  const opened = vi.fn();
  // listen returns what stops it, which runs when the test ends, even if it fails.
  onTestFinished(listen("tolvo-open-document", opened));
  const childColumns = "fichier:Pièce";
  // Each id is a group of one row. Alma has a file to show below hers, so a click opens the group;
  // Banque has none, so a click follows the link.
  showTable({ columns, groupBy: "id", childColumns, link: "movement://releve::{id}" });
  await page.getByText("Alma").click();
  expect(opened).not.toHaveBeenCalled();
  await page.getByText("Banque").click();
  const place = { doc_id: "releve", section: "reconciliation", movement: "2" };
  expect(opened).toHaveBeenCalledExactlyOnceWith(place);
});

test("groups are sorted by what they sum, not by their largest row", async () => {
  const { setRows } = showTable({ columns, groupBy: "compte", groupAgg: "sum:montant" });
  // 512 now sums to 11.5 and 401 to 12.5, though the largest single row, 16, is in 512. The second
  // click tells the two orders apart: by rows 512 would still come first.
  setRows([...entries, ["4", "512", "Dépôt", 16, null]]);
  const head = page.getByRole("button", { name: /Montant/ }).first();
  await head.click();
  await expect.poll(() => shown()[0]).toContain("512");
  await head.click();
  await expect.poll(() => shown()[0]).toContain("401");
});

test("a movement that paid two invoices counts once in the total", async () => {
  // Without groupAgg the first row of each account speaks for it: 10 - 4.5 = 5.5, where all four
  // rows would make 18.
  const { setRows } = showTable({ columns, groupBy: "compte", footer: "sum:montant" });
  setRows([...entries, ["4", "401", "Clos", 10, null]]);
  await expect.poll(total).toBe("Total5,50 €");
});

test("rows go out with what stands below their groups, and say when they couldn't", async () => {
  showTable({
    columns: "compte:Compte, montant:Montant:euro",
    groupBy: "compte",
    childColumns: "tiers:Tiers, montant:Montant:euro",
    title: "Cash à encaisser / payer",
  });
  // The failure is told in a toast, which shows only where a region for toasts is drawn.
  show(() => <Toast.Region />);
  await page.getByRole("button", { name: "Exporter CSV" }).click();
  await expect.element(page.getByText("Fichier ouvert dans un autre programme")).toBeVisible();
  const [text, name] = saveTextFile.mock.lastCall ?? [];
  // Montant is in both lists but goes out once, and as the bare number 10, not as "10,00 €".
  expect(text).toContain("Compte,Montant,Tiers\n401,10,Alma\n");
  // A slash would part folders in a file name, so it becomes a hyphen.
  expect(name).toBe("Cash à encaisser - payer.csv");
});

test("invoices that the agent received keep their numbers", async () => {
  const rows = [{ piece: "2026001" }, { piece: "2026002" }];
  // kinds says text, which keeps 2026001 from being written as an amount. This snapshot goes
  // through MdxSource, not through the source of showTable.
  const snapshot = { columns: ["piece"], kinds: { piece: "text" }, rows, hasMore: false } as const;
  show(() => (
    <PlatformProvider value={pagePlatform}>
      <MdxSource agentSnapshot={snapshot}>
        <MdxTable tableIndex={0} columns="piece:Pièce" />
      </MdxSource>
    </PlatformProvider>
  ));
  await expect.poll(shown).toEqual(["2026001", "2026002"]);
});

test("pencils take no room where no row can be changed", async () => {
  const { setRows } = showTable({ columns });
  const pencils = () => document.querySelectorAll('th[data-column="__actions"]').length;
  // Waits for the pencils first, or a table not yet drawn would pass for one without them.
  await expect.poll(pencils).toBe(1);
  // Fills the sixth cell, is_editable, with false in each row.
  setRows(entries.map((row) => [...row, false]));
  await expect.poll(pencils).toBe(0);
});

test.each([
  ["in its column", { columns }],
  ["below its groups", { columns: "tiers:Tiers", groupBy: "id", childColumns: "compte:Compte" }],
])("what a view was opened for is looked for once, %s", async (_, attributes) => {
  // In the first case 512 becomes a filter of its column. In the second compte stands below the
  // groups, where there is no filter, so it becomes the search text.
  showTable(attributes, { compte: "512" });
  await expect.poll(shown).toHaveLength(1);
  await page.getByRole("button", { name: "Réinitialiser" }).click();
  // All rows come back and stay: a reset doesn't apply the wish again.
  await expect.poll(shown).toHaveLength(3);
});

test.each([true, false])(
  "in a narrow place one sees what a row comes to, also beside its pencil (%s)",
  async (isEditable) => {
    // Five columns are more than 200 pixels hold, and the amount comes last, where it would be out
    // of sight.
    const columns = "compte:Compte,tiers:Tiers,fichier:Fichier,id:Pièce,montant:Solde:euro";
    showTable({ columns }, {}, { width: "200px", isEditable });
    const amount = page.getByRole("cell", { name: "10,00 €" });
    // Looks at a point just inside the cell's upper right corner: if a pencil or another cell
    // covered it, that one would be found instead.
    const isOnTop = () => {
      const { right, top } = amount.element().getBoundingClientRect();
      return document.elementFromPoint(right - 2, top + 2) === amount.element();
    };
    await expect.poll(isOnTop).toBe(true);
    const scroller = document.querySelector(".tolvo-table-scroll");
    // Makes sure that the table does overflow; in one that fitted, the amount would be in sight
    // anyway.
    expect(scroller?.scrollWidth).toBeGreaterThan(200);
  },
);

// In 400 pixels the name stands below the first column and its own column goes; in 800 it has a
// column. Either way Alma is there once.
test.each([
  ["400px", 0],
  ["800px", 1],
])("whose a row is, one reads once in a table of %s", async (width, heads) => {
  showTable({ columns, about: "tiers" }, {}, { width });
  const head = page.getByRole("columnheader", { name: "Tiers" });
  await expect.poll(() => head.elements().length).toBe(heads);
  expect(page.getByText("Alma").elements()).toHaveLength(1);
});

test("whose a row is stands in sight though many columns come before his own", async () => {
  const columns = "compte:Compte, id:Pièce, montant:Solde:euro, fichier:Fichier, tiers:Tiers";
  showTable({ columns, about: "tiers" }, {}, { width: "560px" });
  const name = page.getByText("Alma");
  // Tiers is the fifth column; its name ends within the 560 pixels only because it has moved below
  // the first one.
  await expect.poll(() => name.element().getBoundingClientRect().right).toBeLessThan(560);
  await expect.element(page.getByRole("columnheader", { name: "Tiers" })).not.toBeInTheDocument();
});

test("a name makes room for a sentence beside it, which is read whole", async () => {
  const question =
    "Aucune transaction bancaire ne correspond à cette pièce, qui attend son paiement.";
  const { setRows } = showTable(
    { columns: "compte:Compte, tiers:Tiers, fichier:Question", about: "tiers" },
    {},
    { width: "600px", isEditable: false },
  );
  setRows([["1", "401", "Alma", 10, question]]);
  await expect.element(page.getByRole("columnheader", { name: "Tiers" })).not.toBeInTheDocument();
  const text = document.querySelector(".mdx-table-words");
  // Content larger than its box would be cut off or scroll; equal sizes mean that the whole
  // sentence is seen.
  expect(text?.scrollHeight).toBe(text?.clientHeight);
  expect(text?.scrollWidth).toBe(text?.clientWidth);
});

test("a shadow tells where a table goes on sideways, beside what stays in sight", async () => {
  const columns = "compte:Compte,tiers:Tiers,montant:Solde:euro,fichier:Fichier,id:Pièce";
  showTable({ columns }, {}, { width: "200px", isEditable: false });
  const placeOf = (selector: string) => document.querySelector(selector)?.getBoundingClientRect();
  // Undefined where no shadow is drawn on that side.
  const start = () => placeOf('[data-side="start"]')?.left;
  const end = () => placeOf('[data-side="end"]')?.right;
  // The shadow ends where the kept column begins, not at the frame's edge, since columns disappear
  // under the kept one.
  const isBesideKept = () => end() === placeOf("th[data-kept]")?.left;
  await expect.poll(isBesideKept).toBe(true);
  // Nothing is hidden on the left before the first scroll.
  expect(start()).toBeUndefined();
  const scroller = document.querySelector(".tolvo-table-scroll");
  scroller?.scrollTo({ left: 10 });
  await expect.poll(start).toBe(placeOf(".tolvo-table-scroll")?.left);
  expect(isBesideKept()).toBe(true);
  // The browser stops at the far end, so any number large enough will do. Nothing is left to see
  // on the right, and that shadow goes.
  scroller?.scrollTo({ left: 1000 });
  await expect.poll(end).toBeUndefined();
  expect(start()).toBeDefined();
});

test("an amount that stays in sight goes by under what its row is about", async () => {
  // The text goes in after "fichier:", so its first part is a label and the rest are two more
  // columns.
  const wide = "Nom du fichier d’où elle vient,id:Numéro de la pièce,compte:Compte";
  const columns = `tiers:Tiers,montant:Solde:euro,fichier:${wide}`;
  const { setRows } = showTable({ columns }, {}, { width: "500px", isEditable: false });
  // Long cells make the table much wider than its frame, so that there is something to scroll.
  // Values follow the order of names.
  setRows([["Numéro ".repeat(9), "4".repeat(30), "Alma", 10, "Facture ".repeat(9)]]);
  const name = page.getByRole("cell", { name: "Alma" });
  await expect.element(name).toBeVisible();
  const view = name.element().closest(".mdx-table")?.parentElement;
  view?.setAttribute("data-first-block", "table");
  view?.style.setProperty("container-type", "inline-size");
  const scroller = document.querySelector(".tolvo-table-scroll");
  // Ten places from 0 to 180 pixels: at each one the middle of the name must show the name, not
  // the amount sliding by.
  for (let left = 0; left < 200; left += 20) {
    scroller?.scrollTo({ left });
    const { x, y, width, height } = name.element().getBoundingClientRect();
    const onTop = document.elementFromPoint(x + width / 2, y + height / 2);
    expect(name.element().contains(onTop), `at ${scroller?.scrollLeft}`).toBe(true);
  }
  // The browser limits a scroll to what the table overflows, so a narrow one would have been
  // looked at in the same place again and again.
  expect(scroller?.scrollLeft).toBeGreaterThan(100);
});
