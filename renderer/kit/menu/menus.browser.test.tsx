/*
 * Drives the menus in a real browser by key and pointer, and checks chiefly where the focus ends
 * up. Many tests share the `Menu` fixture, which has a disabled row, a plain one, one that opens a
 * dialog, and a submenu; tests with other needs render their own. Menus open, close and give the
 * focus back asynchronously, so `expect.element` retries until a state is reached. Where a late
 * focus move could still undo that state, the test lets a timer turn pass and asserts once more.
 */
import { createSignal, Show } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { TolvoButton } from "../button/tolvo-button";
import { DialogProvider, useDialog } from "../dialog/stack";
import { TolvoDialog } from "../dialog/tolvo-dialog";
import { Select } from "../select/select";
import { pressAtOnce, show } from "../testing";
import { tolvoMenuRowClass } from "./classes";
import { ContextMenu, DropdownMenu } from "./menus";
import { TolvoMenuEmpty, TolvoMenuRow, TolvoMenuSearchInput } from "./rows";

const item = (name: string) => page.getByRole("menuitem", { name });
const trigger = () => page.getByRole("button", { name: "Actions" });

/**
 * A component of its own, because `useDialog` has to run beneath the `DialogProvider` that `Menu`
 * itself renders.
 */
function Rename() {
  const dialog = useDialog();
  const open = () =>
    dialog.show(() => (
      <TolvoDialog title="Renommer">
        <input aria-label="Nom" />
      </TolvoDialog>
    ));
  return <DropdownMenu.Item onSelect={open}>Renommer</DropdownMenu.Item>;
}

/**
 * `onSelect` gets a fixed name for each row that reports, so one spy can tell rows of the menu
 * from rows of the submenu.
 */
function Menu(props: { onSelect?: (name: string) => void }) {
  return (
    <DialogProvider>
      <DropdownMenu>
        <DropdownMenu.Trigger class="">Actions</DropdownMenu.Trigger>
        <DropdownMenu.Portal>
          <DropdownMenu.Content class="extra" data-component="mine">
            <DropdownMenu.Item disabled>Extourner</DropdownMenu.Item>
            <DropdownMenu.Item onSelect={() => props.onSelect?.("export")}>
              Exporter
            </DropdownMenu.Item>
            <Rename />
            <DropdownMenu.Sub>
              <DropdownMenu.SubTrigger>Période</DropdownMenu.SubTrigger>
              <DropdownMenu.Portal>
                <DropdownMenu.SubContent>
                  <DropdownMenu.Item onSelect={() => props.onSelect?.("mars")}>
                    Mars
                  </DropdownMenu.Item>
                </DropdownMenu.SubContent>
              </DropdownMenu.Portal>
            </DropdownMenu.Sub>
          </DropdownMenu.Content>
        </DropdownMenu.Portal>
      </DropdownMenu>
    </DialogProvider>
  );
}

test("works by keyboard: arrows, letters, submenus, Escape", async () => {
  const onSelect = vi.fn();
  show(() => <Menu onSelect={onSelect} />);
  const trigger = page.getByRole("button", { name: "Actions" });

  await userEvent.tab();
  await userEvent.keyboard("{Enter}");
  // The first row, Extourner, is disabled, so the focus starts on the second.
  await expect.element(item("Exporter")).toHaveFocus();
  await userEvent.keyboard("p");
  await expect.element(item("Période")).toHaveFocus();
  await userEvent.keyboard("{ArrowRight}");
  await expect.element(item("Mars")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  // Exactly once: a choice in the submenu must not count as a choice in the menu around it. It
  // also closes both, and the focus goes back to the outer trigger.
  expect(onSelect).toHaveBeenCalledExactlyOnceWith("mars");
  await expect.element(trigger).toHaveFocus();

  // This Enter reaches the trigger only because the wait above has seen the focus return to it.
  await userEvent.keyboard("{Enter}");
  await expect.element(item("Exporter")).toHaveFocus();
  await userEvent.keyboard("{Escape}");
  await expect.element(trigger).toHaveFocus();
  await expect.element(item("Exporter")).not.toBeInTheDocument();
});

test("a menu that is made when a key asks for it begins on its first row", async () => {
  const [isMade, make] = createSignal(false);
  show(() => (
    <Show when={isMade()} fallback={<button type="button" onClick={() => make(true)} />}>
      <DropdownMenu defaultOpen>
        <DropdownMenu.Trigger>Actions</DropdownMenu.Trigger>
        <DropdownMenu.Portal>
          <DropdownMenu.Content>
            <DropdownMenu.Item>Rapprocher</DropdownMenu.Item>
          </DropdownMenu.Content>
        </DropdownMenu.Portal>
      </DropdownMenu>
    </Show>
  ));
  // Enter clicks the fallback button, which is then replaced by a menu that is already open. No
  // key event ever reached that menu's trigger, so the surface itself has to pass the focus on to
  // the first row.
  await userEvent.keyboard("{Tab}{Enter}");
  await expect.element(item("Rapprocher")).toHaveFocus();
});

test("carries the classes and attributes that the styles select on", async () => {
  show(() => <Menu />);
  const trigger = page.getByRole("button", { name: "Actions" }).element();
  // The fixture passes an empty class, and a dropdown's trigger adds none of its own.
  expect(trigger.className).toBe("");
  await userEvent.click(trigger);
  await expect.element(item("Extourner")).toBeVisible();
  const surface = page.getByRole("menu").element();
  // The fixture also passes `data-component="mine"`. The surface sets its own value after the
  // caller's props, so that one is dropped, whereas the class `extra` is joined to the menu's.
  expect([surface.className, surface.getAttribute("data-component")]).toEqual([
    "tolvo-canon-menu extra",
    "dropdown-menu-content",
  ]);
  expect(item("Extourner").element()).toHaveAttribute("data-slot", "dropdown-menu-item");
  expect(item("Extourner").element().className).toBe("tolvo-canon-menu-row");
});

// Each case has a name, a way to open the menu and a way to choose the row. The ways are
// functions, so nothing is pressed while the table is built. By keyboard, `r` leads to Renommer
// and Enter chooses it.
test.each([
  ["keyboard", () => userEvent.keyboard("{Enter}"), () => userEvent.keyboard("r{Enter}")],
  ["mouse", () => userEvent.click(trigger()), () => userEvent.click(item("Renommer"))],
])(
  "a dialog opened from an item by %s has the focus, then the trigger has it back",
  async (_way, open, choose) => {
    show(() => <Menu />);
    // Puts the focus on the trigger, which the keyboard case needs for its Enter.
    await userEvent.tab();
    await open();
    await expect.element(item("Renommer")).toBeVisible();
    await choose();
    const field = page.getByRole("textbox", { name: "Nom" });
    await expect.element(field).toHaveFocus();
    await expect.element(item("Renommer")).not.toBeInTheDocument();
    // The control kit gives the focus back right after the menu's exit.
    await new Promise((done) => setTimeout(done));
    await expect.element(field).toHaveFocus();
    // After two Tabs the field must have the focus again: Tab stays within the dialog instead of
    // leading into the page behind it.
    await userEvent.tab();
    await userEvent.tab();
    await expect.element(field).toHaveFocus();
    await userEvent.keyboard("{Escape}");
    // The row that opened the dialog no longer exists, so the focus has to go back further, to the
    // menu's trigger.
    await expect.element(trigger()).toHaveFocus();
  },
);

test("a list that is opened as soon as a menu has gone stays open", async () => {
  show(() => (
    <>
      <Menu />
      <Select options={["Bail", "Emprunt"]} triggerProps={{ "aria-label": "Type" }} />
    </>
  ));
  await userEvent.click(trigger());
  await expect.element(item("Exporter")).toBeVisible();
  // Taken as an element while the menu is open, since a locator would find nothing once it has
  // gone.
  const menu = page.getByRole("menu").element();
  // The open menu hides the rest of the page from roles, hence `includeHidden`.
  const type = page.getByRole("button", { name: "Type", includeHidden: true }).element();
  // A mutation observer reports in a microtask, before any timer can run. The list therefore opens
  // between the menu's removal and the delayed return of the focus, which is the moment under
  // test.
  const opened = new Promise<void>((done) => {
    const observer = new MutationObserver(() => {
      if (menu.isConnected) return;
      // Stops before the press, because the list that opens changes the body too and would set off
      // a second press.
      observer.disconnect();
      type.dispatchEvent(new MouseEvent("mousedown", { bubbles: true }));
      done();
    });
    observer.observe(document.body, { childList: true, subtree: true });
  });
  // Only now, with the observer in place, may the menu close; otherwise its removal could be
  // missed.
  await userEvent.click(item("Exporter"));
  await opened;
  // The control kit gives the focus back right after the menu's exit.
  await new Promise((done) => setTimeout(done));
  await expect.element(page.getByRole("option", { name: "Bail" })).toBeVisible();
  await expect.element(page.getByRole("listbox")).toHaveFocus();
});

test("a dialog that a shortcut opens while a menu is open is typed in, and the menu goes", async () => {
  // Replaced when `Shortcut` renders inside the provider, so that the test can open the dialog
  // from outside any component.
  let search = () => {};
  const Shortcut = () => {
    const dialog = useDialog();
    search = () => {
      void dialog.show(() => (
        <TolvoDialog title="Rechercher">
          <input aria-label="Mots" />
        </TolvoDialog>
      ));
    };
    return null;
  };
  show(() => (
    <DialogProvider>
      <Shortcut />
      <Menu />
    </DialogProvider>
  ));
  await userEvent.click(trigger());
  await expect.element(item("Exporter")).toBeVisible();
  // A plain call, with no press outside the menu that could close it. The opening of the dialog
  // alone must make the menu give up the focus and go.
  search();
  await expect.element(page.getByRole("textbox", { name: "Mots" })).toHaveFocus();
  await expect.element(item("Exporter")).not.toBeInTheDocument();
});

test("who writes elsewhere right after a choice isn't taken back to the menu", async () => {
  show(() => (
    <>
      <DropdownMenu>
        <DropdownMenu.Trigger>Période</DropdownMenu.Trigger>
        <DropdownMenu.Portal>
          <DropdownMenu.Content>
            <DropdownMenu.RadioGroup value="2025">
              <DropdownMenu.RadioItem value="2026" closeOnSelect>
                2026
              </DropdownMenu.RadioItem>
            </DropdownMenu.RadioGroup>
          </DropdownMenu.Content>
        </DropdownMenu.Portal>
      </DropdownMenu>
      <input aria-label="Message" />
    </>
  ));
  // Found by role alone, as the menu has a single radio row. Its `closeOnSelect` makes the choice
  // end the menu.
  const choice = page.getByRole("menuitemradio");
  await userEvent.click(page.getByRole("button", { name: "Période" }));
  await userEvent.click(choice);
  // By its label: the open menu hides the rest of the page from roles.
  const message = page.getByLabelText("Message");
  // Focused directly and at once, so that it happens while the menu is still on its way out. The
  // checks below then cover both the exit and the timer turn after it.
  (message.element() as HTMLElement).focus();
  await expect.element(choice).not.toBeInTheDocument();
  await new Promise((done) => setTimeout(done));
  await expect.element(message).toHaveFocus();
});

test("a secondary click opens the context menu above what was there before", async () => {
  show(() => (
    <ContextMenu>
      <ContextMenu.Trigger>
        <div style={{ padding: "40px" }}>Dossier</div>
      </ContextMenu.Trigger>
      <ContextMenu.Portal>
        <ContextMenu.Content>
          <ContextMenu.Item>Retirer</ContextMenu.Item>
        </ContextMenu.Content>
      </ContextMenu.Portal>
    </ContextMenu>
  ));
  await userEvent.click(page.getByText("Dossier"), { button: "right" });
  await expect.element(item("Retirer")).toBeVisible();
  // Read from the computed style, so the value has to take effect on the surface; a class name
  // alone wouldn't pass.
  expect(getComputedStyle(page.getByRole("menu").element()).zIndex).toBe("1000");
});

test("rows of menu-like surfaces mark what they are, and nothing else", () => {
  const host = show(() => (
    <>
      <TolvoMenuRow active={false}>Société Générale</TolvoMenuRow>
      <TolvoMenuRow active muted tone="critical" type="submit" class="wide" />
      <TolvoMenuEmpty data-muted="false">Aucune pièce candidate</TolvoMenuEmpty>
      <TolvoMenuSearchInput />
    </>
  ));
  const attributes = [...host.children].map((element) =>
    Object.fromEntries([...element.attributes].map(({ name, value }) => [name, value])),
  );
  // Compares whole sets of attributes, so one too many fails as well. `active={false}` must leave
  // `data-active` out rather than write "false", and the empty row stays muted although the caller
  // passes `data-muted="false"`.
  expect(attributes).toEqual([
    { type: "button", class: "tolvo-canon-menu-row" },
    {
      type: "submit",
      class: tolvoMenuRowClass("wide"),
      "data-active": "true",
      "data-muted": "true",
      "data-tone": "critical",
    },
    { class: "tolvo-canon-menu-row", "data-muted": "true" },
    { type: "search", class: "tolvo-canon-menu-search-input" },
  ]);
});

test("a product button keeps its classes as the trigger of a menu", () => {
  show(() => (
    <DropdownMenu>
      <DropdownMenu.Trigger as={TolvoButton} class="wide">
        Actions
      </DropdownMenu.Trigger>
    </DropdownMenu>
  ));
  // Both must be there: the button's own class and the caller's, which passes through the trigger
  // on its way to the button.
  expect(page.getByRole("button").element()).toHaveClass("tolvo-canon-btn", "wide");
});

test("letters lead to a row by its whole name, spaces included", async () => {
  const onSelect = vi.fn();
  // Four names begin with "TVA", and two of them differ only in their last digit, so a match on
  // fewer letters stops at the wrong row.
  const names = ["Global", "TVA mars 2025", "TVA avril 2025", "TVA mai 2025", "TVA avril 2026"];
  show(() => (
    <DropdownMenu>
      <DropdownMenu.Trigger>Périodes</DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content>
          {names.map((name) => (
            <DropdownMenu.Item onSelect={() => onSelect(name)}>{name}</DropdownMenu.Item>
          ))}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu>
  ));
  await userEvent.tab();
  await userEvent.keyboard("{Enter}");
  await expect.element(item("Global")).toHaveFocus();
  // Typed in lower case, to show that case doesn't matter. "tva avril 202" still fits two rows and
  // only the final 6 decides. The spaces must count as letters here: taken as a press, one would
  // choose the row reached so far.
  pressAtOnce("tva avril 2026");
  await expect.element(item("TVA avril 2026")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  // Once, and with the full name: a space that had chosen a row midway would show up as another
  // call.
  expect(onSelect).toHaveBeenCalledExactlyOnceWith("TVA avril 2026");
});

test("arrow keys go through a long menu while the mouse rests on it", async () => {
  const names = Array.from({ length: 20 }, (_, index) => `Compte ${index}`);
  // The limited height makes the menu scroll, which moves rows under a mouse that stands still.
  show(() => (
    <DropdownMenu>
      <DropdownMenu.Trigger>Comptes</DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content style={{ "max-height": "200px" }}>
          {names.map((name) => (
            <DropdownMenu.Item>{name}</DropdownMenu.Item>
          ))}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu>
  ));
  await userEvent.click(page.getByRole("button", { name: "Comptes" }));
  await userEvent.hover(page.getByRole("menuitem", { name: "Compte 2", exact: true }));
  // Hovering has put the focus on Compte 2, so eight steps lead to Compte 10. If the pointer
  // events that scrolling causes were heeded, the focus would jump to the row under the mouse and
  // the steps would end elsewhere.
  for (let step = 0; step < 8; step += 1) {
    await userEvent.keyboard("{ArrowDown}");
    // The browser tells of the resting pointer in the frame after the menu has scrolled.
    await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
  }
  await expect.element(page.getByRole("menuitem", { name: "Compte 10" })).toHaveFocus();
});

test("the press that chooses an item doesn't answer what the item asks", async () => {
  const answer = vi.fn();
  const Remove = () => {
    const dialog = useDialog();
    // The button has `autofocus`, so it takes the focus while the key that chose the row may still
    // be down.
    const question = () => (
      <TolvoDialog title="Supprimer ?">
        <TolvoButton autofocus onClick={answer}>
          Non
        </TolvoButton>
      </TolvoDialog>
    );
    return (
      <DropdownMenu.Item onSelect={() => void dialog.show(question)}>Supprimer</DropdownMenu.Item>
    );
  };
  show(() => (
    <DialogProvider>
      <DropdownMenu>
        <DropdownMenu.Trigger>Actions</DropdownMenu.Trigger>
        <DropdownMenu.Portal>
          <DropdownMenu.Content>
            <Remove />
          </DropdownMenu.Content>
        </DropdownMenu.Portal>
      </DropdownMenu>
    </DialogProvider>
  ));
  await userEvent.tab();
  await userEvent.keyboard("{Enter}");
  await expect.element(item("Supprimer")).toHaveFocus();
  // One press with two possible effects: its keydown chooses the row, and the browser's default
  // action could then click the button that has just been focused. The menu cancels that default.
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("button", { name: "Non" })).toHaveFocus();
  // Checked after the button has the focus, since before that no press could have reached it.
  expect(answer).not.toHaveBeenCalled();
});
