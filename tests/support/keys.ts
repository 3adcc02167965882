import type { Locator } from "playwright";

const MOST_STEPS = 200;

/** Goes on with one key until the target has the focus. */
export async function reach(target: Locator, key = "Tab") {
  await target.waitFor();
  let element = await target.elementHandle();
  for (let step = 0; step < MOST_STEPS; step++) {
    // Looked for once, since finding it by its role takes longer than a step; what was drawn anew is another.
    const state = await element?.evaluate((found) =>
      found === document.activeElement ? "reached" : found.isConnected ? "elsewhere" : "gone",
    );
    if (state === "reached") return;
    if (state !== "elsewhere") element = await target.elementHandle();
    else await target.page().keyboard.press(key);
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
