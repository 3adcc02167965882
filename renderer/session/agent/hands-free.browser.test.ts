/*
 * Plays a user who is typing or has a menu open, and checks that an action waits until they are
 * done and then runs by itself.
 */
import { createRoot } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { createHandsFree } from "./hands-free";

test.each([
  ["a field of a piece", "<input>", "input"],
  ["an open menu", '<div role="menu" tabindex="-1"></div>', "div"],
])("what the agent shows waits for %s", async (_, html, selector) => {
  // Expanded and with a menu, yet only a folder: if it counted as an open menu, nothing would ever
  // be shown.
  const folder = '<p role="treeitem" aria-haspopup="menu" aria-expanded="true"></p>';
  // Beside what other files keep in the page they share, such as the drawings of icons.
  const host = document.body.appendChild(document.createElement("div"));
  onTestFinished(() => host.remove());
  host.innerHTML = `${folder}${html}<button type="button">Sauvegarder</button>`;
  const element = host.querySelector<HTMLElement>(selector);
  element?.focus();
  const shown: string[] = [];
  const { whenFree, end } = createRoot((end) => ({ whenFree: createHandsFree(), end }));
  whenFree(() => shown.push("la vue"));
  await userEvent.keyboard("papier");
  expect(shown).toEqual([]);

  // The click that saves is still the user's.
  if (selector === "div") element?.remove();
  await userEvent.click(host.querySelector("button") as HTMLElement);
  // The hands are free now, but the click was less than a second ago.
  expect(shown).toEqual([]);
  await vi.waitFor(() => expect(shown).toEqual(["la vue"]), 3_000);
  // With nothing waiting and no field in use, the action runs within the call.
  whenFree(() => shown.push("la suite"));
  expect(shown).toHaveLength(2);
  end();
});
