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
    expect([name.bottom > field.top, name.right <= field.left]).toEqual([true, true]);
  }
  await expect.element(page.getByRole("button", { name: "Noter" })).toBeDisabled();
});
