/*
 * Checks in a real browser where the focus goes as dialogs, their lists and notices open and
 * close. Each test starts with `open`, which mounts a page with a button behind a dialog of two
 * controls; the other helpers find those controls by label, so they work only after it. Focus is
 * then moved by real keys, or by `focus()` where a test needs a fixed start.
 */
import { createSignal, For } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { Select } from "../select/select";
import { show } from "../testing";
import { showToast, Toast, toaster } from "../toast/toast";
import { Dialog } from "./dialog";
import { DialogProvider, useDialog } from "./stack";

/**
 * A locator looks its element up at each use, so it can stand here before anything is rendered.
 */
const nature = page.getByRole("button", { name: "Nature" });

/**
 * `useDialog` needs the provider around it, so `Screen` calls it and passes the result out for
 * later `show` and `push` calls.
 */
async function open() {
  let dialog: ReturnType<typeof useDialog> | undefined;
  const Screen = () => {
    dialog = useDialog();
    return <button type="button">Derrière</button>;
  };
  show(() => (
    <DialogProvider>
      <Screen />
      <Toast.Region />
    </DialogProvider>
  ));
  await dialog?.show(() => (
    <Dialog title="Rapprocher" dismissible={false}>
      <Select options={["Achat", "Vente"]} triggerProps={{ "aria-label": "Nature" }} />
      <input aria-label="Montant" />
    </Dialog>
  ));
  return dialog;
}

/** What has the focus after each press; a list that was closed is still on the page for the first ones. */
async function walk(shift: boolean) {
  // The button behind the dialog has no `aria-label` and would be noted as null, which fails the
  // comparisons below.
  const seen: (string | null | undefined)[] = [];
  for (let press = 0; press < 4; press += 1) {
    await userEvent.tab({ shift });
    seen.push(document.activeElement?.getAttribute("aria-label"));
  }
  return seen;
}

async function openList() {
  (nature.element() as HTMLElement).focus();
  // The keys that close the list are pressed next, so the list must have the focus before this
  // returns.
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("listbox")).toHaveFocus();
}

const closings: [string, () => Promise<void>][] = [
  ["Escape", () => userEvent.keyboard("{Escape}")],
  ["a choice", () => userEvent.keyboard("{ArrowDown}{Enter}")],
  ["a click beside it", () => userEvent.click(page.getByText("Rapprocher"), { force: true })],
];

test.each(closings)("Tab stays in a dialog whose list was closed by %s", async (_, close) => {
  await open();
  for (const shift of [true, false]) {
    await openList();
    await close();
    const round = await walk(shift);
    // Four presses go round two controls twice. The set leaves the order open but lets no third
    // stop through.
    expect(new Set(round)).toEqual(new Set(["Nature", "Montant"]));
  }
});

test("Tab stays in the dialog in front, and a notice is reached from there by its key", async () => {
  const dialog = await open();
  await openList();
  await userEvent.keyboard("{Escape}");
  await dialog?.push(() => (
    <Dialog title="Supprimer ?" dismissible={false}>
      <input aria-label="Motif" />
      <input aria-label="Date" />
    </Dialog>
  ));
  await expect.element(page.getByLabelText("Motif")).toHaveFocus();
  // Shift+Tab from Motif, the first field, turns to Date at the end; "Montant" here would mean the
  // dialog beneath got the focus.
  expect(await walk(true)).toEqual(["Date", "Motif", "Date", "Motif"]);

  const notice = showToast({ title: "Connexion perdue", persistent: true });
  await expect.element(page.getByText("Connexion perdue")).toBeVisible();
  await userEvent.keyboard("{Alt>}t{/Alt}");
  expect(document.activeElement?.closest("[data-component=toast-region]")).not.toBeNull();
  toaster.dismiss(notice);
});

test("a dialog that opens over another takes the focus once", async () => {
  const dialog = await open();
  (page.getByLabelText("Montant").element() as HTMLElement).focus();
  const moves = vi.fn();
  document.addEventListener("focusin", moves);
  // Runs after a failed assertion too, so the listener doesn't outlive the test.
  onTestFinished(() => document.removeEventListener("focusin", moves));
  await dialog?.push(() => (
    <Dialog title="Fermer sans enregistrer ?" dismissible={false}>
      <input aria-label="Motif" />
    </Dialog>
  ));
  await expect.element(page.getByLabelText("Motif")).toHaveFocus();
  // A few events are normal, as `ModalContent` sends a `focusin` of its own; two dialogs taking
  // the focus from each other would soon pass ten.
  expect(moves.mock.calls.length).toBeLessThan(10);
});

test("nothing behind a dialog keeps the focus while a list of the dialog closes", async () => {
  await open();
  await openList();
  await userEvent.keyboard("{Escape}");
  // `keepFocus` answers this by leading the focus back to what had it last in the dialog, the
  // trigger.
  page.getByText("Derrière").element().focus();
  await expect.element(nature).toHaveFocus();
});

test("keys go on in a dialog from a line that was taken out, and from a button whose work failed", async () => {
  const [lines, setLines] = createSignal(["Loyer", "Frais"]);
  const [isSaving, setSaving] = createSignal(false);
  const save = () => {
    setSaving(true);
    // Enabling the button again restarts the 300 ms wait in `keepFocus`, so the frame has the
    // focus for about 400 ms in all.
    setTimeout(() => setSaving(false), 100);
  };
  const dialog = await open();
  await dialog?.show(() => (
    <Dialog title="Lignes" dismissible={false}>
      <input aria-label="Client" />
      <For each={lines()}>
        {(line) => (
          <button
            type="button"
            onClick={() => setLines((all) => all.filter((one) => one !== line))}
          >
            {line}
          </button>
        )}
      </For>
      <button type="button" disabled={isSaving()} onClick={save}>
        Enregistrer
      </button>
    </Dialog>
  ));
  await expect.element(page.getByLabelText("Client")).toHaveFocus();
  await userEvent.keyboard("{Tab}{Enter}");
  await expect.element(page.getByRole("button", { name: "Frais" })).toHaveFocus();
  await userEvent.keyboard("{Tab}{Enter}");
  // The frame has the focus only in between, so this must be checked before the button.
  await expect.element(page.getByRole("dialog")).toHaveFocus();
  await expect.element(page.getByRole("button", { name: "Enregistrer" })).toHaveFocus();
});
