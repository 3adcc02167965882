/*
 * Drives notices in a real browser through `showToast`, as page code does, and reads back what a
 * user or a screen reader gets. A fresh dialog provider with one toast region is mounted before
 * each test, while the toaster itself is shared by the whole module. Where a notice has to enter
 * or leave, the assertions poll, and the `toasts` locator then also demands that a single notice
 * is left.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { Dialog } from "../dialog/dialog";
import { DialogProvider, useDialog } from "../dialog/stack";
import { DropdownMenu } from "../menu/menus";
import { show } from "../testing";
import { showToast, Toast, toaster } from "./toast";

/**
 * Assigned whenever `Page` renders, so that a test outside the component tree can use the handle
 * of its own mount.
 */
let dialog: ReturnType<typeof useDialog>;

function Page() {
  dialog = useDialog();
  return <Toast.Region />;
}

beforeEach(() => {
  show(() => (
    <DialogProvider>
      <Page />
    </DialogProvider>
  ));
  // Vitest runs a function returned here after the test. Without it, persistent notices would stay
  // in the shared toaster and turn up in the next test.
  return () => toaster.clear();
});

const toasts = page.getByRole("status");
/**
 * Lists the slots in document order, nested ones included.
 */
const slots = () =>
  Array.from(
    document.querySelectorAll<HTMLElement>("[data-component=toast] [data-slot]"),
    ({ dataset }) => dataset.slot,
  );

test("a bare text is the description of a plain toast", async () => {
  showToast("Copie enregistrée");

  await expect.element(toasts).toHaveTextContent("Copie enregistrée");
  await expect.element(toasts).toHaveAttribute("data-variant", "default");
  // No title, icon or action slot: a string fills the description alone, and the default variant
  // has no icon. The last entry is the drawing inside the close button.
  expect(slots()).toEqual(["toast-content", "toast-description", "toast-close-button", "icon-svg"]);
});

test("an action does its work and ends its toast alone, without waiting for that work", async () => {
  // This promise never settles, so a toast that waited for it would never leave.
  const install = vi.fn(() => new Promise<void>(() => {}));
  showToast({
    title: "Mise à jour",
    persistent: true,
    actions: [
      { label: "Installer", onClick: install },
      { label: "Plus tard", onClick: "dismiss" },
    ],
  });
  // An empty list of actions draws no action slot. This notice has to outlive the other one.
  const id = showToast({ title: "Préparation", persistent: true, actions: [] });

  // The second click can land while the toast is still leaving; `isTaken` in the button swallows
  // it, hence the single call below.
  await userEvent.dblClick(page.getByRole("button", { name: "Installer" }));
  await expect.element(toasts).toHaveTextContent("Préparation");
  expect(install).toHaveBeenCalledOnce();

  toaster.dismiss(id);
  await expect.element(toasts).not.toBeInTheDocument();
});

test("a key leads to what a notice offers, and nowhere without one", async () => {
  show(() => <button type="button">Facture</button>);
  await userEvent.tab();
  // The shortcut focuses the empty list. `goToAction` finds no button there and hands the focus
  // back to where it came from.
  await userEvent.keyboard("{Alt>}t{/Alt}");
  await expect.element(page.getByRole("button", { name: "Facture" })).toHaveFocus();

  showToast({ title: "Supprimé", actions: [{ label: "Annuler", onClick: () => {} }] });
  const undo = page.getByRole("button", { name: "Annuler" });
  await expect.element(undo).toBeVisible();
  await userEvent.keyboard("{Alt>}t{/Alt}");
  // The actions stand before the close button in the document, so the first button found in the
  // list is this one.
  await expect.element(undo).toHaveFocus();
});

test("toasts end by themselves unless persistent, also after one was closed by hand", async () => {
  showToast({ title: "À fermer", persistent: true });
  // Still there when the mouse comes: the control kit forgets a notice that it meets in its last millisecond.
  showToast({ title: "Bref", duration: 1_500 });
  showToast({ title: "Durable", persistent: true });

  await userEvent.click(page.getByRole("button", { name: "Dismiss" }).first());
  // The control kit holds the countdowns while the pointer is over the notices, so it has to move
  // away before `Bref` can run out.
  await userEvent.hover(document.body, { position: { x: 1, y: 1 } });
  await expect.element(toasts).toHaveTextContent(/^Durable$/);
});

test("the same refusal again takes the place of the first, and comes back once that is gone", async () => {
  const refuse = () =>
    showToast({ title: "Erreur", description: "IBAN invalide.", variant: "error" });
  // The three calls agree in variant, title and description. The first one records its id under
  // these words; the other two find it and update that notice.
  for (let time = 0; time < 3; time += 1) refuse();
  // Another description makes another key, so this one stands beside the first.
  showToast({ title: "Erreur", description: "Base arrêtée", variant: "error" });
  await expect.element(page.getByText("Base arrêtée")).toBeVisible();
  expect(page.getByText("IBAN invalide.").elements()).toHaveLength(1);

  await userEvent.click(page.getByRole("button", { name: "Dismiss" }).first());
  await expect.element(page.getByText("IBAN invalide.")).not.toBeInTheDocument();
  // When the notice left, its cleanup took the words out of the map. Otherwise this call would
  // update an id that no longer shows anything.
  refuse();
  await expect.element(page.getByText("IBAN invalide.")).toBeVisible();
});

test("lasting toasts hide no error, and only errors interrupt a screen reader", async () => {
  // Eight lasting notices and one error make nine, below the limit of 20, so the error does not
  // have to queue.
  for (let index = 0; index < 8; index += 1)
    showToast({ title: `Import ${index}`, persistent: true });
  showToast({ title: "Échec", variant: "error" });

  await expect.element(page.getByText("Échec")).toBeInViewport();
  const loud = [...document.querySelectorAll('[data-component="toast"][aria-live="assertive"]')];
  // The close button adds no text, since its name is only an `aria-label`.
  expect(loud.map(({ textContent }) => textContent)).toEqual(["Échec"]);
});

test("toasts work above an open dialog, which stays open", async () => {
  await dialog.show(() => <Dialog title="Choisir un compte" />);
  showToast({ title: "Erreur", persistent: true });

  await userEvent.click(page.getByRole("button", { name: "Dismiss" }));
  await expect.element(toasts).not.toBeInTheDocument();
  // To the dialog, a press on the notice is a press outside itself, which would commonly close it.
  expect(dialog.active).toBeDefined();
  dialog.close();
});

test("a success makes way for the pointer that wants what lies below it", async () => {
  const press = vi.fn();
  show(() => (
    <button type="button" style="position: fixed; inset: 0" onClick={press}>
      Suivant
    </button>
  ));
  // A minute is far longer than the test, so if the notice goes, the pointer made it go.
  showToast({ title: "Rapprochement créé", variant: "success", duration: 60_000 });
  await expect.element(toasts).toBeVisible();
  const { x, y } = toasts.element().getBoundingClientRect();
  // A point 20 px inside the notice's corner. The hover and the later click both use it, first on
  // the notice, then on the button beneath.
  const position = { x: x + 20, y: y + 20 };

  // `force` skips the check that the body itself receives the pointer here, as the notice covers
  // it.
  await userEvent.hover(document.body, { position, force: true });
  await expect.element(toasts).not.toBeInTheDocument();
  await userEvent.click(page.getByRole("button", { name: "Suivant" }), { position });
  expect(press).toHaveBeenCalledOnce();
});

test("a menu lies above the notices that were there before it", async () => {
  showToast({
    title: "Déclaration déposée",
    description: "Payez sur votre espace.",
    persistent: true,
  });
  await expect.element(toasts).toBeVisible();
  const choose = vi.fn();
  show(() => (
    <DropdownMenu defaultOpen placement="top-end">
      <DropdownMenu.Trigger style={{ position: "fixed", inset: "auto 40px 10px auto" }}>
        Période
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content>
          <DropdownMenu.Item onSelect={choose}>Exercice 2026</DropdownMenu.Item>
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu>
  ));
  // The click is the check of the stacking: it reaches the item only if no notice lies over it.
  await userEvent.click(page.getByRole("menuitem"));
  expect(choose).toHaveBeenCalledOnce();
});

test("a notice leaves in sight what a screen names", async () => {
  await page.viewport(900, 700);
  const kept = document.createElement("div");
  document.body.prepend(kept);
  kept.style.cssText = "position: fixed; inset: auto 0 0; height: 200px";
  onTestFinished(() => kept.remove());
  // Set after `cssText`, because assigning that replaces all inline declarations. Nothing about
  // this element is passed to `showToast`; the anchor name is the only link.
  kept.style.setProperty("anchor-name", "--below-notices");
  showToast({ title: "Copie enregistrée", persistent: true });

  const edge = () => toasts.element().getBoundingClientRect().bottom;
  // In a viewport 700 px high the strip starts at 500, so the notice comes to rest with its lower
  // edge at 492. Polled, as it may still be moving in.
  await expect.poll(edge).toBe(kept.getBoundingClientRect().top - 8);
});
