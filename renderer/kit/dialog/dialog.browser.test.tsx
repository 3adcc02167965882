/*
 * Drives dialogs in a browser to see how they are named, closed and measured, and above all where
 * the focus is as they open, stay up and close. `open` mounts a provider and shows one dialog in
 * it; tests with an opener of their own mount the provider themselves. Checks through
 * `expect.element` are retried until they hold, while a plain `expect` reads once, which matters
 * wherever focus or removal comes a little later.
 */
import { createSignal, type JSX, Show } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { List } from "../list/list";
import { Popover } from "../popover/popover";
import { Select } from "../select/select";
import { show } from "../testing";
import { Tooltip } from "../tooltip/tooltip";
import { Dialog } from "./dialog";
import { DialogProvider, useDialog } from "./stack";
import { TolvoDialog, TolvoDialogMenu } from "./tolvo-dialog";

/**
 * `useDialog` has to run beneath the provider, so an empty `Screen` calls it there and hands the
 * result out through a variable. It must be set by the time `show` returns, or the optional call
 * would open nothing.
 */
async function open(element: () => JSX.Element) {
  let dialog: ReturnType<typeof useDialog> | undefined;
  const Screen = () => {
    dialog = useDialog();
    return null;
  };
  show(() => (
    <DialogProvider>
      <Screen />
    </DialogProvider>
  ));
  await dialog?.show(element);
  // A function, since `active` changes when the dialog closes.
  return () => dialog?.active;
}

const close = page.getByRole("button", { name: "Close" });

test("a dialog is named and described by its header, and its button closes it", async () => {
  const active = await open(() => <Dialog title="Clôturer" description="Sans retour" />);
  await expect.element(page.getByRole("dialog", { name: "Clôturer" })).toBeVisible();
  await expect.element(page.getByRole("dialog")).toHaveAccessibleDescription("Sans retour");

  await userEvent.click(close);
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  // Gone from the document isn't enough: the stack must have let go of it too.
  expect(active()).toBeUndefined();
});

// Name of the case, props, and the whole text of the header, where null means that there is none.
test.each([
  ["no header without title and action", {}, null],
  ["an action in place of the close button", { title: "Titre", action: "Ajouter" }, "TitreAjouter"],
  ["no close button when it may not be dismissed", { title: "Titre", dismissible: false }, "Titre"],
])("%s", async (_, props, header) => {
  await open(() => <Dialog {...props}>Contenu</Dialog>);
  const content = page.getByRole("dialog").element();

  // A missing header gives undefined, turned into the null of the table; an empty one would give
  // an empty text and fail.
  expect(content.querySelector("[data-slot=dialog-header]")?.textContent ?? null).toBe(header);
  expect(content.hasAttribute("data-no-header")).toBe(header === null);
  // Holds for the first case too: without a header there is no close button either.
  expect(close.query()).toBeNull();
});

// The marked field stands second on purpose, so that a rule of "first field wins" would fail.
test("the marked element has the focus rather than the first one", async () => {
  await open(() => (
    <Dialog title="Renommer">
      <input aria-label="Code" />
      <input aria-label="Nom" autofocus />
    </Dialog>
  ));
  await expect.element(page.getByRole("textbox", { name: "Nom" })).toHaveFocus();
});

// Neither the button nor the checkbox counts as a field to fill in, so both are passed over for
// the text field.
test("the focus begins on a field to fill in, else on the dialog itself", async () => {
  await open(() => (
    <TolvoDialog title="Renommer" leading={<button type="button">Retour</button>}>
      <input type="checkbox" aria-label="Partout" />
      <input aria-label="Nom" />
    </TolvoDialog>
  ));
  await expect.element(page.getByRole("textbox", { name: "Nom" })).toHaveFocus();
});

// The first select is passed over because it lies within `data-helps`. The second one wins over
// the input below it, though its trigger is a button and no text field.
test("a choice to be made comes before the text below it", async () => {
  await open(() => (
    <TolvoDialog title="Opération">
      <div data-helps="">
        <Select options={["Décembre"]} triggerProps={{ "aria-label": "Reprendre" }} />
      </div>
      <Select options={["Paie"]} triggerProps={{ "aria-label": "Type" }} />
      <input aria-label="Libellé" />
    </TolvoDialog>
  ));
  await expect.element(page.getByRole("button", { name: "Type" })).toHaveFocus();
});

test("a question alone has the focus as a whole: no key answers it by chance, or leads behind it", async () => {
  // Something outside the dialog for the focus to land on, should Shift+Tab lead out of it.
  show(() => <button type="button">Derrière</button>);
  await open(() => (
    <TolvoDialog title="Supprimer ?" leading={<button type="button">Oui</button>} />
  ));
  await expect.element(page.getByRole("dialog", { name: "Supprimer ?" })).toHaveFocus();
  // From the dialog itself, going backwards must come round to its own last control.
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}");
  await expect.element(page.getByRole("button", { name: "Oui" })).toHaveFocus();
});

test("a dialog opened by keys takes the focus from a button whose hint shows", async () => {
  function Opener() {
    const dialog = useDialog();
    // Any key opens the dialog, but not the Tab that brings the focus here: that one is pressed
    // before the button has it.
    const open = () =>
      void dialog.show(() => (
        <Dialog>
          <input aria-label="Nom" />
        </Dialog>
      ));
    return (
      <Tooltip value="Indice">
        <button type="button" onKeyDown={open}>
          Ouvrir
        </button>
      </Tooltip>
    );
  }
  show(() => (
    <DialogProvider>
      <Opener />
    </DialogProvider>
  ));
  await userEvent.keyboard("{Tab}");
  // The hint has to be up before the key is pressed, or the case would not be tested at all.
  await expect.element(page.getByRole("tooltip")).toBeVisible();
  await userEvent.keyboard("{ArrowDown}");
  await expect.element(page.getByRole("tooltip")).not.toBeInTheDocument();
  await expect.element(page.getByRole("textbox", { name: "Nom" })).toHaveFocus();
});

test("the second press of a double click doesn't close what the first one opened", async () => {
  const active = await open(() => <Dialog title="Paramètres" />);
  // Speaks to the browser's own protocol, because the click count has to be chosen by hand: 2
  // marks a press as the second of a double click.
  const mouse = cdp() as { send(method: string, params: object): Promise<void> };
  const press = async (clickCount: number) => {
    for (const type of ["mousePressed", "mouseReleased"]) {
      // A point in the corner, where a press counts as one beside the dialog.
      const place = { x: 4, y: 4, button: "left", clickCount };
      await mouse.send("Input.dispatchMouseEvent", { type, ...place });
    }
  };
  await press(2);
  // Read from the stack's entry, since an element still in the document wouldn't prove that no
  // closing has begun.
  expect(active()?.removal).toBeUndefined();
  // A single press at the same place does close it, which shows that the double one didn't simply
  // miss.
  await press(1);
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
});

test("keys stay with a dialog whose focused control goes away or is disabled", async () => {
  // 0 draws the field, 1 disables it and 2 removes it.
  const [step, setStep] = createSignal(0);
  await open(() => (
    <Dialog title="Créer">
      <Show when={step() < 2}>
        <input aria-label="Nom" disabled={step() > 0} />
      </Show>
      <input aria-label="Ville" />
    </Dialog>
  ));
  const name = page.getByRole("textbox", { name: "Nom" });
  const dialog = page.getByRole("dialog");
  for (const next of [1, 2]) {
    // Brings the field back enabled, for the round before has left it disabled.
    setStep(0);
    await userEvent.click(name);
    setStep(next);
    // Left alone, the focus of a removed element falls to the body, and keys would no longer reach
    // the dialog.
    await expect.element(dialog).toHaveFocus();
  }
});

test("Tab stays in a dialog whose focused control has just gone, before anything is drawn again", async () => {
  const [isThere, setThere] = createSignal(true);
  show(() => <button type="button">Derrière</button>);
  await open(() => (
    <Dialog title="Rapprocher">
      <Show when={isThere()}>
        <button type="button" autofocus onClick={() => setThere(false)}>
          Supprimer
        </button>
      </Show>
      <input aria-label="Justification" />
    </Dialog>
  ));
  // Awaited before frames are stubbed, so that opening the dialog can still make use of them.
  await expect.element(page.getByRole("button", { name: "Supprimer" })).toHaveFocus();
  // From here on no frame callback runs, so a repair of the focus that waits for the next frame
  // comes too late.
  const frames = vi.spyOn(window, "requestAnimationFrame").mockReturnValue(0);
  onTestFinished(() => frames.mockRestore());
  // Enter makes the button remove itself, and Tab follows with the focused element already gone.
  await userEvent.keyboard("{Enter}{Tab}");
  // Read once: a retry could pass over a focus that left and came back.
  expect(page.getByRole("dialog").element().contains(document.activeElement)).toBe(true);
});

test("Tab stays in a dialog while the list of its first or last field closes", async () => {
  await open(() => (
    <TolvoDialog title="Rapprocher">
      <Select options={["Pièce", "Frais"]} triggerProps={{ "aria-label": "Nature" }} />
      <Select options={["Oui", "Non"]} triggerProps={{ "aria-label": "Perdue" }} />
    </TolvoDialog>
  ));
  // A stop outside the dialog, at the end of the body, for a Tab that gets out.
  const behind = document.body.appendChild(document.createElement("button"));
  onTestFinished(() => behind.remove());
  const first = page.getByRole("button", { name: "Nature" });
  const last = page.getByRole("button", { name: "Perdue" });
  first.element().focus();

  // Opens the list, closes it and moves on at once, while it may still be closing. Backwards from
  // the first field leads to the last, then forwards from the last to the first.
  await userEvent.keyboard("{Enter}{Escape}{Shift>}{Tab}{/Shift}");
  await expect.element(last).toHaveFocus();
  await userEvent.keyboard("{Enter}{Escape}{Tab}");
  await expect.element(first).toHaveFocus();
});

test("from the end of a long form, Tab brings its first field back into sight", async () => {
  await open(() => (
    <TolvoDialog title="Immobilisation">
      <button type="button">Document source</button>
      <div style={{ height: "3000px" }} />
      <button type="button">Créer</button>
    </TolvoDialog>
  ));
  page.getByRole("button", { name: "Créer" }).element().focus();
  const first = page.getByRole("button", { name: "Document source" });
  // The filler of 3000 pixels puts the two buttons far apart. Without this check, the one at the
  // end could pass in a window where nothing had to scroll.
  await expect.element(first).not.toBeInViewport();

  await userEvent.keyboard("{Tab}");
  await expect.element(first).toHaveFocus();
  await expect.element(first).toBeInViewport();
});

test("a question that comes after some work takes the focus from the dialog beneath", async () => {
  const [isBusy, setBusy] = createSignal(false);
  const Import = () => {
    const dialog = useDialog();
    async function start() {
      // Disables the very button that was pressed, which therefore can't keep the focus.
      setBusy(true);
      // The dialog has the focus meanwhile, for its button rests.
      await expect.element(page.getByRole("dialog", { name: "Réglages" })).toHaveFocus();
      await dialog.push(() => (
        <Dialog title="Restaurer ?">
          <button type="button" autofocus>
            Annuler
          </button>
        </Dialog>
      ));
    }
    return (
      <button type="button" disabled={isBusy()} onClick={() => void start()}>
        Importer
      </button>
    );
  };
  await open(() => (
    <Dialog title="Réglages">
      <Import />
    </Dialog>
  ));
  await userEvent.click(page.getByRole("button", { name: "Importer" }));
  // The dialog beneath held the focus as a whole and must give it up to the marked button of the
  // one above.
  await expect.element(page.getByRole("button", { name: "Annuler" })).toHaveFocus();
});

test("what comes up behind a fresh dialog doesn't take its focus", async () => {
  await open(() => (
    <Dialog title="Renommer">
      <input aria-label="Nom" />
    </Dialog>
  ));
  const field = page.getByRole("textbox", { name: "Nom" });
  // The field must have the focus first, or the textarea would have nothing to take.
  await expect.element(field).toHaveFocus();
  const prompt = document.body.appendChild(document.createElement("textarea"));
  // Takes the focus by script, as something appearing behind the dialog might; the field has to
  // win it back.
  prompt.focus();
  await expect.element(field).toHaveFocus();
  // Added to the body by hand, so it is removed by hand.
  prompt.remove();
});

// The pressed button lies inside the popover, yet the focus is expected on the trigger, which is
// there whether the popover is open or not.
test("a dialog opened from a popover gives the focus back to the popover's trigger", async () => {
  function Opener() {
    const dialog = useDialog();
    return (
      <Popover trigger="Options" triggerAs="button">
        <button type="button" onClick={() => void dialog.show(() => <Dialog title="Détails" />)}>
          Ouvrir
        </button>
      </Popover>
    );
  }
  show(() => (
    <DialogProvider>
      <Opener />
    </DialogProvider>
  ));
  await userEvent.click(page.getByRole("button", { name: "Options" }));
  await userEvent.click(page.getByRole("button", { name: "Ouvrir" }));
  // Awaited so that Escape reaches the dialog rather than the popover.
  await expect.element(page.getByRole("dialog", { name: "Détails" })).toHaveFocus();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("button", { name: "Options" })).toHaveFocus();
});

test("a product dialog has its own measures and its title as name", async () => {
  await open(() => (
    <TolvoDialog title="Supprimer la pièce" variant="form" bodyClass="corps">
      Contenu
    </TolvoDialog>
  ));
  const dialog = page.getByRole("dialog", { name: "Supprimer la pièce" });
  const { width } = dialog.element().getBoundingClientRect();

  // 639 pixels where there is room, else 32 less than the window: in one of 500 it would be 468.
  expect(width).toBe(Math.min(639, window.innerWidth - 32));
  expect(dialog.element().querySelector(".tolvo-dialog--form .corps")?.textContent).toBe("Contenu");
  // Unlike `Dialog` with a title, this one has no close button unless something asks for it.
  expect(close.query()).toBeNull();
});

test("a product dialog without title, description, action and leading has no header", async () => {
  await open(() => <TolvoDialog>Contenu</TolvoDialog>);
  expect(document.querySelector(".tolvo-dialog-header")).toBeNull();
});

test("what a picker finds can all be scrolled to, below its search", async () => {
  const items = Array.from({ length: 90 }, (_, index) => `Relevé ${index}`);
  await open(() => (
    <TolvoDialog variant="picker" label="Rechercher">
      <TolvoDialogMenu>
        <List items={items} key={(item) => item} search>
          {(item) => item}
        </List>
      </TolvoDialogMenu>
    </TolvoDialog>
  ));
  await expect.element(page.getByText("Relevé 0", { exact: true })).toBeVisible();
  const rows = page.getByRole("listbox").element();
  // The list box must itself be lower than the window while its content, at more than 20 pixels a
  // row, exceeds 1800. A list grown to its full height would fail here, and its last rows would be
  // out of reach.
  expect(rows.clientHeight).toBeLessThan(window.innerHeight);
  expect(rows.scrollHeight).toBeGreaterThan(90 * 20);
});
