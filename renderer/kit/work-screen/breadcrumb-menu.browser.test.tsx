/*
 * Checks when a breadcrumb place becomes a menu button, and what that menu marks and reports.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../testing";
import { TolvoBreadcrumbMenuSegment } from "./breadcrumb-menu";

/**
 * Value and label are the same; without further names the children are an empty list, which counts
 * as having none.
 */
const option = (value: string, ...children: string[]) => ({
  value,
  label: value,
  children: children.map((child) => ({ value: child, label: child })),
});

// The number is how many buttons are expected: 0 where the place is plain text, 1 where it is the
// trigger of a menu.
test.each([
  ["no neighbour", [option("TVA")], 0],
  ["a neighbour", [option("TVA"), option("Liasse")], 1],
  ["places below it", [option("Liasse", "2050")], 1],
])("a place with %s leads there: %#", (_, options, buttons) => {
  const host = show(() => (
    <TolvoBreadcrumbMenuSegment
      variant="leaf"
      value="TVA"
      label="TVA"
      options={options}
      onSelect={() => {}}
    />
  ));
  expect(host.querySelectorAll("button")).toHaveLength(buttons);
});

test("the menu marks the group and the form one is in, and tells every choice", async () => {
  const onSelect = vi.fn();
  show(() => (
    <TolvoBreadcrumbMenuSegment
      variant="ancestor"
      value="Liasse"
      activeValues={["2050"]}
      label="Liasse fiscale"
      options={[option("TVA"), option("Liasse", "2050", "2051")]}
      onSelect={onSelect}
    />
  ));
  await userEvent.click(page.getByRole("button", { name: "Liasse fiscale" }));
  const group = page.getByRole("menuitem", { name: "Liasse" });
  await expect.element(group).toHaveAttribute("data-active", "true");
  await userEvent.click(group);
  const form = page.getByRole("menuitem", { name: "2050" });
  await expect.element(form).toHaveAttribute("data-active", "true");
  expect(form.element().querySelector(".tolvo-canon-menu-check")).not.toBeNull();
  // A group is marked by its attribute alone; the check is for entries that can be chosen.
  expect(group.element().querySelector(".tolvo-canon-menu-check")).toBeNull();
  await userEvent.click(form);
  // Clicking the group opened its submenu without a call, so the form is the single choice told.
  expect(onSelect.mock.calls).toEqual([["2050"]]);
});
