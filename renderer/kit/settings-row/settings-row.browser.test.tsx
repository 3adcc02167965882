/*
 * Checks the settings rows in a browser: when a description appears, how a select row is named and
 * what it reports, and what a click on a title does to the control beside it.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { Switch } from "../switch/switch";
import { show } from "../testing";
import { SettingsRow, SettingsSelectRow } from "./settings-row";

test("a description of 0 shows, an empty one does not", () => {
  const host = show(() => [
    <SettingsRow title="A" description={0} />,
    <SettingsRow title="B" description="" />,
  ]);
  // Guards against a plain truth test, which would drop the 0 along with the empty string.
  const descriptions = host.querySelectorAll(".tolvo-canon-fieldrow-desc");
  expect([...descriptions].map(({ textContent }) => textContent)).toEqual(["0"]);
});

test("a select row is named by its title, and tells real changes only", async () => {
  const onSelect = vi.fn();
  show(() => (
    <SettingsSelectRow
      title="TVA"
      options={[
        { value: "month", label: "Mensuelle" },
        { value: "quarter", label: "Trimestrielle" },
      ]}
      current="month"
      onSelect={onSelect}
    />
  ));
  // `current` stays "month" throughout, so the trigger has the same name in both rounds. The first
  // round chooses what is already chosen and must stay silent; only the second may report.
  for (const name of ["Mensuelle", "Trimestrielle"]) {
    await userEvent.click(page.getByRole("button", { name: "TVA Mensuelle" }));
    await expect.element(page.getByRole("listbox", { name: "TVA" })).toBeVisible();
    await userEvent.click(page.getByRole("option", { name }));
  }
  expect(onSelect.mock.calls).toEqual([["quarter"]]);
});

test("a click on a name leads into its field, and turns its switch", async () => {
  const onChange = vi.fn();
  show(() => [
    <SettingsRow title="Numéro">
      <input />
    </SettingsRow>,
    <SettingsRow title="Acompte">
      <Switch onChange={onChange} />
    </SettingsRow>,
  ]);
  await userEvent.click(page.getByText("Numéro"));
  await expect.element(page.getByRole("textbox")).toHaveFocus();
  await userEvent.click(page.getByText("Acompte"));
  // One call with true: the click turned the switch exactly once.
  expect(onChange.mock.calls).toEqual([[true]]);
});
