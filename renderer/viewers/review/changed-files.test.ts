/*
 * Checks which records pass as a changed file, when a diff is held back for its size, and which
 * word describes a change.
 */
import { expect, test } from "vitest";
import { changeKind, diff, isTooLarge } from "./changed-files";

/**
 * Its 350 + 150 = 500 changed lines lie exactly on the limit, which is still allowed; one more
 * deletion goes beyond it.
 */
const change = { file: "a.txt", additions: 350, deletions: 150 };

test.each([
  [change, true],
  [{ ...change, status: "renamed" }, false],
  [{ ...change, patch: null }, false],
  [{ ...change, file: undefined }, false],
  [[change], false],
  [undefined, false],
])("%j is a changed file: %s", (value, isOne) => {
  expect(diff(value)).toBe(isOne);
});

test("large diffs wait to be asked for, pictures don't", () => {
  expect(isTooLarge(change)).toBe(false);
  expect(isTooLarge({ ...change, deletions: 151 })).toBe(true);
  expect(isTooLarge({ ...change, file: "scan.PNG", deletions: 900 })).toBe(false);
});

// Without a patch, the two texts tell an added file from a removed one. A modified file gets a
// word if it is a picture, not if it is text.
test.each([
  [{ status: "added" }, "added"],
  [{ before: "", after: "x" }, "added"],
  [{ before: "x", after: "" }, "removed"],
  [{ patch: "@@", status: "modified" }, undefined],
  [{ file: "scan.png", status: "modified" }, "modified"],
] as const)("%j is told as %s", (fields, kind) => {
  expect(changeKind({ ...change, ...fields })).toBe(kind);
});
