/*
 * Drives the list in a real browser, with keys, clicks and scrolling, and reads the outcome from
 * the page. Each test draws the same small chart of accounts through one wrapper and overrides
 * only what it is about. Promises that a test settles by hand fix the moment at which results
 * arrive, so that states in between can be checked.
 */
import { createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../testing";
import { List, type ListProps } from "./list";

interface Account {
  code: string;
  label: string;
  kind: string;
}

const account = (code: string, label: string, kind = ""): Account => ({ code, label, kind });
/**
 * The tests refer to these by index, so their order counts.
 */
const accounts = [
  account("401000", "Fournisseurs", "Tiers"),
  account("411000", "Clients", "Tiers"),
  account("606400", "Fournitures administratives", "Charges"),
  account("622600", "Honoraires", "Charges"),
];

/**
 * The given props come last, so a test can replace any default, even the search field. The fixed
 * height makes a long list scroll instead of growing.
 */
function Accounts(props: Partial<ListProps<Account>>) {
  return (
    <div style={{ height: "240px", display: "flex" }}>
      <List
        items={accounts}
        key={({ code }) => code}
        filterKeys={["code", "label"]}
        search={{ placeholder: "Rechercher un compte", autofocus: true }}
        {...props}
      >
        {({ code, label }) => `${code} ${label}`}
      </List>
    </div>
  );
}

/**
 * A promise settled from outside. Its executor runs at once, so resolve is already the real one
 * when this returns.
 */
function later<Value>() {
  let resolve = (_value: Value) => {};
  const promise = new Promise<Value>((settle) => {
    resolve = settle;
  });
  return { promise, resolve: (value: Value) => resolve(value) };
}

const rows = () =>
  [...document.querySelectorAll('[data-slot="list-item"]')].map((row) => row.textContent);
/**
 * Undefined when no row is active.
 */
const active = () => document.querySelector('[data-active="true"]')?.getAttribute("data-key");
const field = () => page.getByPlaceholder("Rechercher un compte");

test("Enter before the results are there takes the first of them, and none of the text before", async () => {
  const onSelect = vi.fn();
  const found = later<Account[]>();
  // Only the empty text is answered at once; "hono" stays pending until the test resolves it.
  const items = (text: string) => (text ? found.promise : accounts);
  show(() => <Accounts items={items} onSelect={onSelect} />);
  await userEvent.click(field());
  await userEvent.keyboard("hono{Enter}");
  // The key is remembered while the results load, so nothing is chosen yet.
  expect(onSelect).not.toHaveBeenCalled();
  // All four accounts come back and the list itself narrows them to Honoraires, hence index 0
  // below and not 3.
  found.resolve(accounts);
  await expect.poll(() => onSelect.mock.calls).toEqual([[accounts[3], 0]]);
});

test("typing narrows the list, arrows move through it, Enter and clicks choose", async () => {
  const onSelect = vi.fn();
  show(() => <Accounts groupBy={({ kind }) => kind} onSelect={onSelect} />);
  await userEvent.click(field());
  expect(active()).toBe("401000");

  await userEvent.keyboard("{ArrowUp}");
  // Moving up from the first row wraps around: (0 - 1 + 4) % 4 = 3.
  expect(active()).toBe("622600");
  // The second one comes with Caps Lock on.
  await userEvent.keyboard("{Control>}nN{/Control}{ArrowDown}");
  // Three steps down from index 3 pass 0 and 1 and end at 2.
  expect(active()).toBe("606400");
  await expect.element(field()).toHaveAttribute("aria-activedescendant");
  await userEvent.keyboard("{Enter}");
  expect(onSelect).toHaveBeenLastCalledWith(accounts[2], 2);

  // The text is trimmed before it filters, so a lone space keeps all rows and " four" searches
  // "four".
  await userEvent.keyboard(" ");
  expect(rows()).toHaveLength(4);
  await userEvent.keyboard("four");
  expect(rows()).toEqual(["401000 Fournisseurs", "606400 Fournitures administratives"]);
  await userEvent.click(page.getByRole("option", { name: "606400" }));
  expect(onSelect).toHaveBeenLastCalledWith(accounts[2], 0);

  await userEvent.click(page.getByRole("button", { name: "Clear filter" }));
  expect(rows()).toHaveLength(4);
  // Clicking the button takes the focus away from the field, so it has to be given back.
  await expect.element(field()).toHaveFocus();
});

test("a caller that holds the filter text leaves the caret where the user types", async () => {
  const [filter, setFilter] = createSignal("clts");
  show(() => <Accounts filter={filter()} onFilter={setFilter} />);
  await userEvent.click(field());
  const input = field().element() as HTMLInputElement;
  // The caret stands in "cl|ts". If it jumped to the end after the first letter, the result would
  // be "clitsen".
  input.setSelectionRange(2, 2);
  await userEvent.keyboard("ien");
  expect(input.value).toBe("clients");
  expect(filter()).toBe("clients");
});

test("says why it is empty, and keeps what it has while it loads", async () => {
  const [first, second] = [later<Account[]>(), later<Account[]>()];
  const host = show(() => (
    <Accounts items={(text) => (text ? second.promise : first.promise)} skipFilter={() => true} />
  ));
  expect(host.textContent).toBe("Loading");
  first.resolve(accounts);
  await expect.poll(rows).toHaveLength(4);

  await userEvent.type(field(), "xyz");
  // The results for "xyz" are still pending, so the earlier rows stay.
  expect(rows()).toHaveLength(4);
  second.resolve([]);
  await expect.poll(() => host.textContent).toBe('No results for "xyz"');
});

test("marks the very item that is chosen, and offers a row for a new one", () => {
  // The same key in another object: the chosen mark goes by identity, not by key.
  const copy = { ...account("622600", "Honoraires") };
  const [current, setCurrent] = createSignal(accounts[3]);
  const host = show(() => (
    <Accounts current={current()} add={{ render: () => "Nouveau compte" }} divider />
  ));
  const selected = () => host.querySelectorAll('[data-selected="true"]').length;
  expect(selected()).toBe(1);
  // Four dividers for four items, because the added row follows the last one; without it there
  // would be three.
  expect(host.querySelectorAll('[data-slot="list-item-divider"]')).toHaveLength(4);
  setCurrent(copy);
  expect(selected()).toBe(0);
  expect(host.textContent).toContain("Nouveau compte");
});

test("without a search field the focus moves along the rows", async () => {
  const onSelect = vi.fn();
  show(() => <Accounts search={false} onSelect={onSelect} noInitialSelection />);
  // No row is active at first, yet the first one can be reached with Tab.
  expect(active()).toBeUndefined();
  await userEvent.tab();
  // The first arrow goes from no row to the first, the second to 411000.
  await userEvent.keyboard("{ArrowDown}{ArrowDown}");
  await expect.element(page.getByRole("option", { name: "411000" })).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  // Enter on a focused button would also click it; exactly one call shows that this default is
  // prevented.
  expect(onSelect).toHaveBeenCalledExactlyOnceWith(accounts[1], 1);
});

test("of 5,000 rows only those near the visible part exist, and all can be reached", async () => {
  const many = Array.from({ length: 5_000 }, (_, index) =>
    account(String(400_000 + index), index % 2 ? "Fournisseur" : "Client", `Classe ${index % 7}`),
  );
  show(() => <Accounts items={many} groupBy={({ kind }) => kind} />);
  const scroller = page.getByRole("listbox").element();
  // Rows far from the visible part are replaced by blocks of empty height.
  expect(rows().length).toBeLessThan(200);
  // The empty blocks must keep their height, or the scrollbar would not reflect the whole list.
  expect(scroller.scrollHeight).toBeGreaterThan(5_000 * 30);

  await userEvent.click(field());
  await userEvent.keyboard("{ArrowUp}");
  // The seven groups follow their first items, so the last row is the highest index with remainder
  // 6 by 7: 4997, not 4999.
  const last = page.getByRole("option", { name: "404997" });
  await expect.element(last).toBeInViewport();

  scroller.scrollTop = scroller.scrollHeight / 2;
  await expect
    .poll(() => {
      // Looks at what is really drawn in the middle of the view after a jump, where an undrawn
      // block would yield no row.
      const { left, top, height } = scroller.getBoundingClientRect();
      return document.elementFromPoint(left + 20, top + height / 2)?.getAttribute("data-slot");
    })
    .toBe("list-item");
});
