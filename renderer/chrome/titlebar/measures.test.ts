/*
 * Checks the title bar's sizes by system and zoom: on Windows 0.2 counts as 0.25, so 40 / 0.25 =
 * 160.
 */
import { expect, test } from "vitest";
import { titlebarMeasures } from "./measures";

test.each([
  ["macos", 0.5, { minHeight: 80, left: 168, scale: 1 }],
  ["windows", 0.2, { minHeight: 160, right: 138, scale: 4 }],
  ["windows", 2, { minHeight: 40, right: 69, scale: 1 }],
  ["linux", 0.5, { scale: 1 }],
] as const)("on %s at zoom %f the system's buttons keep their room", (system, zoom, measures) => {
  expect(titlebarMeasures(system, zoom)).toEqual(measures);
});
