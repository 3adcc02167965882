/*
 * Checks the parts of the side panel that need real layout, frames, window events or promises: the
 * tab strip, the dragging of panes and the opening of a review file. Each test drives one of them
 * from outside and stops or disposes what it attached.
 */
import { createRoot } from "solid-js";
import { expect, test, vi } from "vitest";
import { createOpenReviewFile } from "./openers";
import { createSizing } from "./sizing";
import { createFileTabListSync } from "./tab-strip";

/**
 * The first frame is asked for before the strip's observer asks for its own, so one frame alone
 * would end the wait ahead of the update.
 */
const frames = () =>
  new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));

test("the strip shows the tab opened last, and turns with an upright wheel", async () => {
  const strip = document.body.appendChild(document.createElement("div"));
  strip.style.cssText = "display: flex; width: 200px; overflow: auto";
  const addTab = (place: "append" | "prepend" = "append") => {
    const tab = document.createElement("div");
    tab.style.cssText = "flex: none; width: 90px; height: 20px";
    strip[place](tab);
  };
  let contextOpen = false;
  // Calls are only recorded, so the strip stays at 0 and the wheel steps below start from there.
  const scrollTo = vi.spyOn(strip, "scrollTo").mockImplementation(() => {});
  const stop = createFileTabListSync(strip, () => contextOpen);
  addTab();
  await frames();
  // One tab of 90 fits into 200, so the scroll width didn't grow.
  expect(scrollTo).not.toHaveBeenCalled();
  addTab();
  addTab();
  // Two tabs added together cause one scroll, to 3 * 90 - 200 = 70.
  await frames();
  contextOpen = true;
  addTab("prepend");
  await frames();
  // A narrower strip isn't scrolled, so this adds no call.
  strip.lastElementChild?.remove();
  await frames();
  // Neither way does it leave the chosen tab.
  strip.firstElementChild?.setAttribute("data-selected", "");
  addTab();
  addTab();
  // Five tabs would scroll to 450 - 200 = 250, but the chosen tab starts at 0 and holds the strip
  // there.
  await frames();
  expect(scrollTo.mock.calls.map(([options]) => options)).toEqual(
    [70, 0, 0].map((left) => ({ left, behavior: "smooth" })),
  );

  const turn = (deltaX: number, deltaY: number) => {
    const wheel = new WheelEvent("wheel", { deltaX, deltaY, cancelable: true });
    strip.dispatchEvent(wheel);
    return [strip.scrollLeft, wheel.defaultPrevented];
  };
  // The step is 50 whatever the wheel's delta. A turn that is as much sideways as upright is left
  // to the browser.
  expect(turn(0, 3)).toEqual([50, true]);
  expect(turn(5, 5)).toEqual([50, false]);
  expect(turn(0, -120)).toEqual([0, true]);
  stop();
  strip.remove();
});

test("panes follow the pointer until it rests or is let go", () => {
  vi.useFakeTimers();
  const { sizing, dispose } = createRoot((dispose) => ({ sizing: createSizing(), dispose }));
  // The touches fall at 0, 100 and 200 ms. Each restarts the 120 ms, so the end comes at 320, just
  // 20 after the loop.
  for (let step = 0; step < 3; step++) {
    sizing.touch();
    vi.advanceTimersByTime(100);
  }
  expect(sizing.active()).toBe(true);
  vi.advanceTimersByTime(20);
  expect(sizing.active()).toBe(false);
  // `start` sets no timer, so only the released pointer can end this one.
  sizing.start();
  window.dispatchEvent(new PointerEvent("pointerup"));
  expect(sizing.active()).toBe(false);
  dispose();
  vi.useRealTimers();
});

test("a file of the review shows once it is read", async () => {
  const steps: string[] = [];
  let loaded = () => {};
  const open = createOpenReviewFile({
    showAllFiles: () => steps.push("all files"),
    loadFile: () =>
      new Promise<void>((done) => {
        // Keeps the promise open until the test calls `loaded`, so the state before loading can be
        // checked.
        loaded = done;
      }),
    tabForPath: (path) => `file://${path}`,
    openTab: (tab) => steps.push(`open ${tab}`),
    setActive: (tab) => steps.push(`show ${tab}`),
  });
  open("a.md");
  expect(steps).toEqual(["all files"]);
  loaded();
  await vi.waitFor(() => expect(steps.slice(1)).toEqual(["open file://a.md", "show file://a.md"]));
});
