/*
 * Operates one switch first by keyboard, then by pointer, and checks state, focus ring and
 * reported values.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../testing";
import { Switch } from "./switch";

test("a switch answers to the pointer and the keyboard, and shows its focus", async () => {
  const onChange = vi.fn();
  const host = show(() => <Switch onChange={onChange}>Sauvegarde automatique</Switch>);
  const control = host.querySelector<HTMLElement>("[data-slot=switch-control]");
  const item = page.getByRole("switch", { name: "Sauvegarde automatique" });

  // Tab brings the focus to the switch and the space turns it on.
  await userEvent.keyboard("{Tab} ");
  await expect.element(item).toBeChecked();
  // Read before the click, while the focus still comes from the keyboard.
  expect(control && getComputedStyle(control).boxShadow).toContain("3px");
  control?.click();
  await expect.element(item).not.toBeChecked();
  // One call per change, each with the new state.
  expect(onChange.mock.calls).toEqual([[true], [false]]);
});
