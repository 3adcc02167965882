/*
 * Runs patches through normalize and reads both sides back with text, to show when a diff holds
 * whole files and when only some lines. The counts beside a change are drawn and compared as text.
 */
import { createTwoFilesPatch } from "diff";
import { expect, test } from "vitest";
import { show } from "../../kit/testing";
import { DiffChanges } from "./diff-changes";
import { completePatchContents, normalize, text } from "./file-diff";

test.each([
  [{ additions: 0, deletions: 3 }, "+0-3"],
  [[{ additions: 2, deletions: 1 }, { deletions: 4 }, { additions: 5 }], "+7-5"],
  [[{ additions: 0, deletions: 0 }], ""],
])("the counts of %j", (changes, shown) => {
  expect(show(() => <DiffChanges changes={changes} />).textContent).toBe(shown);
});

/**
 * Gives no texts, so the diff has to come from the patch alone.
 */
const change = (patch: string) => normalize({ file: "a.txt", patch, additions: 1, deletions: 1 });

test("a patch of a whole file gives back both texts, their last line feed or its lack included", () => {
  const before = "un\ndeux\ntrois\n";
  const after = "un\n2\ntrois";
  const lines = [" un", "-deux", "-trois", "+2", "+trois", "\\ No newline at end of file"];
  const patch = ["--- a.txt\t", "+++ a.txt\t", "@@ -1,3 +1,3 @@", ...lines].join("\n");
  expect(completePatchContents(patch)).toEqual({ before, after });
  const view = change(patch);
  expect([text(view, "deletions"), text(view, "additions")]).toEqual([before, after]);
  expect(view.fileDiff.isPartial).toBe(false);
  // Compares identity: the same file name and patch must find the remembered diff.
  expect(change(patch).fileDiff).toBe(view.fileDiff);
});

test("with both texts beside the patch, all lines can be shown", () => {
  const before = Array.from({ length: 60 }, (_, index) => `${index + 1}\n`).join("");
  // The line feeds around 30 make the replacement hit that whole line.
  const after = before.replace("\n30\n", "\ntrente\n");
  const patch = createTwoFilesPatch("a.txt", "a.txt", before, after);
  const view = normalize({ file: "a.txt", patch, before, after, additions: 1, deletions: 1 });
  expect([text(view, "deletions"), text(view, "additions")]).toEqual([before, after]);
  expect(view.fileDiff).toMatchObject({ isPartial: false, hunks: [{ additionLines: 1 }] });
});

test("a patch of some lines shows these, with or without a head; what is none shows nothing", () => {
  const hunk = "@@ -40,2 +40,2 @@\n gardé\n-vieux\n+neuf\n";
  for (const patch of [hunk, `--- a/a.txt\n+++ b/a.txt\n${hunk}`]) {
    const view = change(patch);
    expect(view.fileDiff.isPartial).toBe(true);
    expect(text(view, "deletions")).toBe("gardé\nvieux\n");
  }
  expect(change("@@ nonsense").fileDiff.hunks).toEqual([]);
});
