/*
 * Drives popovers in a browser and checks which panels stay open and where the focus lands after
 * presses, focus moves, Tab and Escape. The tests mount their markup through `show`, act on it as
 * a user would, and mostly compare the titles of the expanded panels with an expected list.
 * Nesting matters throughout: a panel, menu or dialog opened from another one decides who closes
 * first.
 */
import { createSignal, type ParentProps } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { DialogProvider, useDialog } from "../dialog/stack";
import { DropdownMenu } from "../menu/menus";
import { show } from "../testing";
import { Popover } from "./popover";

/**
 * Reads `data-expanded`, so a panel that is still in the page during its exit no longer counts. A
 * panel without a title would show up as undefined.
 */
const panels = () =>
  [...document.querySelectorAll('[data-component="popover-content"][data-expanded]')].map(
    (panel) => panel.querySelector('[data-slot="popover-title"]')?.textContent,
  );
/**
 * Polls, because panels open and close after the action has returned. Called without titles, it
 * expects no open panel.
 */
const areOpen = (...titles: string[]) => expect.poll(panels).toEqual(titles);
/**
 * Without `exact`, the name "C" would also match the "Close" button in a panel's header.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });

/**
 * The name "A" gives the trigger "A", the title "Panneau A" and the field "Champ A". Children are
 * drawn in the panel's body, so a nested `Named` has its trigger inside the outer panel, and that
 * link makes it count as inside.
 */
function Named(props: ParentProps<{ name: string }>) {
  return (
    <Popover triggerAs="button" trigger={props.name} title={`Panneau ${props.name}`}>
      <input aria-label={`Champ ${props.name}`} />
      {props.children}
    </Popover>
  );
}

test("nested panels count as inside; a press closes only what it is outside of", async () => {
  show(() => (
    <>
      <Named name="A">
        <Named name="B">
          <Named name="C" />
        </Named>
      </Named>
      <button type="button">Ailleurs</button>
    </>
  ));
  await userEvent.click(button("A"));
  await userEvent.click(button("B"));
  await userEvent.click(button("C"));
  await areOpen("Panneau A", "Panneau B", "Panneau C");

  // C's trigger lies in B and B's trigger in A, so this press is inside for the whole chain,
  // although the panels are separate portals.
  await userEvent.click(page.getByLabelText("Champ C"));
  await areOpen("Panneau A", "Panneau B", "Panneau C");
  // Focus set by script fires `focusin` without a press. The field lies in A but outside B and C,
  // so those two close.
  (page.getByLabelText("Champ A").element() as HTMLElement).focus();
  await areOpen("Panneau A");

  // A panel closed from outside must not pull the focus back to its trigger.
  (button("Ailleurs").element() as HTMLElement).focus();
  await areOpen();
  await expect.element(button("Ailleurs")).toHaveFocus();
});

test("a press in an embedded page closes a panel beside it, and none that holds it", async () => {
  const frame = (title: string) => <iframe title={title} srcdoc="<p>Facture</p>" />;
  show(() => (
    <>
      <Named name="A">{frame("Dedans")}</Named>
      {frame("Ailleurs")}
    </>
  ));
  await userEvent.click(button("A"));
  // The page gets no `pointerdown` for a press in a frame. It notices the window's blur and then
  // looks at which frame has become the active element.
  await userEvent.click(page.getByTitle("Dedans"));
  await areOpen("Panneau A");
  // Brings the focus back to the page first: a window that is already blurred would not fire blur
  // again for the second frame.
  await userEvent.click(page.getByLabelText("Champ A"));
  await userEvent.click(page.getByTitle("Ailleurs"));
  await areOpen();
});

test("Tab leaves a panel as if it stood behind its trigger", async () => {
  show(() => (
    <>
      <Named name="A" />
      <button type="button">Suivant</button>
      <button type="button">Dernier</button>
    </>
  ));
  await userEvent.click(button("A"));
  // The panel takes the focus in an animation frame after opening. A Tab sent before that would
  // start from the trigger.
  await expect.element(page.getByLabelText("Champ A")).toHaveFocus();
  // The field is the panel's last control, so the focus is put on the trigger and the browser's
  // own Tab step carries it on to "Suivant". Arriving there is outside the panel, which closes it.
  await userEvent.tab();
  await expect.element(button("Suivant")).toHaveFocus();
  await areOpen();

  await userEvent.click(button("A"));
  await expect.element(page.getByLabelText("Champ A")).toHaveFocus();
  // The close button precedes the field in the panel. The next Shift+Tab starts from the first
  // control and stops at the trigger, since the default step is prevented there.
  await userEvent.tab({ shift: true });
  await expect.element(button("Close")).toHaveFocus();
  await userEvent.tab({ shift: true });
  await expect.element(button("A")).toHaveFocus();
});

test("Escape closes all popovers at once and gives the focus back", async () => {
  const onPageKey = vi.fn();
  document.addEventListener("keydown", onPageKey);
  show(() => (
    <Named name="A">
      <Named name="B" />
    </Named>
  ));
  await userEvent.click(button("A"));
  await userEvent.click(button("B"));
  await areOpen("Panneau A", "Panneau B");

  onPageKey.mockClear();
  // Both panels listen on the window in the capture phase. Stopping propagation there keeps the
  // key from the document's listener, but not from the other panel's.
  await userEvent.keyboard("{Escape}");
  document.removeEventListener("keydown", onPageKey);
  await areOpen();
  expect(onPageKey).not.toHaveBeenCalled();
  await expect.element(button("A")).toHaveFocus();
});

test("a panel higher than the window scrolls within it", async () => {
  show(() => (
    <Popover defaultOpen trigger="Colonnes">
      <div style={{ height: "3000px" }}>Toutes les colonnes</div>
    </Popover>
  ));
  const panel = () => document.querySelector('[data-component="popover-content"]');
  await expect
    .poll(() => panel()?.getBoundingClientRect().bottom)
    .toBeLessThanOrEqual(window.innerHeight);
  // The content keeps its full height, so the panel fits by scrolling and not by squeezing its
  // child.
  expect(panel()?.scrollHeight).toBeGreaterThan(3000);
});

test("a press beside an open menu closes that menu alone", async () => {
  show(() => (
    <Named name="A">
      <DropdownMenu>
        <DropdownMenu.Trigger>Menu</DropdownMenu.Trigger>
        <DropdownMenu.Portal>
          <DropdownMenu.Content>
            <DropdownMenu.Item>Supprimer</DropdownMenu.Item>
          </DropdownMenu.Content>
        </DropdownMenu.Portal>
      </DropdownMenu>
    </Named>
  ));
  await userEvent.click(button("A"));
  await userEvent.click(button("Menu"));
  const item = page.getByRole("menuitem", { name: "Supprimer" });
  await expect.element(item).toBeVisible();
  // An open menu lets no press through to what is beside it, so `force` skips the wait for a
  // clickable target. The press lands on the bare page, which A ignores while a menu opened from
  // inside it is open.
  await userEvent.click(page.getByText("Panneau A"), { force: true });
  await expect.element(item).not.toBeInTheDocument();
  await areOpen("Panneau A");
});

test("a controlled popover asks its owner, and stays open if that does nothing", async () => {
  const onOpenChange = vi.fn();
  const [isOpen, setOpen] = createSignal(false);
  show(() => (
    <Popover
      triggerAs="button"
      trigger="Filtrer"
      title="Filtre"
      open={isOpen()}
      onOpenChange={onOpenChange}
    />
  ));
  await userEvent.click(button("Filtrer"));
  expect(onOpenChange).toHaveBeenLastCalledWith(true);
  await areOpen();

  setOpen(true);
  await areOpen("Filtre");
  await userEvent.click(button("Close"));
  await userEvent.keyboard("{Escape}");
  // The mock never changes `isOpen`, so the panel follows `setOpen` alone. That call adds no entry
  // here: the three come from the trigger, the close button and Escape.
  expect(onOpenChange.mock.calls).toEqual([[true], [false], [false]]);
  await areOpen("Filtre");
});

test("from a dialog: reachable and in front, and Escape goes from the inside out", async () => {
  let dialog: ReturnType<typeof useDialog> | undefined;
  const { Content } = await import("@kobalte/core/dialog");
  const Screen = () => {
    dialog = useDialog();
    return null;
  };
  show(() => (
    <DialogProvider>
      <Screen />
    </DialogProvider>
  ));
  const open = (text: string) => (
    <Content style={{ width: "500px", height: "400px", "pointer-events": "auto" }}>
      {text}
      <Named name="A">
        <DropdownMenu>
          <DropdownMenu.Trigger>Menu</DropdownMenu.Trigger>
          <DropdownMenu.Portal>
            <DropdownMenu.Content>
              <DropdownMenu.Item>Supprimer</DropdownMenu.Item>
            </DropdownMenu.Content>
          </DropdownMenu.Portal>
        </DropdownMenu>
      </Named>
    </Content>
  );
  await dialog?.show(() => "below");
  await dialog?.push(() => open("top"));

  await userEvent.click(button("A"));
  await userEvent.click(button("Menu"));
  const item = page.getByRole("menuitem", { name: "Supprimer" });
  await expect.element(item).toBeVisible();
  await areOpen("Panneau A");

  // The popover leaves this Escape to the open menu. The second one closes the panel and goes no
  // further, so the dialog reacts only to the third.
  await userEvent.keyboard("{Escape}");
  await expect.element(item).not.toBeInTheDocument();
  await areOpen("Panneau A");
  await userEvent.keyboard("{Escape}");
  await areOpen();
  expect(page.getByText("top").query()).not.toBeNull();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByText("top")).not.toBeInTheDocument();
});
