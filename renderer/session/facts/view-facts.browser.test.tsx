/*
 * Renders a one-row table in a browser to check alignment and number format by column kind.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { show } from "../../kit/testing";
import { ViewFacts } from "./view-facts";

test("amounts and counts stand at the right, and only amounts have cents", async () => {
  const row = { name: "Garage du Pont", total_pages: 12, open_balance: 340 };
  // The kind decides the format, since both values are plain whole numbers in the row.
  const kinds = { name: "text", total_pages: "number", open_balance: "amount" } as const;
  show(() => <ViewFacts columns={Object.keys(row)} kinds={kinds} rows={[row]} />);
  await expect.element(page.getByText("340,00")).toHaveAttribute("data-align", "right");
  // An exact match, so that a longer text containing 12 can't be taken for the cell.
  await expect
    .element(page.getByText("12", { exact: true }))
    .toHaveAttribute("data-align", "right");
});
