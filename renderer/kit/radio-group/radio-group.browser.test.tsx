/*
 * Checks that a radio group driven by its owner reports choices without applying them itself, that
 * arrow keys move an uncontrolled one, and that empty current values select nothing.
 */
import { createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../testing";
import { RadioGroup } from "./radio-group";

const periods = [
  { id: "month", name: "Mois" },
  { id: "year", name: "Exercice" },
];
const radio = (name: string) => page.getByRole("radio", { name });

test("a choice reaches the owner as its option, and shows once the owner has taken it", async () => {
  const [current, setCurrent] = createSignal(periods[0]);
  const onSelect = vi.fn();
  show(() => (
    <RadioGroup
      aria-label="Période"
      options={periods}
      current={current()}
      value={({ id }) => id}
      label={({ name }) => name}
      onSelect={onSelect}
    />
  ));

  await userEvent.click(page.getByText("Exercice"));
  // The owner receives the option object, not its id. As the mock leaves `current` alone, "Mois"
  // stays checked.
  expect(onSelect.mock.calls).toEqual([[periods[1]]]);
  await expect.element(radio("Mois")).toBeChecked();

  setCurrent(periods[1]);
  await expect.element(radio("Exercice")).toBeChecked();
  setCurrent(undefined);
  await expect.element(radio("Exercice")).not.toBeChecked();
  // Once the owner has cleared the choice, picking the same option again must be reported again.
  await userEvent.click(page.getByText("Exercice"));
  expect(onSelect).toHaveBeenCalledTimes(2);
});

test("arrow keys move the choice, and the indicator lies under it", async () => {
  const host = show(() => <RadioGroup options={["Débit", "Crédit"]} defaultValue="Débit" fill />);
  // The selector's bracket is left open for the caller to close, so that "item][data-checked]" can
  // add a second condition.
  const left = (slot: string) =>
    host.querySelector(`[data-slot=radio-group-${slot}`)?.getBoundingClientRect().left;

  await userEvent.keyboard("{Tab}{ArrowRight}");
  await expect.element(radio("Crédit")).toBeChecked();
  // Waits until the left edges agree, as the indicator may reach its place later than the check
  // does.
  await vi.waitFor(() => expect(left("indicator]")).toBe(left("item][data-checked]")));
});

// The options include "" and 0 themselves, so this shows that such a current value still counts as
// no choice, with the indicator hidden.
test.each(["", 0, undefined])("with %j as its current item, nothing is selected", (current) => {
  const host = show(() => <RadioGroup options={["", 0, "a"]} current={current} />);
  const indicator = host.querySelector("[data-slot=radio-group-indicator]");
  expect(host.querySelector("[data-checked]")).toBeNull();
  expect(indicator && getComputedStyle(indicator).opacity).toBe("0");
});
