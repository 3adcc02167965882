/*
 * Checks zoom steps and the pinch setting on fake windows that record in pushed what their page is
 * told. pinchZoom builds these with one settings map, empty at first, which counts as pinch zoom
 * off.
 */
import { expect, test } from "vitest";
import type { ShellWindows } from "../../platform/shell/shell";
import { fakeWindow } from "../fixtures/shell";
import type { SettingsStores } from "../settings/stores";
import { createPinchZoom, steppedZoom } from "./zoom";

function pinchZoom(...zooms: number[]) {
  const settings = new Map<string, unknown>();
  const stores = { open: () => settings } as unknown as SettingsStores;
  const opened = zooms.map(fakeWindow);
  const windows = { all: () => opened.map(({ window }) => window) } as unknown as ShellWindows;
  return { zoom: createPinchZoom(windows, stores), opened };
}

// Near the ends a step is shorter: 9.9 goes to 10 and 0.3 to 0.2, not a full 0.2 away.
test.each([
  [1, "in", 1.2],
  [0.3, "out", 0.2],
  [9.9, "in", 10],
] as const)("a step from %d %s ends at %d", (factor, direction, expected) => {
  expect(steppedZoom(factor, direction)).toBe(expected);
});

test("while pinch zoom is off, a gesture brings a page back to full size", async () => {
  const { zoom, opened } = pinchZoom(1.5);
  for (const { window, pushed } of opened) {
    await zoom.gesture(window, "in");
    expect(window.zoomFactor()).toBe(1);
    expect(pushed).toEqual([["zoom-factor-changed", 1]]);
  }
});

test("switching pinch zoom tells every window, and off resets their zoom", async () => {
  const { zoom, opened } = pinchZoom(1, 1.5);
  await zoom.setEnabled(true);
  expect(opened.map(({ window }) => window.zoomFactor())).toEqual([1, 1.5]);
  await zoom.setEnabled(false);
  for (const { pushed } of opened) {
    // Switching on may have pushed messages before, so just the last two are compared. The window
    // already at 1 is told its factor as well.
    expect(pushed.slice(-2)).toEqual([
      ["pinch-zoom-enabled-changed", false],
      ["zoom-factor-changed", 1],
    ]);
  }
});
