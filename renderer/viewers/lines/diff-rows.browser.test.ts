/*
 * Checks how ranges drawn on a diff are put in order and previewed, first with a diff of two whole
 * files, then with a bare patch that knows only the lines of its hunk.
 */
import { parseDiffFromFile, parsePatchFiles } from "@pierre/diffs";
import { expect, test } from "vitest";
import { fixDiffSelection, previewDiffLines } from "./diff-rows";

const file = (contents: string) => ({ name: "a.txt", contents });
// Line 2 became two lines.
const diff = parseDiffFromFile(file("un\ndeux\ntrois\n"), file("un\n2\n2 bis\ntrois\n"));

test("a range begins at its upper line; side by side, changed lines share a row", () => {
  const upwards = { start: 2, end: 2, side: "additions", endSide: "deletions" } as const;
  expect(fixDiffSelection(diff, false, upwards)).toEqual({
    start: 2,
    end: 2,
    side: "deletions",
    endSide: "additions",
  });
  expect(fixDiffSelection(diff, true, upwards)).toBe(upwards);
  expect(fixDiffSelection(diff, true, { start: 4, end: 1 })).toEqual({ start: 1, end: 4 });
});

test("a preview comes from the side on which the range ends, also out of a patch", () => {
  expect(previewDiffLines(diff, { start: 1, end: 3 })).toBe("un\n2");
  expect(previewDiffLines(diff, { start: 3, end: 2, side: "deletions" })).toBe("deux\ntrois");
  const patch = parsePatchFiles("--- a\n+++ a\n@@ -40,2 +41,2 @@\n gardé\n-vieux\n+neuf\n");
  const partial = patch[0]?.files[0];
  if (!partial) throw new Error("no diff");
  expect(previewDiffLines(partial, { start: 41, end: 42 })).toBe("gardé\nneuf");
  expect(previewDiffLines(partial, { start: 1, end: 2 })).toBeUndefined();
});
