/*
 * Drives the column filter in a real browser, by clicks and keys. `openFilter` mounts it in a
 * clickable div, keeps the filter value in a signal as a table would, and opens the panel by its
 * funnel. The tests then act on the panel and look at the value the owner holds, at the fields, or
 * at where the focus went.
 */
import { createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../../kit/testing";
import { TolvoColumnFilter } from "./column-filter";
import type { ColumnFilterConfig, ColumnFilterValue } from "./filters";

const button = (name: string) => page.getByRole("button", { name, exact: true });
const box = (name: string) => page.getByRole("checkbox", { name });

/** The filter in a column head, with an owner who keeps what it asks for. */
async function openFilter(config: ColumnFilterConfig, dataValues: unknown[] = []) {
  // The filter reports null for none, which is stored here as undefined, so a cleared filter reads
  // as undefined below.
  const [value, setValue] = createSignal<ColumnFilterValue>();
  // Sits on the div around the filter, so it is called only when a click gets out of the filter.
  const onSort = vi.fn();
  show(() => (
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for a column head
    // biome-ignore lint/a11y/useKeyWithClickEvents: stands for a column head
    <div onClick={onSort}>
      <TolvoColumnFilter
        label="Statut"
        config={config}
        value={value()}
        onChange={(next) => setValue(next ?? undefined)}
        dataValues={dataValues}
      />
    </div>
  ));
  await userEvent.click(button("Filtrer cette colonne : Statut"));
  return { value, onSort };
}

test("amounts: a typed comma counts, signs take turns, and nothing sorts the column", async () => {
  const { value, onSort } = await openFilter({ type: "number", signs: ["Entrée", "Sortie"] });
  const least = page.getByPlaceholder("min");
  // The blank groups thousands and the comma is the decimal sign: the field keeps the text as
  // typed while the filter holds 1200.5.
  await userEvent.type(least, "1 200,5");
  await expect.element(least).toHaveValue("1 200,5");
  expect(value()).toEqual({ type: "number", min: 1200.5 });

  await userEvent.click(button("Entrée"));
  // The second sign replaces the first, and the bound typed before stays.
  await userEvent.click(button("Sortie"));
  expect(value()).toMatchObject({ min: 1200.5, sign: "negative" });

  await userEvent.click(button("Effacer le filtre"));
  expect(value()).toBeUndefined();
  await expect.element(least).toHaveValue("");
  // The button is drawn only while a filter is active, so its own click removes it.
  await expect.element(button("Effacer le filtre")).not.toBeInTheDocument();
  expect(onSort).not.toHaveBeenCalled();
});

test("dates: a year stands for its months, and a first day brings the last one with it", async () => {
  const { value } = await openFilter({ type: "date" }, ["2026-11-02", "2026-12-24", "2025-01-01"]);
  await userEvent.click(box("Novembre"));
  // The data has two months in 2026 and one of them is ticked.
  await expect.element(box("2026")).toHaveAttribute("aria-checked", "mixed");
  // A partly ticked year is completed first; only the next click, on a full year, empties it. With
  // no month and no range left, the filter is gone.
  await userEvent.click(box("2026"));
  expect(value()).toMatchObject({ months: new Set(["2026-11", "2026-12"]) });
  await userEvent.click(box("2026"));
  expect(value()).toBeUndefined();

  const from = page.getByLabelText("Du");
  // No end was given, so it becomes the last day in the data.
  await userEvent.fill(from, "01/12/2026");
  expect(value()).toMatchObject({ from: "2026-12-01", to: "2026-12-24" });
  // Emptying the field must not report an empty day, or the start would jump to 2025-01-01, the
  // first day in the data, while the user is still typing.
  await userEvent.clear(from);
  await userEvent.type(from, "02/11/2026");
  expect(value()).toMatchObject({ from: "2026-11-02", to: "2026-12-24" });
});

test("values are searched, ticked by keyboard, and the last one unticked ends the filter", async () => {
  const { value } = await openFilter({ type: "select-auto" }, ["Pain", "Pâtisserie", "Traiteur"]);
  const search = page.getByPlaceholder("Rechercher...");
  await expect.element(search).toHaveFocus();
  // Two values match "pa", so Enter picks neither.
  await userEvent.keyboard("{Enter} pa{Enter}");
  expect(value()).toBeUndefined();
  await userEvent.keyboard("t ");
  await expect.element(box("Pain")).not.toBeInTheDocument();
  // Enter is held for three key events and then pressed once more; neither the repeats nor the
  // second press may untick the value.
  await userEvent.keyboard("{Enter>3/}{Enter}");
  expect(value()).toEqual({ type: "select", selected: new Set(["Pâtisserie"]) });
  await userEvent.keyboard("{Tab}{ }");
  expect(value()).toBeUndefined();
  // Space works again at once, which shows that the focus stayed on the row just unticked.
  await userEvent.keyboard("{ }");
  expect(value()).toEqual({ type: "select", selected: new Set(["Pâtisserie"]) });
  await userEvent.keyboard("{ }");
  expect(value()).toBeUndefined();

  await userEvent.fill(search, "plomberie");
  await expect.element(page.getByText("Aucun résultat")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expect.element(button("Filtrer cette colonne : Statut")).toHaveFocus();
});

test("after the last control of the panel Tab goes on behind the funnel", async () => {
  await openFilter({ type: "text" });
  // The panel is closed so that the button behind the funnel is on the page before the panel opens
  // again.
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  show(() => <button type="button">Après</button>);
  await userEvent.click(button("Filtrer cette colonne : Statut"));
  await userEvent.click(page.getByRole("dialog").getByRole("textbox"));
  await userEvent.keyboard("{Tab}");
  await expect.element(button("Après")).toHaveFocus();
});
