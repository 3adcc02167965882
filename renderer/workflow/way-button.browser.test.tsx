/*
 * Opens the menu of a WayButton in a browser and checks that its longest choice is not cut off;
 * the measured widths need real layout.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { DialogProvider } from "../kit/dialog/stack";
import { show } from "../kit/testing";
import { WayButton } from "./way-button";

test("choices that begin alike are read to their ends", async () => {
  const losses = "En déduisant 3 900,00 € de pertes antérieures";
  const choices = [`${losses} et 950,00 € de dividendes exonérés`, losses].map((label) => ({
    label,
    go: () => undefined,
  }));
  show(() => (
    <DialogProvider>
      <WayButton way={{ label: "Calculer", go: () => undefined, choices }} />
    </DialogProvider>
  ));
  await page.getByRole("button", { name: "Calculer" }).click();
  // Anchored at the end, so it finds only the longer of the two labels.
  const longest = page.getByText(/dividendes exonérés$/);
  await expect.element(longest).toBeVisible();
  const label = longest.element();
  // Text that is clipped sideways has a scroll width beyond its client width.
  expect(label.scrollWidth).toBeLessThanOrEqual(label.clientWidth);
});
