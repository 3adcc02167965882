/*
 * Drives the checkbox by keyboard, pointer and accessible name, and reads computed styles where
 * the promise is a look.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../testing";
import { Checkbox } from "./checkbox";

/**
 * A locator looks its element up afresh at each use, so one serves several tests.
 */
const box = page.getByRole("checkbox");

test("a checkbox answers to its label and to the keyboard, and shows its focus", async () => {
  const onChange = vi.fn();
  const host = show(() => <Checkbox onChange={onChange}>Écritures validées</Checkbox>);
  const control = host.querySelector("[data-slot=checkbox-checkbox-control]");

  // The space after the Tab is a key too: focus first, then toggle.
  await userEvent.keyboard("{Tab} ");
  await expect.element(box).toBeChecked();
  // The input has the focus, but the ring is drawn on the control beside it.
  expect(control && getComputedStyle(control).boxShadow).toContain("3px");
  await userEvent.click(page.getByText("Écritures validées"));
  await expect.element(box).not.toBeChecked();
  expect(onChange.mock.calls).toEqual([[true], [false]]);
});

test("a hidden label still names the checkbox", async () => {
  show(() => (
    <Checkbox hideLabel description="Pour cette période">
      Validé
    </Checkbox>
  ));
  await expect.element(page.getByRole("checkbox", { name: "Validé" })).toBeInTheDocument();
  await expect.element(box).toHaveAccessibleDescription("Pour cette période");
  // One pixel is what `sr-only` leaves of the label.
  expect(page.getByText("Validé").element().getBoundingClientRect().width).toBe(1);
});

test("a read-only checkbox shows its state and takes no press", () => {
  const host = show(() => <Checkbox readOnly checked />);
  const root = host.querySelector("[data-component=checkbox]");
  const mark = host.querySelector("[data-slot=checkbox-checkbox-indicator]");
  expect(root && getComputedStyle(root).pointerEvents).toBe("none");
  // The mark stays mounted when unchecked, so its presence would prove nothing.
  expect(mark && getComputedStyle(mark).opacity).toBe("1");
  expect(host.querySelector("label")).toBeNull();
});
