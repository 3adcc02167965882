/*
 * Checks in a real browser that typing on the closed company search opens it and loses no letter.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../../kit/testing";
import { CompanySelector } from "./company-selector";

test("what is typed on the closed search begins it", async () => {
  show(() => <CompanySelector onSelect={() => {}} search={async () => []} />);
  // Focused, not clicked: the keys alone have to open it.
  page.getByRole("button", { name: "Recherche entreprise" }).element().focus();
  await userEvent.keyboard("Garage du Pont");
  await expect.element(page.getByRole("textbox")).toHaveValue("Garage du Pont");
});
