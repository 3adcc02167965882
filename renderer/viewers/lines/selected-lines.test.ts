/*
 * Checks the helpers for selected ranges: which lines a range holds, how it is named and what its
 * preview shows. Ranges drawn upwards, such as 7 to 3, must give the same results as those drawn
 * downwards.
 */
import { expect, test } from "vitest";
import { resolveTemplate } from "../../i18n/template";
import { dict } from "../../i18n/ui-fr";
import {
  formatSelectedLineLabel,
  isSingleLineSelection,
  lineInSelectedRange,
  previewSelectedLines,
  type SelectedLineRange,
} from "./selected-lines";

const mixed: SelectedLineRange = { start: 3, end: 8, side: "deletions", endSide: "additions" };

test.each([
  [mixed, 3, "deletions", true],
  [mixed, 3, "additions", false],
  [mixed, 8, "additions", true],
  [mixed, 8, "deletions", false],
  [mixed, 5, "deletions", true],
  [mixed, 5, "additions", true],
  [mixed, 9, undefined, false],
  [{ start: 8, end: 3 }, 5, "additions", true],
  [{ start: 3, end: 8, side: "additions" }, 5, "deletions", false],
  [null, 5, undefined, false],
] as const)("%j holds line %s on the side %s: %s", (range, line, side, isInside) => {
  expect(lineInSelectedRange(range, line, side)).toBe(isInside);
});

test("a range is named from top to bottom, and one line by itself", () => {
  const texts: Record<string, string> = dict;
  const label = (start: number, end: number) =>
    formatSelectedLineLabel({ start, end }, (key, values) =>
      resolveTemplate(texts[key] ?? "", values),
    );
  expect([label(7, 3), label(5, 5)]).toEqual(["les lignes 3 à 7", "la ligne 5"]);
  // Equal numbers on two sides are two different lines.
  expect(isSingleLineSelection({ start: 5, end: 5, side: "deletions", endSide: "additions" })).toBe(
    false,
  );
});

test("a preview has two lines at most, and none from beyond the end", () => {
  const text = "1\n2\n3\n4";
  // Turned round, this is 2 to 4: three lines, of which two are kept.
  expect(previewSelectedLines(text, { start: 4, end: 2 })).toBe("2\n3");
  expect(previewSelectedLines(text, { start: 4, end: 9 })).toBe("4");
  expect(previewSelectedLines(text, { start: 7, end: 9 })).toBeUndefined();
});
