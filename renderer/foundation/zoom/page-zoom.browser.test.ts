/*
 * Drives the zoom with real key and wheel events on the window, against a bridge made of plain
 * functions. `start` returns the zoom together with `asked`, the factors requested in order, and
 * `report`, through which a test plays the main process. Events are dispatched synchronously, so
 * `asked` is filled at once, while answers of the bridge need a wait.
 */
import { expect, test, vi } from "vitest";
import { createPageZoom } from "./page-zoom";

function start(setZoomFactor = async (_factor: number) => {}, factor = 1) {
  const asked: number[] = [];
  const report: { zoom?: (factor: number) => void } = {};
  const zoom = createPageZoom(
    {
      getZoomFactor: async () => factor,
      setZoomFactor: (factor) => {
        // Noted before the answer, so refused factors are listed too.
        asked.push(factor);
        return setZoomFactor(factor);
      },
      onZoomFactorChanged: (listener) => {
        report.zoom = listener;
        return () => {};
      },
      getPinchZoomEnabled: async () => true,
      setPinchZoomEnabled: async () => {},
      onPinchZoomEnabledChanged: () => () => {},
    },
    false,
  );
  // The mac flag above is false, so Ctrl is the command key in these tests.
  return { ...zoom, asked, report };
}

const press = (key: string, modifiers: KeyboardEventInit = { ctrlKey: true }) =>
  window.dispatchEvent(new KeyboardEvent("keydown", { key, cancelable: true, ...modifiers }));

const pinch = (deltaY: number) =>
  window.dispatchEvent(new WheelEvent("wheel", { deltaY, ctrlKey: true, cancelable: true }));

test("the keyboard zooms in steps, and only with the command key held", async () => {
  const { asked, webviewZoom } = start();
  // No answer arrives between these presses, so each step has to count from the last requested
  // factor, not from the shown one.
  for (const key of ["=", "+", "-", "0"]) press(key);
  press("=", { metaKey: true });
  press("à", { ctrlKey: true, code: "Digit0" });
  expect(asked).toEqual([1.2, 1.4, 1.2, 1, 1]);
  await vi.waitFor(() => expect(webviewZoom()).toBe(1));
});

test("a page that was loaded anew goes on from the window's factor", async () => {
  const { asked, webviewZoom } = start(undefined, 1.4);
  await vi.waitFor(() => expect(webviewZoom()).toBe(1.4));
  press("=");
  // 1.4 + 0.2 needn't be exactly 1.6 in floating point.
  expect(asked[0]).toBeCloseTo(1.6);
});

test("a refused factor leaves the next step at the factor that is shown", async () => {
  const { asked, report } = start(async () => {
    throw new Error("no window");
  });
  // 12 is clamped to 10, so the next step down asks for 9.8.
  report.zoom?.(12);
  press("-");
  // Lets the refusal arrive. It puts the request back to 10; otherwise the second press would ask
  // for 9.6.
  await new Promise((done) => setTimeout(done));
  press("-");
  expect(asked).toEqual([9.8, 9.8]);
});

test("a pinch zooms once it has crossed its threshold", async () => {
  const { asked } = start();
  // Pinches are ignored until the bridge has answered that they are enabled.
  await new Promise((done) => setTimeout(done));
  // Four events add up to -20 and only start the pinch. The fifth counts -5, a quarter of a step
  // of 0.2, hence 1.05; the sixth makes it -10, hence 1.1.
  for (let count = 0; count < 6; count++) pinch(-5);
  expect(asked).toEqual([1.05, 1.1]);
});
