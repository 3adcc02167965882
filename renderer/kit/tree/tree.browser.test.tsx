/*
 * Runs the tree in a real browser with a small sample that keeps its own state: an open flag, a
 * list of views and the rename under way. Each test acts through keys, clicks or raw events and
 * then checks where the focus is, as most of what can break lies between a row being redrawn and
 * the focus being put back. The samples with 3000 files also check that few rows are in the
 * document at a time.
 */
import { createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { DropdownMenu } from "../menu/menus";
import { show } from "../testing";
import type { TreeRow } from "./rows";
import { Tree } from "./tree";

const item = (name: string) => page.getByRole("treeitem", { name, exact: true });
/**
 * Counts the elements in the document, not the rows handed to the tree.
 */
const drawn = () => document.querySelectorAll('[role="treeitem"]').length;

/** A folder, and views with a menu that renames and deletes them. */
function Sample(props: { files?: number; onPress?: (id: string) => void }) {
  const [isOpen, setOpen] = createSignal(false);
  const [views, setViews] = createSignal(["Marge", "Trésorerie", "Ventes"]);
  // The view being renamed with the text typed so far, or undefined while none is.
  const [edited, setEdited] = createSignal<{ view: string; text: string }>();

  const files = () =>
    Array.from({ length: props.files ?? 2 }, (_, index): TreeRow => {
      const id = `Facture ${index}`;
      return { id, level: 1, label: id, onPress: () => props.onPress?.(id) };
    });
  // The name is also the id, so a rename looks to the tree like one row going away and another
  // coming in its place.
  const viewRow = (view: string): TreeRow => ({
    id: view,
    level: 0,
    label: view,
    menu: () => (
      <>
        <DropdownMenu.Item onSelect={() => setEdited({ view, text: view })}>
          Renommer
        </DropdownMenu.Item>
        <DropdownMenu.Item onSelect={() => setViews(views().filter((other) => other !== view))}>
          Supprimer
        </DropdownMenu.Item>
      </>
    ),
    editor:
      edited()?.view === view
        ? {
            value: edited()?.text ?? "",
            onInput: (text) => setEdited({ view, text }),
            onSave() {
              // The list has to be changed before the edit is cleared, because the new name is
              // read from it.
              setViews(views().map((other) => (other === view ? (edited()?.text ?? "") : other)));
              setEdited(undefined);
            },
            onCancel: () => setEdited(undefined),
          }
        : undefined,
  });
  // Without files given there is no count, and the row is named just "Pièces"; with 3000 its name
  // is "Pièces 3,000".
  const folder = (): TreeRow => ({
    id: "folder",
    level: 0,
    label: "Pièces",
    count: props.files,
    isOpen: isOpen(),
    onPress: () => setOpen(!isOpen()),
  });
  return (
    <div style={{ height: "400px", overflow: "auto" }}>
      <Tree
        aria-label="Société"
        rows={[folder(), ...(isOpen() ? files() : []), ...views().map(viewRow)]}
      />
    </div>
  );
}

test("one stop of the Tab key; arrows, letters and Enter reach and open every row", async () => {
  const onPress = vi.fn();
  show(() => <Sample onPress={onPress} />);
  await userEvent.tab();
  await expect.element(item("Pièces")).toHaveFocus();
  // The first arrow opens the folder, the second goes in to "Facture 0" and the third down to
  // "Facture 1", which is second among its siblings.
  await userEvent.keyboard("{ArrowRight}{ArrowRight}{ArrowDown}{Enter}");
  expect(onPress).toHaveBeenCalledExactlyOnceWith("Facture 1");
  await expect.element(item("Facture 1")).toHaveAttribute("aria-posinset", "2");

  // Plain letters find the accented name.
  await userEvent.keyboard("tre");
  await expect.element(item("Trésorerie")).toHaveFocus();
  await userEvent.tab();
  expect(document.activeElement).toBe(document.body);
});

test("thousands of rows open at once, and End reaches the last of them", async () => {
  show(() => <Sample files={3000} />);
  await userEvent.click(item("Pièces 3,000"));
  // The list now has 3004 rows: the folder, 3000 files and three views.
  expect(drawn()).toBeLessThan(100);

  // End lands on "Ventes"; three steps up pass "Trésorerie" and "Marge" and reach the last file.
  await userEvent.keyboard("{End}{ArrowUp}{ArrowUp}{ArrowUp}");
  await expect.element(item("Facture 2999")).toHaveFocus();
  await expect.element(item("Facture 2990")).toBeVisible();
  expect(drawn()).toBeLessThan(100);
});

test("keys that come before the rows around them are drawn keep the focus", async () => {
  show(() => <Sample files={3000} />);
  await userEvent.click(item("Pièces 3,000"));
  for (const key of ["End", "ArrowUp", "ArrowUp", "ArrowUp"]) {
    // Sent without waiting in between, so the next key comes before scrolling has led to a new
    // range. Each goes to whatever has the focus by then.
    document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  }
  await expect.element(item("Facture 2990")).toBeVisible();
  await expect.element(item("Facture 2999")).toHaveFocus();
});

test("a row is renamed in place by keyboard alone, and keeps the focus", async () => {
  show(() => <Sample />);
  await userEvent.tab();
  await userEvent.keyboard("m");
  await expect.element(item("Marge")).toHaveFocus();
  // A bare event stands in for the menu key. It must bubble to the element around the row, and be
  // cancelable like a real one.
  item("Marge")
    .element()
    .dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, cancelable: true }));
  await userEvent.click(page.getByRole("menuitem", { name: "Renommer" }));
  await expect.element(page.getByRole("textbox")).toHaveFocus();
  // The field selects its text when it appears, so the typing replaces "Marge" instead of adding
  // to it.
  await userEvent.keyboard("Marge brute{Enter}");
  await expect.element(item("Marge brute")).toBeVisible();
  // Polled, since the focus comes back a little after the row is redrawn.
  await expect.poll(() => document.activeElement?.textContent).toBe("Marge brute");
});

test("after a row was deleted the focus is on the next, and other rows can still be renamed", async () => {
  show(() => <Sample />);
  const choose = async (name: string, choice: string) => {
    await userEvent.hover(item(name));
    await userEvent.click(item(name), { button: "right" });
    await userEvent.click(page.getByRole("menuitem", { name: choice }));
  };
  await userEvent.click(item("Marge"));
  await choose("Marge", "Supprimer");
  // "Marge" was at index 1, and after the deletion "Trésorerie" is there.
  await expect.element(item("Trésorerie")).toHaveFocus();

  await choose("Ventes", "Renommer");
  await expect.element(page.getByRole("textbox")).toHaveFocus();
  // Escape drops the typed text, so the row is found under its old name.
  await userEvent.keyboard("Autre{Escape}");
  await expect.element(item("Ventes")).toHaveFocus();
});
