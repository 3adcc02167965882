/*
 * Drives the dialog stack in a real browser and judges it by what a user would notice: the layers
 * in the document, their titles, the focus and where keys end up. A fresh provider is mounted
 * before each test, and the components inside it hand their `useDialog` results to module
 * variables that the tests call. Opening returns a promise that has to be awaited before the
 * layers are read. A closed dialog stays in the document for its exit, so its removal is polled
 * for.
 */
import * as KitDialog from "@kobalte/core/dialog";
import {
  createContext,
  createResource,
  createSignal,
  type JSX,
  lazy,
  Show,
  Suspense,
  startTransition,
  useContext,
} from "solid-js";
import { render } from "solid-js/web";
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { type PopoverLayer, tolvoPopoverLayers } from "../popover/layers";
import { show } from "../testing";
import { Dialog } from "./dialog";
import { DialogProvider, useDialog } from "./stack";

/**
 * The default tells a dialog apart that was owned outside the provider: it would read "none" where
 * one owned by the screen reads "company".
 */
const Service = createContext("none");

/**
 * Set again by each mount. Its caller is `Screen`, with no dialog around it, so `close` reaches
 * only the last dialog that was opened through this very handle.
 */
let dialog: ReturnType<typeof useDialog>;
let unmount: () => void;

function Screen() {
  dialog = useDialog();
  return <button type="button">Ouvrir</button>;
}

/** Around the page, as what opens the settings. */
let frame: ReturnType<typeof useDialog>;
/**
 * Stands outside `Service.Provider`, so a dialog owned by it has no "company" to read.
 */
function Frame() {
  frame = useDialog();
  return null;
}

/**
 * Gives back a function, since the stack builds the element within the new dialog's own root.
 * `inside` therefore runs there too, and hooks called in it see the dialog around them.
 */
function content(text: string, inside?: () => JSX.Element) {
  return () => (
    <KitDialog.Content>
      <h2>{text}</h2>
      <KitDialog.CloseButton>Fermer {text}</KitDialog.CloseButton>
      {inside?.()}
    </KitDialog.Content>
  );
}

/**
 * In document order, which is the order of the stack from the bottom up. A dialog on its way out
 * still counts until its removal.
 */
const layers = () => [...document.querySelectorAll<HTMLElement>("[data-dialog-layer]")];
const titles = () => layers().map((layer) => layer.querySelector("h2")?.textContent);
const overlays = () => [
  ...document.querySelectorAll<HTMLElement>('[data-component="dialog-overlay"]'),
];
/**
 * `active` is the last entry of the stack, closing ones included, so this waits for an empty stack
 * and not merely for a call of `close`.
 */
const gone = () => vi.waitFor(() => expect(dialog.active).toBeUndefined());

beforeEach(() => {
  const host = document.body.appendChild(document.createElement("div"));
  const dispose = render(
    () => (
      <Suspense>
        <DialogProvider>
          <Frame />
          <Service.Provider value="company">
            <Screen />
          </Service.Provider>
        </DialogProvider>
      </Suspense>
    ),
    host,
  );
  // One test calls this itself before `afterEach` does, so a second call must do no harm.
  unmount = () => {
    dispose();
    host.remove();
  };
});

afterEach(() => {
  unmount();
  // Holds for dialogs left open and for those in the middle of their exit: the end of the provider
  // disposes both without waiting for a timer.
  expect(layers()).toEqual([]);
});

test("useDialog fails outside its provider", () => {
  expect(useDialog).toThrow("useDialog must be used within a DialogProvider");
});

test("pushed dialogs stack upwards and show replaces them without telling them", async () => {
  const onClose = vi.fn();
  // Each opening is awaited because a dialog takes its layer number from the count of entries at
  // the moment it is mounted.
  await dialog.show(content("a"), onClose);
  await dialog.push(content("b"), onClose);
  await dialog.push(content("c"), onClose);

  // The number of entries below gives the layer, and each layer lies 10 higher: 0 at 50, 1 at 60,
  // 2 at 70.
  expect(layers().map((layer) => [layer.dataset.dialogLayer, layer.style.zIndex])).toEqual([
    ["0", "50"],
    ["1", "60"],
    ["2", "70"],
  ]);

  // Replacing clears the whole stack, which disposes the three entries without going through
  // `close`, the one place that calls `onClose`.
  await dialog.show(content("d"));
  expect(titles()).toEqual(["d"]);
  expect(onClose).not.toHaveBeenCalled();
});

test("a closed dialog says so at once, leaves after its exit and takes no other with it", async () => {
  const onClose = vi.fn();
  await dialog.show(content("below"));
  await dialog.push(content("top"), onClose);

  dialog.close();
  // The second call finds "top" again, sees that its removal is already under way and stops. Were
  // closing entries skipped in the search, it would go on to "below", which has the same caller.
  dialog.close();
  expect(onClose).toHaveBeenCalledOnce();
  expect(titles()).toEqual(["below", "top"]);

  await vi.waitFor(() => expect(titles()).toEqual(["below"]));
  expect(layers()[0]?.querySelector("[data-expanded]")).not.toBeNull();
});

test("a dialog pushed during another's exit neither keeps it nor is locked by it", async () => {
  const onClose = vi.fn();
  await dialog.show(content("leaving"), onClose);
  dialog.close();
  // Pushing releases the lock that one closing dialog puts on further closes, while the timer of
  // "leaving" runs on and removes that entry alone.
  await dialog.push(content("new"));
  await vi.waitFor(() => expect(titles()).toEqual(["new"]));

  dialog.close();
  await gone();
  expect(onClose).toHaveBeenCalledOnce();
});

test("a stack that ends leaves nothing, neither of a closing dialog nor of one about to open", async () => {
  await dialog.show(content("closing"));
  dialog.close();
  // Not awaited on purpose: the mount runs later than this call, so the stack has ended by the
  // time it comes, and it must then add nothing.
  const opening = dialog.push(content("opening"));
  unmount();
  await opening;
  expect(layers()).toEqual([]);
});

describe("what is typed after a dialog was asked for never reaches the page behind it", () => {
  const prompt = page.getByLabelText("Message");
  const search = page.getByLabelText("Recherche");
  const Search = content("Recherche", () => <input aria-label="Recherche" />);
  const [next, goTo] = createSignal("first");
  let arrive: (text: string) => void;
  let dispose: () => void;
  beforeEach(() => {
    function Page() {
      // The first page is there at once. Any other stays pending until the test calls `arrive`,
      // which is set only when the fetcher runs for it.
      const [text] = createResource(next, (name) =>
        name === "first" ? name : new Promise<string>((done) => (arrive = done)),
      );
      return <Suspense>{text()}</Suspense>;
    }
    const host = document.body.appendChild(document.createElement("div"));
    dispose = render(
      () => (
        <>
          <input aria-label="Message" />
          <Page />
        </>
      ),
      host,
    );
  });
  afterEach(() => dispose());

  test("while another page loads", async () => {
    await prompt.click();
    const change = startTransition(() => goTo("second"));
    // Lets the change of page get under way before the dialog is asked for.
    await Promise.resolve();
    // `isLoaded` keeps the dialog out of the pending transition. Otherwise it would wait for the
    // second page, which arrives only after the typing below.
    void dialog.show(Search, undefined, { isLoaded: true });
    await vi.waitFor(() => expect(titles()).toEqual(["Recherche"]));
    await search.click();
    await userEvent.keyboard("dupont");
    await expect.element(search).toHaveValue("dupont");
    arrive("second");
    await change;
    // The end of the transition must not build the dialog anew, which would empty its field.
    await expect.element(search).toHaveValue("dupont");
  });

  test("while its own code loads", async () => {
    // Replaced when `Late` is first rendered and its loader runs, so it must not be called before
    // that.
    let load = (_: { default: () => JSX.Element }) => {};
    const Late = lazy(() => new Promise<{ default: () => JSX.Element }>((done) => (load = done)));
    await prompt.click();
    // Awaited only after `load`, since the opening lasts until the code is there. The keys typed
    // meanwhile have no field yet: the stack holds them back and hands them over once something in
    // the layer gets the focus.
    const opening = dialog.show(() => <Late />);
    await userEvent.keyboard("dupont");
    // The page itself stays.
    expect(layers()).toHaveLength(1);
    expect(document.body.textContent).toContain("Ouvrir");
    load({
      default: () => (
        <Dialog title="Société">
          <input aria-label="Recherche" />
        </Dialog>
      ),
    });
    await opening;
    await expect.element(search).toHaveValue("dupont");
    // The page's field had the focus during the typing, so this shows that the keys were stopped
    // and not merely copied.
    await expect.element(page.getByLabelText("Message")).toHaveValue("");
  });
});

// `show` disposes "first" and with it the `Inner` that asked. The new dialog takes over the owner
// of "first", which is the screen, so it survives and still reads "company".
test("dialogs opened from a dialog see the first opener's services and outlive their opener", async () => {
  const Inner = () => {
    const inner = useDialog();
    return (
      <button type="button" onClick={() => inner.show(content("next", () => useContext(Service)))}>
        Suite
      </button>
    );
  };
  await dialog.show(content("first", () => <Inner />));
  await page.getByRole("button", { name: "Suite" }).click();

  await vi.waitFor(() => expect(titles()).toEqual(["next"]));
  expect(layers()[0]?.textContent).toContain("company");
});

test("a shortcut right after Escape opens a dialog with the services of its page", async () => {
  const search = ({ key, ctrlKey }: KeyboardEvent) => {
    // `isInUse` ignores a dialog on its way out, so the shortcut works again as soon as Escape has
    // closed the settings.
    if (key !== "k" || !ctrlKey || dialog.isInUse) return;
    void dialog.show(
      content("search", () => useContext(Service)),
      undefined,
      { isLoaded: true },
    );
  };
  document.addEventListener("keydown", search);
  onTestFinished(() => document.removeEventListener("keydown", search));
  // Opened by the frame, so its owner knows no service. While it leaves, it must not lend that
  // owner to the next dialog, which would then show "none" in place of "company".
  await frame.show(content("settings", () => <input aria-label="Nom" />));
  await userEvent.click(page.getByLabelText("Nom"));
  await userEvent.keyboard("{Escape}{Control>}k{/Control}");
  await vi.waitFor(() => expect(titles()).toEqual(["search"]));
  expect(layers()[0]?.textContent).toContain("company");
});

test("a dialog that was left while it worked closes none that came after it", async () => {
  let finish = () => {};
  const Work = () => {
    // Bound to the dialog around `Work` and to `Work` as caller. "next" has another id and was
    // asked for by `Screen`, so a late call matches nothing.
    finish = useDialog().close;
    return null;
  };
  await dialog.show(content("left", () => <Work />));
  dialog.close();
  await gone();
  await dialog.show(content("next"));
  finish();
  // `removal` is set by the close itself, so this notices a wrong close at once, without waiting
  // for the exit.
  expect(dialog.active?.removal).toBeUndefined();

  await dialog.show(content("working", () => <Work />));
  finish();
  await gone();
});

describe("dismissal by the user", () => {
  // The overlay is clicked near its corner, as its middle may lie beneath the content.
  const ways: [string, () => Promise<void>][] = [
    ["Escape", () => userEvent.keyboard("{Escape}")],
    ["the overlay", () => userEvent.click(overlays()[0] as Element, { position: { x: 4, y: 4 } })],
    ["a close button", () => userEvent.click(layers()[0]?.querySelector("button") as Element)],
  ];

  test.each(ways)("%s closes a dialog, unless only code may", async (_way, dismiss) => {
    const onClose = vi.fn();
    await dialog.show(content("bound"), onClose, { userDismissible: false });
    await dismiss();
    expect(onClose).not.toHaveBeenCalled();

    // Takes the place of "bound" without calling `onClose`, so the single call counted below comes
    // from dismissing "free".
    await dialog.show(content("free"), onClose);
    await dismiss();
    expect(onClose).toHaveBeenCalledOnce();
    await gone();
  });

  test("Escape stays with the dialog, or with a popup opened inside it", async () => {
    const onPageKey = vi.fn();
    document.addEventListener("keydown", onPageKey);
    // Has neither content nor trigger: all that matters here is whether it was registered before
    // or after the dialog opened.
    const popup = (): PopoverLayer => ({ content: () => undefined, trigger: () => undefined });
    const [beneath, inside] = [popup(), popup()];

    // Already there when the dialog opens, so it counts as covered and has no claim to Escape.
    // `inside` comes later and does.
    tolvoPopoverLayers.add(beneath);
    await dialog.show(content("a"));
    tolvoPopoverLayers.add(inside);
    await userEvent.keyboard("{Escape}");
    // The key went on to the page for the popup's sake, and the dialog stayed.
    expect(onPageKey).toHaveBeenCalledOnce();
    expect(dialog.active?.removal).toBeUndefined();

    tolvoPopoverLayers.delete(inside);
    await userEvent.keyboard("{Escape}");
    // With only the covered popup left, the dialog takes the key and stops it at the window, so
    // the count stays at 1.
    expect(onPageKey).toHaveBeenCalledOnce();
    await gone();

    // No dialog is up any more, so the stack no longer listens and the page hears the key: the
    // count goes to 2.
    await userEvent.keyboard("{Escape}");
    expect(onPageKey).toHaveBeenCalledTimes(2);
    document.removeEventListener("keydown", onPageKey);
    // The set is shared by the whole module, so what stays in it would reach the tests that
    // follow.
    tolvoPopoverLayers.clear();
  });
});

test("Escape leaves a page inside the dialog before the dialog itself", async () => {
  const [isPageOpen, setPageOpen] = createSignal(true);
  function InnerPage() {
    // Registered until `InnerPage` is disposed. The first Escape hides the page, which takes the
    // handler away, so the second one finds none and closes the dialog.
    useDialog().escapeBy(() => setPageOpen(false));
    return <p>Nouveau véhicule</p>;
  }
  const inside = () => (
    <Show when={isPageOpen()}>
      <InnerPage />
    </Show>
  );
  await dialog.show(content("a", inside));
  await userEvent.keyboard("{Escape}");
  expect([isPageOpen(), titles()]).toEqual([false, ["a"]]);
  expect(dialog.active?.removal).toBeUndefined();
  await userEvent.keyboard("{Escape}");
  await gone();
});

// Each case names how the form ends and which titles are left. Closing takes the question along
// and then the dialog, so nothing remains; taking away only the form empties the dialog, which
// settles the question and leaves "a".
test.each([
  ["its dialog", () => dialog.close(), []],
  ["the page that its form stood on", (leave: () => void) => leave(), ["a"]],
])(
  "the question whether to leave a form goes with %s, once that was taken",
  async (_, end, left) => {
    const [isThere, setThere] = createSignal(true);
    const form = () => (
      <Show when={isThere()}>
        <form>
          <input aria-label="Nom" />
        </form>
      </Show>
    );
    await dialog.show(content("a", form));
    await page.getByLabelText("Nom").fill("Clio");
    // The first round goes back to the form by Escape on the question; the second stops with the
    // question open, as the end below needs it.
    for (const before of [1, 2]) {
      await userEvent.keyboard("{Escape}");
      await expect.poll(() => titles().length).toBe(2);
      if (before === 2) break;
      // Whoever stays is asked again another time.
      await userEvent.keyboard("{Escape}");
      await expect.poll(titles).toEqual(["a"]);
    }
    end(() => setThere(false));
    await expect.poll(titles).toEqual(left);
  },
);

test("the window doesn’t end before its user was asked about what he typed", async () => {
  // `dispatchEvent` returns false when a listener prevented the default, which is how a page has
  // the browser ask.
  const isAsked = () => !window.dispatchEvent(new Event("beforeunload", { cancelable: true }));
  await dialog.show(
    content("a", () => (
      <form>
        <input aria-label="Nom" />
      </form>
    )),
  );
  expect(isAsked()).toBe(false);
  await page.getByLabelText("Nom").fill("Anne");
  expect(isAsked()).toBe(true);
  // Closing by code asks nothing, even with text entered; once the dialog is gone, so is the
  // reason to hold the window.
  dialog.close();
  await gone();
  expect(isAsked()).toBe(false);
});

test("the focus goes into the dialog and back to where it was", async () => {
  const opener = document.querySelector("button");
  opener?.focus();
  await dialog.show(content("a"));
  await vi.waitFor(() => expect(layers()[0]?.contains(document.activeElement)).toBe(true));
  // "b" inherits the opener of "a". Taking the current focus instead would name an element inside
  // "a", which is removed here.
  await dialog.show(content("b"));
  await vi.waitFor(() => expect(layers()[0]?.contains(document.activeElement)).toBe(true));
  dialog.close();
  await vi.waitFor(() => expect(document.activeElement).toBe(opener));
});

test("an opener that is gone leaves the focus to what took its place", async () => {
  const opener = document.querySelector("button");
  const successor = document.createElement("button");
  // The id ties the two together, as the successor has no text of its own.
  for (const button of [opener, successor]) button?.setAttribute("id", "actions");
  opener?.focus();
  await dialog.show(content("a"));
  opener?.replaceWith(successor);
  dialog.close();
  await vi.waitFor(() => expect(document.activeElement).toBe(successor));
});

test("a row that was settled leaves the focus to the next one", async () => {
  // All three read the same, so the text can't tell which one was meant; only the place can. The
  // title is there to tell them apart when a test fails.
  const rows = ["Lundi", "Mardi", "Mercredi"].map((day) => {
    const row = document.createElement("button");
    row.textContent = "À rapprocher";
    row.title = day;
    document.body.append(row);
    return row;
  });
  rows[1]?.focus();
  await dialog.show(content("a"));
  rows[1]?.remove();
  dialog.close();
  await vi.waitFor(() => expect(document.activeElement).toBe(rows[2]));
  for (const row of rows) row.remove();
});

test.each([
  ["read anew", "<button>Rapprocher</button>"],
  ["settled", ""],
])("a row that was %s has the focus again, and not the next one", async (_, left) => {
  const list = document.body.appendChild(document.createElement("main"));
  const row = (state: string) => `<div><a href="#a">Pièce</a>${state}<button>Menu</button></div>`;
  const buttons = () => [...list.querySelectorAll("button")];
  list.innerHTML = row("") + row("<button>Rapprocher</button>") + row("");
  // The buttons are Menu, Rapprocher, Menu, Menu, so index 1 is the one that only the middle row
  // has.
  buttons()[1]?.focus();
  await dialog.show(content("a"));
  list.children[1]?.replaceWith(document.createRange().createContextualFragment(row(left)));
  dialog.close();
  // Waits for any focus in the list and only then checks the row, so that a stop at the wrong row
  // fails.
  await vi.waitFor(() => expect(list.contains(document.activeElement)).toBe(true));
  expect(document.activeElement?.parentElement).toBe(list.children[1]);
  list.remove();
});

test("what was opened beside the prompt, and is gone, leaves the focus to it", async () => {
  const host = document.body.appendChild(document.createElement("main"));
  host.innerHTML = `<div data-main-field tabindex="0"></div><button>Connecter</button>
    <aside><button>Revue</button></aside>`;
  host.querySelector("button")?.focus();
  await dialog.show(content("a"));
  // "Revue" is now the first button left, yet the main field is expected: it stands beside the
  // lost opener, while the button is in the aside.
  host.querySelector("button")?.remove();
  dialog.close();
  await vi.waitFor(() => expect(document.activeElement).toBe(host.firstElementChild));
  host.remove();
});

test("a button that rests while it asks leaves the focus to what stands beside it", async () => {
  const host = document.body.appendChild(document.createElement("main"));
  host.innerHTML = `<div data-main-field tabindex="0"></div>
    <aside><button>Demander</button><button>Valider</button></aside>`;
  const [beside, opener] = host.querySelectorAll("button");
  opener?.focus();
  // Still in the document but unable to take the focus. The button next to it in the aside is
  // preferred to the main field.
  if (opener) opener.disabled = true;
  await dialog.show(content("a"));
  dialog.close();
  await vi.waitFor(() => expect(document.activeElement).toBe(beside));
  host.remove();
});

test.each([
  ["left", "{Escape}"],
  ["answered", "{Enter}"],
])("a button that rested before it asked has the focus again once that is %s", async (_, key) => {
  const [isGoing, setGoing] = createSignal(false);
  async function go() {
    setGoing(true);
    // What it asks about has to be read first, and the browser takes the focus meanwhile.
    await vi.waitFor(() => expect(document.activeElement).toBe(document.body));
    // `resolve` is passed as `onClose`, which runs when the close begins. The button is thus
    // enabled again while the dialog is still leaving.
    await new Promise<void>((resolve) => void dialog.show(content("a"), resolve));
    setGoing(false);
  }
  show(() => (
    <main>
      <button type="button">Demander</button>
      <button type="button" disabled={isGoing()} onClick={() => void go()}>
        Valider
      </button>
      <input data-main-field />
    </main>
  ));
  const opener = page.getByRole("button", { name: "Valider" });
  (opener.element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(layers()[0]?.contains(document.activeElement)).toBe(true));
  await userEvent.keyboard(key);
  await gone();
  await expect.element(opener, { timeout: 3000 }).toHaveFocus();
});

test("a key that is held presses a button once", async () => {
  const press = vi.fn();
  const opener = document.querySelector("button");
  opener?.addEventListener("click", press);
  opener?.focus();
  // One press with two repeats. The browser would click for each of them; the stack drops repeated
  // Enter on a button, even with no dialog open.
  await userEvent.keyboard("{Enter>3/}");
  expect(press).toHaveBeenCalledOnce();
});
