/*
 * Moves the focus by keyboard alone, as a test of keyboard access needs, and presses Enter on what
 * it reached.
 */
import type { Locator } from "playwright";

const MOST_STEPS = 200;

/** Goes on with one key until the target has the focus. */
export async function reach(target: Locator, key = "Tab") {
  await target.waitFor();
  // The focus is checked before each press, so a target that already has it gets no key.
  for (let step = 0; step < MOST_STEPS; step++) {
    if (await target.evaluate((element) => element === document.activeElement)) return;
    await target.page().keyboard.press(key);
  }
  const focus = await target
    .page()
    .locator(":focus")
    .evaluateAll(([first]) => first?.outerHTML);
  throw new Error(`${key} does not lead to ${target}, but to ${focus?.slice(0, 300)}`);
}

export async function press(target: Locator, key?: string) {
  await reach(target, key);
  await target.page().keyboard.press("Enter");
}
