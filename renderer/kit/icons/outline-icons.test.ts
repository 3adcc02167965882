/*
 * Checks how the spellings of an icon's name lead to one drawing, and that every name offered to
 * files has one.
 */
import { expect, test } from "vitest";
import { outlineIconNames, outlinePath, resolveIcon } from "./outline-icons";

// "BarChart3" becomes "bar-chart-3", a former name of "chart-column". "ArrowDown01" becomes
// "arrow-down-01", which doesn't exist, so the search through all names has to find it.
test.each([
  ["BarChart3", "chart-column"],
  ["bar-chart-3", "chart-column"],
  ["Building2", "building-complex"],
  ["CircleHelp", "circle-question-mark"],
  ["file-check-corner", "file-check-corner"],
  ["ArrowDown01", "arrow-down-0-1"],
  ["AArrowDown", "a-arrow-down"],
  ["users", "users"],
  ["constructor", undefined],
  ["", undefined],
  [undefined, undefined],
])("the icon %s is drawn as %s", (name, icon) => {
  expect(resolveIcon(name)).toBe(icon);
});

test("each name that a file can get has a drawing, also where icons share one", () => {
  // Path data begins with a move, so a name without a drawing or with an empty one is listed here.
  expect(outlineIconNames().filter((name) => !outlinePath(name)?.startsWith("M"))).toEqual([]);
  expect(outlineIconNames()).toContain("TrendingUp");
});
