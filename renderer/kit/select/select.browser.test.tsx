/*
 * Drives Select and Combobox in a real browser by keyboard and pointer, and finds them by the
 * roles and names that assistive technology reads. Month is the select that many of the tests
 * share: it holds its own choice and passes it on to a spy. The list takes the focus in the frame
 * after it opens, so tests wait for that focus or poll before they rely on the highlight. The
 * small helpers read the document anew on each call.
 */
import * as KitDialog from "@kobalte/core/dialog";
import { createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { DialogProvider, useDialog } from "../dialog/stack";
import { Popover } from "../popover/popover";
import { show } from "../testing";
import { Combobox, type ComboboxOption } from "./combobox";
import { Select, type SelectProps } from "./select";

/**
 * The tests count on these letters and this order: "f" fits one month, "juil" fits one, and "j"
 * fits three, two of them after Février.
 */
const months = ["Janvier", "Février", "Juin", "Juillet"];
const option = (name: string) => page.getByRole("option", { name });
/**
 * In document order, so that comparing the result also checks how a search sorts.
 */
const rows = () =>
  page
    .getByRole("option")
    .elements()
    .map((row) => row.textContent);
/**
 * Undefined when no row is highlighted.
 */
const highlighted = () => document.querySelector("[data-highlighted]")?.textContent;
/**
 * Gives back a promise that retries until the list is gone; without await the test would go on
 * before that.
 */
const isClosed = () => expect.element(page.getByRole("listbox")).not.toBeInTheDocument();

/**
 * The props are spread before current and onSelect, so a test can't replace the state kept here,
 * and its own onSelect is called after that state has changed.
 */
function Month(props: Partial<SelectProps<string>>) {
  const [month, setMonth] = createSignal<string | undefined>("Février");
  return (
    <Select
      options={months}
      placeholder="Choisir un mois"
      triggerProps={{ "aria-label": "Mois" }}
      {...props}
      current={month()}
      onSelect={(chosen) => {
        setMonth(chosen);
        props.onSelect?.(chosen);
      }}
    />
  );
}
/**
 * The name matches as a part: the whole one also holds the choice, as in "Mois Février".
 */
const trigger = () => page.getByRole("button", { name: "Mois" });

// Goes through one whole use by keys, then opens the list again and leaves it without choosing.
test("by keyboard: opens on the choice, follows arrows and letters, gives the focus back", async () => {
  const onSelect = vi.fn();
  show(() => <Month onSelect={onSelect} />);
  await userEvent.tab();
  await expect.element(trigger()).toHaveAttribute("aria-expanded", "false");
  await expect.element(trigger()).toHaveAccessibleName("Mois Février");
  // The trigger's key handler lets Enter pass. The browser makes a click of it with a detail of 0,
  // and that click opens the list.
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("listbox", { name: "Mois" })).toHaveFocus();
  expect(highlighted()).toBe("Février");

  await userEvent.keyboard("{ArrowDown}");
  expect(highlighted()).toBe("Juin");
  // The "j" already leads on from Juin to Juillet. The longer words "ju", "jui" and "juil" are
  // looked for from the row that is reached, so they stay on it.
  await userEvent.keyboard("juil");
  expect(highlighted()).toBe("Juillet");
  await userEvent.keyboard("{Enter}");
  expect(onSelect).toHaveBeenLastCalledWith("Juillet");
  await expect.element(trigger()).toHaveFocus();
  await expect.element(trigger()).toHaveTextContent("Juillet");
  await isClosed();

  // Closing has forgotten "juil", so this letter begins a new word. It opens the list on Juillet
  // and then moves to Février.
  await userEvent.keyboard("f");
  await expect.poll(highlighted).toBe("Février");
  await userEvent.keyboard("{Escape}");
  await expect.element(trigger()).toHaveFocus();
  // The move to Février was given up with Escape, so the one call is still that for Juillet.
  expect(onSelect).toHaveBeenCalledOnce();
});

// Covers both ways to find nothing: letters typed in a plain list, and a search that leaves a row
// which isn't a find.
test("Enter takes nothing that differs from what was typed", async () => {
  const onSelect = vi.fn();
  const onSelectMultiple = vi.fn();
  const [first, ...others] = months;
  const chosen = first ? [first] : [];
  show(() => (
    <>
      <Select options={others} placeholder="Un" onSelect={onSelect} />
      <Select
        search
        multiple
        options={months}
        currentMultiple={chosen}
        onSelectMultiple={onSelectMultiple}
      />
    </>
  ));
  await userEvent.tab();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("listbox")).toHaveFocus();
  // No month has an "x", so the highlight is taken away and Enter has no option to choose.
  await userEvent.keyboard("x{Enter}{Escape}");
  await isClosed();
  // The trigger of the second select is named after its choice, Janvier.
  await userEvent.click(page.getByRole("button", { name: first }));
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  await userEvent.keyboard("mai");
  // Janvier stays in the list because it is chosen, not because "mai" finds it. If it were
  // highlighted, Enter would act on it and call the spy.
  await expect.poll(rows).toEqual(chosen);
  await userEvent.keyboard("{Enter}");
  expect(onSelect).not.toHaveBeenCalled();
  expect(onSelectMultiple).not.toHaveBeenCalled();
});

// Both events are sent in one go, before the next frame can move the focus to the list. The mouse
// press focuses the trigger, which therefore gets the letter and hands it to the list's handler.
test("a letter that comes before the list is drawn counts", async () => {
  show(() => <Month />);
  const press = { bubbles: true, cancelable: true };
  trigger().element().dispatchEvent(new MouseEvent("mousedown", press));
  document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key: "j", ...press }));
  await expect.element(page.getByRole("listbox")).toHaveFocus();
  // The list opens on Février at place 1, and "j" looks from place 2 on.
  expect(highlighted()).toBe("Juin");
});

// With nothing chosen, the highlight stands on the first row as a fallback, and the letter is
// looked for from place 0. Counted as a real position, it would send "c" on to "Client &
// fournisseur", where "cl" and "cli" would stay.
test("where nothing is chosen yet, a letter means the first option with it", async () => {
  const roles = ["Client", "Client & fournisseur"];
  show(() => <Select options={roles} triggerProps={{ "aria-label": "Mois" }} />);
  await userEvent.tab();
  await userEvent.keyboard("cli");
  await expect.element(page.getByRole("listbox")).toBeVisible();
  expect(highlighted()).toBe("Client");
});

// Tab closes the list and puts the focus back on the trigger, but leaves the browser's own step to
// the next field in place. That is how it ends in the input.
test("Tab goes on from what was typed, and leaves a list that was only opened as it was", async () => {
  show(() => (
    <>
      <Month />
      <input aria-label="Année" />
    </>
  ));
  await userEvent.tab();
  // The first round moves the highlight by letters, so Tab takes Juillet. The second opens the
  // list without moving, so Tab just closes it.
  for (const [keys, chosen] of [
    ["juil", "Juillet"],
    ["{Enter}", "Juillet"],
  ] as const) {
    await userEvent.keyboard(keys);
    await expect.element(page.getByRole("listbox")).toHaveFocus();
    await userEvent.tab();
    await expect.element(page.getByLabelText("Année")).toHaveFocus();
    await expect.element(trigger()).toHaveTextContent(chosen);
    await isClosed();
    // Back to the trigger for the next round.
    await userEvent.tab({ shift: true });
  }
});

// The list closes after each choice in a single select, whether or not the choice is new.
test("choosing the choice again closes the list", async () => {
  const onSelect = vi.fn();
  show(() => <Month onSelect={onSelect} />);
  await userEvent.tab();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("listbox")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await isClosed();
  await expect.element(trigger()).toHaveTextContent("Février");
  // Without clearable, a choice that changes nothing isn't reported.
  expect(onSelect).not.toHaveBeenCalled();
});

// The popup gets its opening height as a minimum, so fewer rows don't make it shrink.
test("a search keeps the popup's height, so that it stays on its side of the trigger", async () => {
  show(() => <Month search />);
  const height = () => document.querySelector<HTMLElement>(".tolvo-canon-menu")?.offsetHeight;
  await userEvent.click(trigger());
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  // Read after the focus has arrived: the minimum height is set in the same frame, just before the
  // focus moves.
  const opened = height();
  await userEvent.keyboard("juil");
  // Juillet is found, and Février stays as the current choice. Waiting for two rows makes sure
  // that the search has taken effect before the height is compared.
  await expect.poll(rows).toHaveLength(2);
  expect(height()).toBe(opened);
});

// The first letter opens the list and moves the focus to the field while its key is still going
// down. Its default action isn't prevented, so the "j" itself lands in the field and isn't lost.
test("what is typed on a closed list begins its search", async () => {
  show(() => <Month search />);
  await userEvent.tab();
  await userEvent.keyboard("juil");
  await expect.element(page.getByRole("combobox")).toHaveValue("juil");
  await userEvent.keyboard("{Enter}");
  await expect.element(trigger()).toHaveTextContent("Juillet");
});

// The choice lies far down at place 48, and each account holds "client". The search therefore
// moves the highlight from there to place 0, and the list has to scroll back up with it.
test("a search has its first find in sight, wherever the choice was", async () => {
  const accounts = Array.from({ length: 60 }, (_, index) => `${600 + index} Client ${index}`);
  show(() => <Select search options={accounts} current={accounts[48]} />);
  await userEvent.click(page.getByRole("button"));
  await expect.element(option("648 Client 48")).toBeInViewport();
  await userEvent.keyboard("client");
  await expect.poll(highlighted).toBe(accounts[0]);
  await expect.element(option("600 Client 0")).toBeInViewport();
});

// Both 512 and 5121 begin with the number, and 512 comes first among the options, so Enter takes
// it. 1512 merely holds the number and moves to the end.
test("a typed number means the account that begins with it, which then comes before one that holds it", async () => {
  const onSelect = vi.fn();
  const accounts = ["1512 — Provisions", "512 — Banques", "5121 — Banque du Port"];
  show(() => <Select search options={accounts} onSelect={onSelect} />);
  await userEvent.click(page.getByRole("button"));
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  await userEvent.keyboard("512");
  await expect.poll(rows).toEqual([accounts[1], accounts[2], accounts[0]]);
  await userEvent.keyboard("{Enter}");
  expect(onSelect).toHaveBeenCalledExactlyOnceWith(accounts[1]);
});

// Enter on a find confirms it, while a click on the current choice without a search clears it.
test("where it may be cleared, choosing the choice again does so, unless it was searched for", async () => {
  const onSelect = vi.fn();
  show(() => <Month search clearable onSelect={onSelect} />);
  await userEvent.click(trigger());
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  // Capitals without the accent still find Février. It is the current choice, so Enter leaves it
  // chosen.
  await userEvent.keyboard("FEV");
  await expect.poll(rows).toEqual(["Février"]);
  await userEvent.keyboard("{Enter}");
  expect(onSelect).not.toHaveBeenCalled();

  await userEvent.click(trigger());
  // The last search isn't kept when the list opens again.
  await expect.element(page.getByRole("combobox")).toHaveValue("");
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  await userEvent.keyboard("juil");
  // The find comes before the current choice, which stays in the list without matching.
  await expect.poll(rows).toEqual(["Juillet", "Février"]);
  await expect.poll(highlighted).toBe("Juillet");
  await userEvent.keyboard("{Escape}");
  await isClosed();
  expect(onSelect).not.toHaveBeenCalled();

  await userEvent.click(trigger());
  await userEvent.click(option("Février"));
  // Clearing is reported as undefined, and the trigger goes back to its placeholder.
  expect(onSelect).toHaveBeenCalledExactlyOnceWith(undefined);
  await expect.element(trigger()).toHaveTextContent("Choisir un mois");
});

// onHighlight returns a function that ends its preview. The calls are logged in one array, so that
// their order is checked as well as their number.
test("a preview follows the pointer once for each option, and ends after the choice", async () => {
  const calls: string[] = [];
  show(() => (
    <>
      <Month
        onSelect={(month) => calls.push(`select ${month}`)}
        onHighlight={(month) => {
          calls.push(month);
          return () => calls.push(`end ${month}`);
        }}
      />
      <button type="button" style={{ "margin-left": "240px" }}>
        Ailleurs
      </button>
    </>
  ));
  await userEvent.click(trigger());
  // Opening marks the current choice without pointing at it, so no preview begins.
  expect(calls).toEqual([]);
  await userEvent.hover(option("Juin"));
  // Moves within the same row, which must not start its preview again.
  await userEvent.hover(option("Juin"), { position: { x: 4, y: 4 } });
  await userEvent.click(option("Juillet"));
  // The preview of Juillet ends after the choice has been reported, not before.
  expect(calls).toEqual(["Juin", "end Juin", "Juillet", "select Juillet", "end Juillet"]);

  // Emptied in place, because the callbacks write to this very array.
  calls.length = 0;
  await userEvent.click(trigger());
  await userEvent.hover(option("Juin"));
  // The button's margin keeps it clear of the popup. A press there closes the list, and the open
  // preview has to end without a choice.
  await userEvent.click(page.getByRole("button", { name: "Ailleurs" }));
  await isClosed();
  expect(calls).toEqual(["Juin", "end Juin"]);
});

test("several can be chosen, in sections", async () => {
  // The chosen object isn't one of the options and has an empty name. It is matched by its value,
  // "2", and the trigger takes its text from the option, "Énergie".
  const [chosen, setChosen] = createSignal<{ id: number; name: string }[]>([{ id: 2, name: "" }]);
  show(() => (
    <Select
      multiple
      options={[
        { id: 1, name: "Loyer" },
        { id: 2, name: "Énergie" },
        { id: 3, name: "Autre" },
      ]}
      value={({ id }) => String(id)}
      label={({ name }) => name}
      groupBy={({ id }) => (id < 3 ? "Locaux" : "")}
      currentMultiple={chosen()}
      onSelectMultiple={setChosen}
    />
  ));
  await userEvent.click(page.getByRole("button", { name: "Énergie" }));
  // The list stays open after each choice, so the next option can be clicked at once.
  await userEvent.click(option("Loyer"));
  await userEvent.click(option("Autre"));
  // Names stand in the order in which they were chosen, not in that of the list.
  await expect.element(page.getByRole("button", { name: "Énergie, Loyer, Autre" })).toBeVisible();
  // A second click on a chosen option takes it out again.
  await userEvent.click(option("Énergie"));
  expect(chosen().map(({ id }) => id)).toEqual([1, 3]);
  // Autre has an empty category, and its section gets no heading.
  expect(
    [...document.querySelectorAll('[data-slot="select-section"]')].map(
      (label) => label.textContent,
    ),
  ).toEqual(["Locaux"]);
});

// No current is passed, so each choice is reported but the trigger keeps its placeholder as its
// name. The locator below stays good for that reason.
test("a combobox searches labels and values, and says when nothing matches", async () => {
  const onSelect = vi.fn();
  const accounts: ComboboxOption[] = [
    { value: "401", label: "Fournisseurs" },
    { value: "411", label: "Clients" },
  ];
  show(() => (
    <Combobox options={accounts} triggerVariant="canon" placeholder="Compte" onSelect={onSelect} />
  ));
  const canon = page.getByRole("button", { name: "Compte" });
  await expect.element(canon).toHaveAttribute("data-empty", "true");
  await userEvent.click(canon);
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  await userEvent.keyboard("zzz");
  await expect.element(page.getByText("Aucun résultat")).toBeVisible();
  // 411000 is shortened to the known value 411, which appears in no label.
  await userEvent.keyboard("{Backspace}{Backspace}{Backspace}411000{Enter}");
  expect(onSelect).toHaveBeenCalledExactlyOnceWith(accounts[1]);
  // Typed on the closed field, as in a form that is filled in by keys.
  await userEvent.keyboard("four{Tab}");
  // The letters opened the list and became a search, whose find Tab takes.
  await vi.waitFor(() => expect(onSelect).toHaveBeenLastCalledWith(accounts[0]));
  await userEvent.click(canon);
  await userEvent.keyboard("{Tab}");
  // The list was merely opened: the first row is highlighted, but nothing was typed, so Tab
  // doesn't take it.
  expect(onSelect).toHaveBeenCalledTimes(2);
});

test("a combobox may take a text that it doesn't know", async () => {
  const onSelect = vi.fn();
  // Makes an option of the typed text as it stands, capitals included.
  const asNew = (text: string) => ({ value: text, label: text });
  const parties = [asNew("Atelier Granger")];
  show(() => (
    <Combobox
      options={parties}
      triggerVariant="canon"
      placeholder="Tiers"
      {...{ onSelect, asNew }}
    />
  ));
  await userEvent.click(page.getByRole("button", { name: "Tiers" }));
  await userEvent.keyboard("atelier granger{Enter}");
  // The known option is taken in its own spelling; one made from the typed text would have small
  // letters and fail here.
  expect(onSelect).toHaveBeenLastCalledWith(parties[0]);
  await userEvent.click(page.getByRole("button", { name: "Tiers" }));
  await userEvent.keyboard("Lys Nord{Enter}");
  // No option matches, so the typed text itself becomes the choice.
  await vi.waitFor(() => expect(onSelect).toHaveBeenLastCalledWith(asNew("Lys Nord")));
});

// Three layers lie on each other, and each has to give the focus back to what opened it.
test("dialog over popover over select: each Escape closes one, from the inside out", async () => {
  // A component of its own, so that useDialog is called beneath the DialogProvider.
  function Screen() {
    const dialog = useDialog();
    const open = () =>
      dialog.show(() => (
        <KitDialog.Content style={{ width: "600px", height: "500px", "pointer-events": "auto" }}>
          <h2>Filtres</h2>
          <Popover triggerAs="button" trigger="Période" title="Période">
            <Month />
          </Popover>
        </KitDialog.Content>
      ));
    return (
      <button type="button" onClick={open}>
        Ouvrir
      </button>
    );
  }
  show(() => (
    <DialogProvider>
      <Screen />
    </DialogProvider>
  ));
  await userEvent.click(page.getByRole("button", { name: "Ouvrir" }));
  await userEvent.click(page.getByRole("button", { name: "Période" }));
  await userEvent.click(trigger());
  await userEvent.click(option("Juin"));
  await isClosed();
  // The popover around the select is still open: choosing in the list didn't count as a press
  // outside it.
  await expect.element(trigger()).toHaveTextContent("Juin");

  await userEvent.click(trigger());
  // The list lets Escape through to the surfaces, and the innermost one closes. The test waits for
  // each closing and for the focus before it presses again.
  await userEvent.keyboard("{Escape}");
  await isClosed();
  await expect.element(trigger()).toHaveFocus();
  await userEvent.keyboard("{Escape}");
  // The select's trigger goes away with the popover, while the dialog below stays.
  await expect.element(trigger()).not.toBeInTheDocument();
  await expect.element(page.getByRole("button", { name: "Période" })).toHaveFocus();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByText("Filtres")).not.toBeInTheDocument();
  await expect.element(page.getByRole("button", { name: "Ouvrir" })).toHaveFocus();
});
