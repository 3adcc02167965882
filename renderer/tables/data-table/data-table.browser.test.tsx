/*
 * Mounts the table in a real browser and checks what only layout, focus and events can show:
 * widths, cut texts, scrolling, keys and copied text. Tests that read widths first wait for
 * data-layout=fixed, which the table sets once its columns are measured. What depends on layout or
 * a later frame is mostly polled. Owner state such as rows, page or open keys lives in signals, so
 * a test changes it the way a screen would and watches the mounted table follow. The shared
 * columns and rows are small on purpose, and tests with special needs bring their own.
 */
import { createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../../kit/testing";
import { formatAmount } from "../amount";
import { copyReadably } from "../copied-text";
import { withHyphens } from "../long-words";
import type { DataTableColumn } from "./columns";
import { TolvoDataTable } from "./data-table";

/**
 * Label may be null and amount may be missing, so both kinds of nothing reach the cells.
 */
type Row = { id: number; label: string | null; amount?: number };

const columns: DataTableColumn<Row>[] = [
  { key: "label", label: "Libellé", grow: true, filter: { type: "text" } },
  { key: "amount", label: "Montant", align: "right" },
];
/**
 * One row with a zero, one with an empty label, one with neither value: the three cases that the
 * first test tells apart.
 */
const rows: Row[] = [
  { id: 0, label: "Farine", amount: 0 },
  { id: 1, label: "", amount: 12.5 },
  { id: 2, label: null },
];
/**
 * Gives back a function, so the document is searched at the call and not when the helper is set
 * up.
 */
const texts = (selector: string) => () =>
  [...document.querySelectorAll(selector)].map((element) => element.textContent);
const head = (name: string) => page.getByRole("columnheader", { name });
const widthOf = (name: string) => head(name).element().getBoundingClientRect().width;
/**
 * The edge of a head that is pulled, or pressed twice, to change the width of its column.
 */
const handleOf = (name: string) =>
  head(name).element().querySelector(".tolvo-table-resize") as HTMLElement;

/**
 * A place of fixed size, so that widths can be foretold. The default of 600 pixels is what makes
 * 300 the half of the table further down.
 */
const Sized = (props: { children: Element | unknown; width?: number }) => (
  <div style={{ width: `${props.width ?? 600}px`, height: "400px" }}>
    {props.children as Element}
  </div>
);

test("zero is a value and nothing is a dash; without rows the head stays", async () => {
  const [shown, setShown] = createSignal(rows);
  const [loading, setLoading] = createSignal(false);
  show(() => (
    <Sized>
      <TolvoDataTable columns={columns} rows={shown()} loading={loading()} emptyMessage="Vide" />
    </Sized>
  ));
  // Read row by row: 0 is written as "0", while the empty string, null and the missing amount each
  // become a dash.
  expect(texts("td")()).toEqual(["Farine", "0", "—", "12.5", "—", "—"]);
  // Without rows the columns are still there, so the table keeps its head and the message stands
  // below it.
  setShown([]);
  await expect.element(head("Libellé")).toBeVisible();
  await expect.element(page.getByText("Vide")).toBeVisible();
  // While loading, the waiting text takes the place of the owner's own message, though "Vide" is
  // still passed.
  setLoading(true);
  await expect.element(page.getByText("Chargement...")).toBeVisible();
});

test("in a narrow table no amount is cut, on no page", async () => {
  // One row for each page. The widest amount, 1234567.89, stands on the last one, so widths taken
  // from the first page alone would be too small for it.
  const ledger = ["12.5", "8.2", "1234567.89"].map((amount, id) => ({
    id,
    label: "Prélèvements à la source",
    amount: Number(amount),
  }));
  // Serves as the page: slice(2, 3) leaves only the third row, while allRows goes on naming all
  // three.
  const [shown, setShown] = createSignal(0);
  show(() => (
    <Sized width={230}>
      <TolvoDataTable
        columns={columns}
        rows={ledger.slice(shown(), shown() + 1)}
        allRows={ledger}
        totalPages={3}
      />
    </Sized>
  ));
  await expect.poll(() => document.querySelector("[data-layout=fixed]")).toBeTruthy();
  // Nothing is polled in this loop. The width has to fit at the moment a page is drawn, not a
  // frame later.
  for (const index of ledger.keys()) {
    setShown(index);
    // Looked up anew in each round, since another row brings another cell.
    const cell = document.querySelector("td[data-align=right]") as HTMLElement;
    // A range measures the text itself. The box of the cell would look the same whether its text
    // fits or not.
    const text = document.createRange();
    text.selectNodeContents(cell);
    // Where it is cut, the text would go on behind the edge.
    const end = cell.getBoundingClientRect().right - 24;
    // The text has to end at least 24 pixels before the right edge of its cell.
    expect(text.getBoundingClientRect().right).toBeLessThanOrEqual(end);
  }
});

test("a total that grows with its rows isn't cut", async () => {
  const sales = [1, 2, 3].map((id) => ({ id, label: "Prestations de conseil", amount: 99_999 }));
  const [shown, setShown] = createSignal(sales.slice(0, 1));
  // With one row the total is 99 999, with three it is 81 times that, 8 099 919. The amounts in
  // the rows keep their five digits, so only the foot needs more room.
  const total = () => formatAmount(shown().length ** 4 * 99_999);
  show(() => (
    <Sized width={250}>
      <TolvoDataTable
        columns={columns}
        rows={shown()}
        totalOf={({ key }) => (key === "amount" ? total() : "Total")}
      />
    </Sized>
  ));
  await expect.poll(() => document.querySelector("[data-layout=fixed]")).toBeTruthy();
  // Changes the rows after the first measure, which knew nothing but the short total.
  setShown(sales);
  const cell = () => document.querySelector("tfoot td[data-align=right]") as HTMLElement;
  // A scrollWidth beyond the clientWidth means that content runs over the cell, so a difference of
  // 0 means nothing is cut.
  await expect.poll(() => cell().scrollWidth - cell().clientWidth).toBe(0);
});

test("a number that is wider than those before it isn't cut", async () => {
  // "LI-1" and "MW-0" have four characters each, but in a proportional font the second is wider.
  // Counting characters wouldn't notice the change.
  const [shown, setShown] = createSignal([{ id: "LI-1", label: "Prestations de conseil" }]);
  const columns = [
    { key: "id", label: "N°", whole: true },
    { key: "label", label: "Libellé", grow: true },
  ];
  show(() => (
    <Sized width={150}>
      <TolvoDataTable columns={columns} rows={shown()} />
    </Sized>
  ));
  await expect.poll(() => document.querySelector("[data-layout=fixed]")).toBeTruthy();
  // The new row goes first, because the lookup below takes the first cell of the first row.
  setShown([{ id: "MW-0", label: "Prestations de conseil" }, ...shown()]);
  const cell = () => document.querySelector("[data-index] > td") as HTMLElement;
  // Waits for the new number first; otherwise the old one, which fits, could pass the check on
  // widths.
  await expect.poll(() => cell().textContent).toBe("MW-0");
  await expect.poll(() => cell().scrollWidth - cell().clientWidth).toBe(0);
});

test("the pointer shows the whole of a text that is cut, and nothing twice", async () => {
  const label = "Prélèvements à la source";
  show(() => (
    <Sized width={230}>
      <TolvoDataTable columns={columns} rows={[{ id: 0, label, amount: 1234567.89 }]} />
    </Sized>
  ));
  await expect.poll(() => document.querySelector("[data-layout=fixed]")).toBeTruthy();
  // The amount is hovered before the label, yet titles are read in the order of cells: the cut
  // label carries its whole text, the amount that fits stays without one.
  await userEvent.hover(page.getByRole("cell", { name: "1234567.89" }));
  await userEvent.hover(page.getByText(label));
  expect([...document.querySelectorAll("td")].map(({ title }) => title)).toEqual([label, ""]);
});

test("what is copied from a table has no marks that keep other programs from reading it", () => {
  // The first row has a label and an amount prepared as the tables write them. The second has a
  // minus sign inside a sentence, which must survive, and one before an amount, which must become
  // a plain hyphen.
  const rows = [
    { label: withHyphens("Immobilisations"), amount: formatAmount(-1234567.5) },
    { label: "Écart −5 % en 2026", amount: "−1\u00a0200,00\u00a0€" },
  ];
  // The label is wrapped in a paragraph, so a block inside a cell must not break the line between
  // label and amount.
  const parted: DataTableColumn<(typeof rows)[number]>[] = [
    { key: "label", label: "Libellé", render: ({ label }) => <p>{label}</p> },
    { key: "amount", label: "Montant" },
  ];
  show(() => (
    <>
      <pre>{"120\n300\t450"}</pre>
      <TolvoDataTable columns={parted} rows={rows} />
    </>
  ));
  // Selects a part of the page and hands copyReadably an event with a DataTransfer of its own. The
  // event is never dispatched, so the result holds only what the function wrote.
  const copied = (part: string) => {
    getSelection()?.selectAllChildren(document.querySelector(part) as Element);
    const clipboardData = new DataTransfer();
    copyReadably(new ClipboardEvent("copy", { clipboardData }));
    return clipboardData.getData("text/plain");
  };
  // Cells are parted by a tab and rows by a line break. Group separators go from the amounts,
  // while "−5 %" stays as it was written.
  expect(copied("tbody")).toBe("Immobilisations\t-1234567,50\nÉcart −5 % en 2026\t-1200,00 €");
  expect(copied("td:last-child")).toBe("-1234567,50");
  // Two numbers are not one: the browser copies them as they stand.
  expect(copied("pre")).toBe("");
});

// Both rules disturb the heads that widths are measured by: one hides them, the other takes them
// out of the table's layout.
test.each(["thead { display: none }", "th { display: flex }"])(
  "columns that a narrow table folds away by %s find their widths once they are back",
  async (fold) => {
    // Starts at 300 pixels, below the 400 of the container query, so the first measure meets the
    // folded table.
    const [width, setWidth] = createSignal(300);
    show(() => (
      <div style={{ "container-type": "inline-size", width: `${width()}px`, height: "400px" }}>
        <style>{`@container (width < 400px) { ${fold} }`}</style>
        <TolvoDataTable columns={columns} rows={[{ id: 0, label: "Farine", amount: 1234567.89 }]} />
      </div>
    ));
    await expect.element(page.getByText("Farine")).toBeVisible();
    // The first measure comes with the frame after the one that shows it.
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
    // Crosses the 400 pixels, after which the rule no longer applies and the heads are laid out as
    // usual.
    setWidth(600);
    await expect.poll(() => document.querySelector("[data-layout=fixed]")).toBeTruthy();
    const cell = document.querySelector("td[data-align=right]") as HTMLElement;
    // Having a fixed layout isn't enough: the amount must fit too, so widths taken while folded
    // can't be kept.
    expect(cell.scrollWidth).toBeLessThanOrEqual(cell.clientWidth);
  },
);

test("a head asks for its order, by pointer and by key; pulling its edge doesn't", async () => {
  // The spy never changes sort or order, so the table stays sorted by amount and each call can be
  // counted by itself.
  const onSort = vi.fn();
  show(() => (
    <Sized>
      <TolvoDataTable
        columns={columns}
        rows={rows}
        sort="amount"
        order="desc"
        onSort={onSort}
        onColumnFilter={() => {}}
      />
    </Sized>
  ));
  await expect.element(head("Montant")).toHaveAttribute("aria-sort", "descending");
  await userEvent.click(page.getByRole("button", { name: "Montant" }));
  // The name must match exactly, as other buttons may hold the same word in theirs.
  (page.getByRole("button", { name: "Libellé", exact: true }).element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}");
  // The table tells the key of the column, not its label and not a direction; which order follows
  // is up to the owner.
  expect(onSort.mock.calls).toEqual([["amount"], ["label"]]);

  const before = widthOf("Libellé");
  // Dropped 60 pixels into the neighbouring head, so the column grows by roughly that much. The
  // check asks for more than 40, which leaves room for where the handle was gripped.
  await userEvent.dragAndDrop(handleOf("Libellé"), head("Montant"), {
    targetPosition: { x: 60, y: 10 },
  });
  await expect.poll(() => widthOf("Libellé")).toBeGreaterThan(before + 40);
  // Still the two calls from before: the press and release of the pull didn't count as a click on
  // the head.
  expect(onSort).toHaveBeenCalledTimes(2);

  // Shift with an arrow narrows the column by keys; two steps must bring it below the width that
  // the pull gave it.
  await userEvent.keyboard("{Shift>}{ArrowLeft}{ArrowLeft}{/Shift}");
  await expect.poll(() => widthOf("Libellé")).toBeLessThan(before + 60);
});

test("two presses on an edge show what was cut, up to half of the table", async () => {
  const [label, setLabel] = createSignal("Coopérative des meuniers");
  // Without grow, no column takes the width that is left, so the label has a width of its own to
  // be narrowed and widened.
  const plain = columns.map((column) => ({ ...column, grow: false }));
  show(() => (
    <Sized>
      <TolvoDataTable columns={plain} rows={[{ id: 0, label: label() }]} onSort={() => {}} />
    </Sized>
  ));
  const isCut = () => {
    const cell = document.querySelector("tbody td") as HTMLElement;
    return cell.scrollWidth > cell.clientWidth;
  };
  (page.getByRole("button", { name: "Libellé", exact: true }).element() as HTMLElement).focus();
  // Twenty steps to the left make the column narrow enough to cut the name, which the next line
  // makes sure of before the edge is pressed.
  await userEvent.keyboard(`{Shift>}${"{ArrowLeft}".repeat(20)}{/Shift}`);
  await expect.poll(isCut).toBe(true);
  await userEvent.dblClick(handleOf("Libellé"));
  await expect.poll(isCut).toBe(false);
  expect(widthOf("Libellé")).toBeLessThan(250);

  setLabel("Coopérative des meuniers et semouliers du Trégor, blé noir et froment");
  await userEvent.dblClick(handleOf("Libellé"));
  // The long label would need more, but the limit is half of the 600 pixels, so the width ends at
  // exactly 300.
  await expect.poll(() => widthOf("Libellé")).toBe(300);
});

test("a row that opens doesn't do what others do, and keys reach them all", async () => {
  const onRowClick = vi.fn();
  const [open, setOpen] = createSignal<ReadonlySet<string>>(new Set());
  const entries = [{ id: 9, label: "Sac de 25 kg", amount: 31 }];
  show(() => (
    <Sized>
      <TolvoDataTable
        columns={columns}
        rows={rows}
        onRowClick={onRowClick}
        expansion={{
          expandedKeys: open(),
          getKey: (row) => `k${row.id}`,
          // Holds one key at most: toggling k0 while it is open empties the set, and another key
          // would replace it. A new set each time is what lets the signal notice.
          onToggle: (key) => setOpen(open().has(key) ? new Set() : new Set([key])),
          // Only the first row has children. The others get an empty list, don't open, and so fall
          // to onRowClick.
          getChildren: (row) => (row.id === 0 ? entries : []),
        }}
      />
    </Sized>
  ));
  await userEvent.click(page.getByText("Farine"));
  await expect.element(page.getByText("Sac de 25 kg")).toBeVisible();
  await expect
    .element(page.getByRole("button", { name: "Détail" }))
    .toHaveAttribute("aria-expanded", "true");
  expect(onRowClick).not.toHaveBeenCalled();

  // Of the rows, the one that Tab can reach has tabindex 0; here it is the first, which was just
  // clicked.
  document.querySelector<HTMLElement>("tr[tabindex='0']")?.focus();
  await userEvent.keyboard("{ }");
  await expect.element(page.getByText("Sac de 25 kg")).not.toBeInTheDocument();
  // From row 0 the arrow leads to row 1, which has no children, so Enter reaches onRowClick there
  // and nowhere before.
  await userEvent.keyboard("{ArrowDown}{Enter}");
  expect(onRowClick).toHaveBeenCalledExactlyOnceWith(rows[1]);
});

test("arrows go from row to row by what can be done in them, past those without", async () => {
  const withMenus = [
    ...columns,
    {
      key: "menu",
      label: "",
      // The middle row has no button, so the arrow from "Menu 0" has to land on "Menu 2".
      render: ({ id }: Row) =>
        id === 1 ? null : <button type="button" aria-haspopup="menu" aria-label={`Menu ${id}`} />,
    },
  ];
  show(() => <TolvoDataTable columns={withMenus} rows={rows} />);
  (page.getByRole("button", { name: "Menu 0" }).element() as HTMLElement).focus();
  await userEvent.keyboard("{ArrowDown}");
  await expect.element(page.getByRole("button", { name: "Menu 2" })).toHaveFocus();
  await userEvent.keyboard("{ArrowUp}");
  await expect.element(page.getByRole("button", { name: "Menu 0" })).toHaveFocus();
});

test("who comes to a row by keys, past the last head of a wide table, reads it from its beginning", async () => {
  // Four columns without filters give four stops for Tab, all wider together than the 150 pixels
  // around them.
  const wide = ["Échéance", "Montant", "Reste", "Retard"].map((label) => ({ key: label, label }));
  const host = show(() => (
    <div style={{ width: "150px" }}>
      <TolvoDataTable columns={wide} rows={rows} onSort={vi.fn()} onRowClick={vi.fn()} />
    </div>
  ));
  const scroller = host.querySelector(".tolvo-table-scroll");
  await userEvent.keyboard("{Tab>4/}");
  // The browser scrolled sideways to show the focused head. Without this check the final 0 would
  // prove nothing.
  expect(scroller?.scrollLeft).toBeGreaterThan(0);
  await userEvent.keyboard("{Tab}");
  expect(document.activeElement?.localName).toBe("tr");
  expect(scroller?.scrollLeft).toBe(0);
});

test("the wheel over a table that has nothing to scroll moves what is around it", async () => {
  show(() => (
    <div data-testid="view" style={{ height: "200px", overflow: "auto" }}>
      <TolvoDataTable columns={columns} rows={rows} />
      <div style={{ height: "600px" }} />
    </div>
  ));
  // The wheel turns over a cell, and the outer view must move: the table's own scroller may not
  // swallow it.
  await userEvent.wheel(page.getByText("Farine"), { delta: { y: 100 } });
  await expect.poll(() => page.getByTestId("view").element().scrollTop).toBeGreaterThan(0);
});

test("a table that is too wide shows its amount before its texts have all the room they want", async () => {
  const open = Array.from({ length: 4 }, (_, id) => ({
    id,
    client: "Mairie de Saint-Aubin-du-Cormier",
    state: "En retard",
    amount: 1540.33,
    due: "2026-01-31",
    note: "Relancer par téléphone avant la fin du mois",
  }));
  // Two growing text columns and six columns in all ask for more than 460 pixels, and the amount
  // stands fourth.
  const wide: DataTableColumn<(typeof open)[number]>[] = [
    { key: "client", label: "Client", grow: true },
    { key: "state", label: "Statut", tag: true },
    { key: "due", label: "Échéance" },
    { key: "amount", label: "Montant restant dû", align: "right" },
    { key: "note", label: "Note", grow: true },
    { key: "id", label: "Total", align: "right" },
  ];
  show(() => (
    <Sized width={460}>
      <TolvoDataTable columns={wide} rows={open} />
    </Sized>
  ));
  await expect.poll(() => document.querySelector("[data-layout=fixed]")).toBeTruthy();
  const table = document.querySelector(".tolvo-table-scroll") as HTMLElement;
  // Makes sure that the table really is too wide, as otherwise the amount would be in sight
  // anyway.
  expect(table.scrollWidth).toBeGreaterThan(table.clientWidth);
  const amount = head("Montant restant dû").element().getBoundingClientRect();
  expect(amount.right).toBeLessThanOrEqual(table.getBoundingClientRect().right);
});

test("pages turn to both sides as far as there are any", async () => {
  // Pages count from 0, so 5 is shown as 6/7, and one step on is the last page.
  const [current, setCurrent] = createSignal(5);
  show(() => (
    <Sized>
      <TolvoDataTable
        columns={columns}
        rows={rows}
        page={current()}
        totalPages={7}
        onPageChange={setCurrent}
      />
    </Sized>
  ));
  const next = page.getByRole("button", { name: "Page suivante" });
  await userEvent.click(next);
  await expect.element(page.getByText("7/7")).toBeVisible();
  await expect.element(next).toBeDisabled();
  await userEvent.click(page.getByRole("button", { name: "Page précédente" }));
  expect(current()).toBe(5);
});

test("a long table draws what is in view, at its place, and starts over with another order", async () => {
  const many = Array.from({ length: 5000 }, (_, id) => ({ id, label: `Ligne ${id}`, amount: id }));
  const [order, setOrder] = createSignal<"asc" | "desc">("asc");
  show(() => (
    <Sized>
      <TolvoDataTable columns={columns} rows={many} sort="amount" order={order()} />
    </Sized>
  ));
  const scroller = document.querySelector(".tolvo-table-scroll") as HTMLElement;
  const first = document.querySelector("tr[data-index]") as HTMLElement;
  // Where the first row stands before scrolling. After moving by 3000 row heights, row 3000 must
  // stand there, to within half a pixel, though most rows above it were never drawn.
  const top = first.getBoundingClientRect().top;
  const height = first.getBoundingClientRect().height;
  scroller.scrollTop = 3000 * height;
  const row = page.getByText("Ligne 3000", { exact: true });
  await expect.element(row).toBeVisible();
  expect(row.element().getBoundingClientRect().top).toBeCloseTo(top, 0);
  // Row 3000 counted from 0 is the 3001st, and the head takes number 1, which makes 3002.
  expect(row.element().closest("tr")?.ariaRowIndex).toBe("3002");
  expect(document.querySelectorAll("tr[data-index]").length).toBeLessThan(60);

  // The rows themselves are not turned round, so seeing "Ligne 0" again shows that the table
  // scrolled back to its top.
  setOrder("desc");
  await expect.element(page.getByText("Ligne 0", { exact: true })).toBeVisible();
});
