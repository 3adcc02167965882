import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { show } from "../../kit/testing";
import { ViewFacts } from "./view-facts";

test("amounts and counts stand at the right, and only amounts have cents", async () => {
  const row = { name: "Garage du Pont", doc_count: 12, open_balance: 340 };
  show(() => <ViewFacts columns={Object.keys(row)} rows={[row]} />);
  await expect.element(page.getByText("340,00")).toHaveAttribute("data-align", "right");
  await expect
    .element(page.getByText("12", { exact: true }))
    .toHaveAttribute("data-align", "right");
});
