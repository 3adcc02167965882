/*
 * Mounts a shimmering label in a real browser and follows its `data-run` flag, and the CSS
 * animation that hangs on it, through switching on and off.
 */
import { createSignal } from "solid-js";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { show } from "../testing";
import { TextShimmer } from "./text-shimmer";

test("the sweep goes on until the plain text is back", async () => {
  const [isActive, setActive] = createSignal(false);
  const host = show(() => <TextShimmer text="Analyse" active={isActive()} offset={4} />);
  expect(page.getByRole("img", { name: "Analyse" }).query()).not.toBeNull();
  const sweep = host.querySelector<HTMLElement>('[data-slot="text-shimmer-char-shimmer"]');
  const animations = () =>
    sweep?.getAnimations().filter((one) => one instanceof CSSAnimation).length;
  expect([sweep?.dataset.run, animations()]).toEqual(["false", 0]);

  setActive(true);
  expect([sweep?.dataset.run, animations()]).toEqual(["true", 1]);
  // Switching on again cancels the pending 220 ms timer, so just the last switch-off counts, and
  // right after it the flag still reads true.
  setActive(false);
  setActive(true);
  setActive(false);
  expect(sweep?.dataset.run).toBe("true");
  await expect.poll(() => sweep?.dataset.run).toBe("false");
});
