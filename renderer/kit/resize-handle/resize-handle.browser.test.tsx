/*
 * Drives the handle in a browser, with made-up pointer events for drags and real keystrokes for
 * the keyboard. The size lives in a signal that the onResize mock writes, so a reported size comes
 * back as a prop, as it would from a real caller. The tests then compare the calls with the sizes
 * they expect.
 */
import { createSignal } from "solid-js";
import { beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { show } from "../testing";
import { ResizeHandle, type ResizeHandleProps } from "./resize-handle";

const root = document.documentElement;
const onResize = vi.fn();
const onCollapse = vi.fn();

// The body gets an overflow of its own so that the drag test can tell restoring it from clearing
// it. The returned function runs after each test.
beforeEach(() => {
  vi.clearAllMocks();
  document.body.style.overflow = "clip";
  return () => document.body.removeAttribute("style");
});

/**
 * Starts a pane at 300 within 200 to 400 and returns a function that fires pointer events at its
 * handle. The test's props are spread last and so win over these.
 */
function handle(props: Partial<ResizeHandleProps>) {
  const [size, setSize] = createSignal(300);
  onResize.mockImplementation(setSize);
  const host = show(() => (
    <ResizeHandle
      direction="horizontal"
      min={200}
      max={400}
      size={size()}
      onResize={onResize}
      onCollapse={onCollapse}
      {...props}
    />
  ));
  const element = host.querySelector("[data-component=resize-handle]") ?? host;
  // The events bubble because the handle listens for moves and releases on the document.
  return (type: string, x = 0, y = 0, init: PointerEventInit = {}) =>
    element.dispatchEvent(
      new PointerEvent(type, { clientX: x, clientY: y, pointerId: 7, bubbles: true, ...init }),
    );
}

// A vertical handle sits at the start by default, where moving by -30 adds 30. With a maximum of
// 100 under the minimum of 200, the maximum wins.
test.each([
  ["a width towards the end", { direction: "horizontal" }, 30, 0, 330],
  ["a width towards the start", { direction: "horizontal", edge: "start" }, -30, 0, 330],
  ["a height upwards", { direction: "vertical" }, 0, -30, 330],
  ["no further than its maximum", { direction: "horizontal" }, 900, 0, 400],
  ["to its maximum when that is below the minimum", { max: 100 }, 0, 0, 100],
] as const)("a drag moves %s", (_, props, x, y, size) => {
  const pointer = handle(props);
  pointer("pointerdown");
  expect(root.dataset.tolvoPaneResizing).toBe(
    "direction" in props ? props.direction : "horizontal",
  );
  // A move of another pointer must add no call, and neither must the one after the release.
  pointer("pointermove", 50, 50, { pointerId: 8 });
  pointer("pointermove", x, y);
  pointer("pointerup");
  pointer("pointermove", 0, 0);

  expect(onResize.mock.calls).toEqual([[size]]);
  expect(onCollapse).not.toHaveBeenCalled();
  expect(root.hasAttribute("data-tolvo-pane-resizing")).toBe(false);
  expect(document.body.style.overflow).toBe("clip");
});

// A move of -250 leaves 50, under the threshold of 100, although onResize was given 200. In the
// last row the pane stays at 300, under 400.
test.each([
  ["far below the threshold", { collapseThreshold: 100 }, -250, "pointerup", 1],
  ["without a threshold", {}, -350, "pointerup", 0],
  ["interrupted", { collapseThreshold: 100 }, -250, "pointercancel", 0],
  ["without a move, the pane being small already", { collapseThreshold: 400 }, 0, "pointerup", 1],
])("a drag that ends %s", (_, props, x, end, collapses) => {
  const pointer = handle(props);
  pointer("pointerdown");
  if (x) pointer("pointermove", x);
  pointer(end);
  expect(onCollapse).toHaveBeenCalledTimes(collapses);
});

test("other buttons start nothing", () => {
  const pointer = handle({});
  pointer("pointerdown", 0, 0, { button: 2 });
  pointer("pointermove", 30);
  expect(onResize).not.toHaveBeenCalled();
});

test("arrow keys move the edge the way they point, and Enter folds the pane", async () => {
  handle({ edge: "start" });
  await userEvent.tab();
  // At the start edge the left arrow widens: 300 + 16 is 316. After End, the next one asks for 416
  // and gets 400.
  await userEvent.keyboard("{ArrowLeft}{End}{ArrowLeft}{Home}{Enter}");
  expect(onResize.mock.calls).toEqual([[316], [400], [400], [200]]);
  expect(onCollapse).toHaveBeenCalledOnce();
  expect(document.activeElement).toHaveAttribute("aria-valuenow", "200");
});
