/*
 * Renders the form for missing amounts in a real browser, once to measure where labels and fields
 * stand and once to see how typed text is read. The second test plays the caller: it holds the
 * typed text in a store and collects what is told.
 */
import { createStore } from "solid-js/store";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { show } from "../kit/testing";
import { MissingAmounts } from "./missing-amounts";
import "./summary.css";

test("each amount that is asked for stands beside its own label", async () => {
  const amounts = ["TVA collectée", "TVA déductible"].map((label) => ({ cell_ref: label, label }));
  const none = { typed: {}, onType: () => undefined, onTold: async () => undefined };
  show(() => <MissingAmounts amounts={amounts} {...none} />);
  const place = (element: Element) => element.getBoundingClientRect();
  for (const { label } of amounts) {
    const field = place(page.getByLabelText(label).element());
    const name = place(page.getByText(label).element());
    // The label must reach below the top edge of its field and end before its left edge, so a
    // label stacked above the field fails.
    expect([name.bottom > field.top, name.right <= field.left]).toEqual([true, true]);
  }
  await expect.element(page.getByRole("button", { name: "Noter" })).toBeDisabled();
});

test("an amount that can't be read is marked, and nothing is noted without it", async () => {
  const amounts = [
    { cell_ref: "22A", label: "Part déduite", unit: "%" },
    { cell_ref: "I1", label: "Base à 20" },
    { cell_ref: "I2", label: "Base à 10" },
    { cell_ref: "I4", label: "Base à 5,5" },
  ] as const;
  // The setter of a store merges what it is given, so typing in one box leaves the text of the
  // others.
  const [typed, setTyped] = createStore({});
  const given: unknown[] = [];
  const onTold = async (told: unknown) => void given.push(told);
  show(() => <MissingAmounts amounts={amounts} typed={typed} onType={setTyped} onTold={onTold} />);
  const field = (label: string) => page.getByLabelText(label);
  const note = page.getByRole("button", { name: "Noter" });
  await field("Part déduite").fill("66,2 %");
  await field("Base à 20").fill("5 400,60");
  // The last two characters are letters, not zeros, so the text is no number.
  await field("Base à 5,5").fill("1 2OO");
  await expect.element(note).toBeDisabled();
  await expect.element(page.getByRole("alert")).toHaveTextContent("Nombre positif attendu");
  await expect.element(field("Base à 5,5")).toHaveAttribute("aria-invalid", "true");
  await expect.element(field("Base à 10")).not.toHaveAttribute("aria-invalid");

  await field("Base à 5,5").fill("1 200");
  await note.click();
  // 5400.60 is rounded to 5401, the share keeps its decimal, and the empty box is left out rather
  // than told as 0.
  expect(given).toEqual([
    [
      { cell_ref: "22A", amount: 66.2 },
      { cell_ref: "I1", amount: 5401 },
      { cell_ref: "I4", amount: 1200 },
    ],
  ]);
  await expect.element(field("Part déduite")).toHaveValue("66,2");
});
