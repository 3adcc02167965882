/*
 * Runs the tabs in a real browser, since focus, visibility and the default action of a mouse
 * button are what is checked. Each test mounts its own tabs through `show` and finds them by role,
 * as a user of assistive technology would.
 */
import { For } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../testing";
import { Tabs } from "./tabs";

const tab = (name: string) => page.getByRole("tab", { name });

test("arrow keys choose the tab, and a panel kept mounted keeps its state out of sight", async () => {
  show(() => (
    <Tabs defaultValue="view">
      <Tabs.List>
        <Tabs.Trigger value="view">Vue</Tabs.Trigger>
        <Tabs.Trigger value="data">Données</Tabs.Trigger>
      </Tabs.List>
      <Tabs.Content value="view" forceMount>
        <input aria-label="Filtre" />
      </Tabs.Content>
      <Tabs.Content value="data">Tableau</Tabs.Content>
    </Tabs>
  ));
  const filter = page.getByLabelText("Filtre");
  await userEvent.type(filter, "401");

  // Typing left the focus in the input. A click on the tab that is already chosen brings it to the
  // tab list, where the arrow keys are heard.
  await userEvent.click(tab("Vue"));
  await userEvent.keyboard("{ArrowRight}");
  await expect.element(tab("Données")).toHaveFocus();
  await expect.element(page.getByRole("tabpanel")).toHaveTextContent("Tableau");
  await expect.element(filter).not.toBeVisible();

  await userEvent.keyboard("{ArrowLeft}");
  await expect.element(filter).toHaveValue("401");
  await expect.element(filter).toBeVisible();
  // Without `forceMount` a panel leaves the document when another is chosen; the filter above was
  // only hidden, which is why it still holds "401".
  await expect.element(page.getByText("Tableau")).not.toBeInTheDocument();
});

test("a middle click anywhere on a tab closes it once, selects nothing and pastes nothing", async () => {
  const close = vi.fn();
  const pastes: boolean[] = [];
  // The window hears the release after the tab's own handler, so `defaultPrevented` is settled by
  // then. True stands for a release whose default action, such as a paste, may go on.
  const onRelease = (event: MouseEvent) => pastes.push(!event.defaultPrevented);
  window.addEventListener("mouseup", onRelease);
  onTestFinished(() => window.removeEventListener("mouseup", onRelease));
  show(() => (
    <Tabs defaultValue="a">
      <Tabs.List>
        <Tabs.Trigger value="a">Un</Tabs.Trigger>
        <Tabs.Trigger value="b" onMiddleClick={close} closeButton="×" hideCloseButton>
          Deux
        </Tabs.Trigger>
      </Tabs.List>
    </Tabs>
  ));

  await userEvent.click(tab("Un"), { button: "middle" });
  await userEvent.click(tab("Deux"), { button: "middle" });
  // Press, release and auxclick all run through one handler in the trigger, but only the auxclick
  // hands it the action.
  expect(close).toHaveBeenCalledOnce();
  // The first tab can't be closed: what it does with this button is the system's.
  expect(pastes).toEqual([true, false]);
  await expect.element(tab("Un")).toHaveAttribute("aria-selected", "true");
  await expect.element(page.getByText("×")).not.toBeVisible();
});

test("a panel is named by its tab and found by arrows, whatever signs its key has", async () => {
  // Between them the keys hold a slash, quotes, blanks, backslashes and a per cent sign. Inside
  // the tabs `100 %.pdf` becomes `100%20%25.pdf`, and `onChange` must give the original back.
  const keys = ['Relevés/"novembre" 2026.pdf', "C:\\Relevés\\100 %.pdf"];
  const change = vi.fn();
  show(() => (
    <Tabs defaultValue={keys[0]} onChange={change}>
      <Tabs.List>
        <For each={keys}>{(key) => <Tabs.Trigger value={key}>Onglet {key}</Tabs.Trigger>}</For>
      </Tabs.List>
      <For each={keys}>{(key) => <Tabs.Content value={key}>{key}</Tabs.Content>}</For>
    </Tabs>
  ));
  await userEvent.click(tab("novembre"));
  await userEvent.keyboard("{ArrowRight}");
  await expect.element(page.getByRole("tabpanel", { name: "100 %" })).toBeVisible();
  expect(change).toHaveBeenLastCalledWith(keys[1]);
});
