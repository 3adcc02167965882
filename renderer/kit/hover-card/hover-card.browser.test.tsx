/*
 * Plays one visit with real pointer and Tab events: past the trigger by keyboard, onto the
 * trigger, onto the card, then away. Delays and gutter are zero, so the pointer crosses no gap on
 * its way to the card.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../testing";
import { HoverCard } from "./hover-card";

test("opens under the pointer, stays while it is on the card, and is no stop for the Tab key", async () => {
  show(() => (
    <>
      <HoverCard trigger="Projet" class="wide" openDelay={0} closeDelay={0} gutter={0}>
        Boulangerie Lefèvre
      </HoverCard>
      <button type="button">Suite</button>
    </>
  ));
  const card = page.getByText("Boulangerie Lefèvre");
  // The first Tab has to land on the button after the trigger, though the trigger comes first in
  // the page.
  await userEvent.tab();
  await expect.element(page.getByRole("button", { name: "Suite" })).toHaveFocus();

  await userEvent.hover(page.getByText("Projet"));
  await expect.element(card).toBeVisible();
  // The text lies in the body slot, and the caller's class belongs to the content element around
  // that.
  expect(card.element().parentElement).toHaveClass("wide");
  await userEvent.hover(card);
  await expect.element(card).toBeVisible();
  await userEvent.hover(page.getByRole("button", { name: "Suite" }));
  await expect.element(card).not.toBeInTheDocument();
});
