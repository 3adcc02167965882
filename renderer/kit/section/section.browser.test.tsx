/*
 * Browser tests for the parts a section is built from: rows, titles, the table and the plain list
 * of choices. The table's rows live in a signal that typing and removal both write, so its test
 * runs the full circle from event to new props. The lists only record what they report, and their
 * values stay as given.
 */
import { createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { keepLostFocus } from "../../layout/lost-focus";
import { show } from "../testing";
import { SectionFlexTable } from "./flex-table";
import { SectionLabel, SectionRow } from "./section";
import { StaticSelectControl } from "./static-select";

// A missing value becomes a dash, while the text "0" is truthy and shows as it is.
test.each([
  [{}, "—"],
  [{ value: "" }, "—"],
  [{ value: "0" }, "0"],
])("a row without control shows its value: %o", (props, text) => {
  const host = show(() => <SectionRow label="Montant" {...props} />);
  expect(host.querySelector(".tolvo-section-row-value")?.textContent).toBe(text);
});

test("a title counts nothing too, and adds only where one can", async () => {
  const add = vi.fn();
  const host = show(() => [
    <SectionLabel title="Lignes" count={0} onAdd={add} />,
    <SectionLabel title="Liens" />,
  ]);
  const titles = [...host.querySelectorAll(".tolvo-section-label > span")];
  // Only an undefined count is left out, so 0 appears in its brackets.
  expect(titles.map(({ textContent }) => textContent)).toEqual(["Lignes (0)", "Liens"]);
  // The click needs exactly one match, so it also shows that the title without onAdd has no
  // button.
  await userEvent.click(page.getByRole("button", { name: "Ajouter" }));
  expect(add).toHaveBeenCalledOnce();
});

test("rows are taken out down to the least number; typing survives a change, and keys stay near", async () => {
  const [rows, setRows] = createSignal(["a", "b", "c"]);
  show(() => (
    <main ref={keepLostFocus}>
      <SectionFlexTable
        columns={[{ key: "name", label: "Nom" }]}
        rows={rows()}
        minRows={2}
        renderCell={(_, row, position) => (
          <input
            aria-label={`Nom ${position}`}
            value={row()}
            onInput={({ currentTarget }) => setRows(rows().with(position, currentTarget.value))}
          />
        )}
        onRemove={(position) => setRows(rows().toSpliced(position, 1))}
      />
    </main>
  ));
  const first = page.getByRole("textbox", { name: "Nom 0" });
  // Each letter puts a new string into the array. Were rows tied to their values, the first letter
  // would replace the field, and the second would find no focus.
  await userEvent.type(first, "bc");
  await expect.element(first).toHaveFocus();
  // From the first field, five tabs pass its button, the second field and button, and the third
  // field, and stop at the third button. Enter takes that row out.
  await userEvent.keyboard("{Tab>5/}{Enter}");
  expect(rows()).toEqual(["abc", "b"]);
  // Two rows are the least number, so the other two buttons vanish along with the third.
  await expect.element(page.getByRole("button")).not.toBeInTheDocument();
  // The focused button is gone, and the focus has to land on the nearest field left, not on the
  // page.
  await expect.element(page.getByRole("textbox", { name: "Nom 1" })).toHaveFocus();
});

test("a plain list knows its choice as text, and tells the empty one", async () => {
  const onChange = vi.fn();
  const options = [{ value: "3", label: "Trois ans" }];
  // The number 3 has to match the option "3", while "7" matches none and shows the dash.
  show(() => [
    <StaticSelectControl aria-label="Durée" options={options} value={3} onChange={onChange} />,
    <StaticSelectControl
      aria-label="Inconnue"
      options={options}
      value="7"
      emptyValue=""
      onChange={onChange}
    />,
  ]);
  const known = page.getByRole("combobox", { name: "Durée" });
  const unknown = page.getByRole("combobox", { name: "Inconnue" });
  await expect.element(known).toHaveDisplayValue("Trois ans");
  await expect.element(unknown).toHaveDisplayValue("—");
  await userEvent.selectOptions(known, "—");
  await userEvent.selectOptions(unknown, "Trois ans");
  await userEvent.selectOptions(unknown, "—");
  // Choosing the dash reports null, unless the list was given an emptyValue, which is then
  // reported in its place.
  expect(onChange.mock.calls).toEqual([[null], ["3"], [""]]);
});
