/*
 * Checks in a browser which window counts as the start of the application, with an iframe standing
 * for each window.
 */
import { expect, onTestFinished, test } from "vitest";
import { isFirstWindow } from "./first-window";

test("only the first window is a start, until all have closed", async () => {
  // A frame holds locks of its own, and loses them when it goes.
  const open = async () => {
    const frame = document.body.appendChild(document.createElement("iframe"));
    onTestFinished(() => frame.remove());
    const isFirst = await isFirstWindow(frame.contentWindow?.navigator.locks);
    return { isFirst, close: () => frame.remove() };
  };
  const first = await open();
  const second = await open();
  first.close();
  // The second was queued for the lock and took it over when the first went, so the third still
  // finds it held.
  const third = await open();
  expect([first, second, third].map(({ isFirst }) => isFirst)).toEqual([true, false, false]);
  second.close();
  third.close();
  expect((await open()).isFirst).toBe(true);
});
