/*
 * Checks that a text whose 20,000 rows all change still gets its diff in time, with exact counts
 * and a patch that really turns the old text into the new one.
 */
import { applyPatch } from "diff";
import { expect, test } from "vitest";
import { fileDiff } from "./file-diff";

test("thousands of changed lines are told as such, without holding up the server", () => {
  const before = Array.from({ length: 20_000 }, (_, index) => `${index};12,50\n`).join("");
  const after = before.replaceAll("12,50", "13,80");
  const started = performance.now();
  const diff = fileDiff("banque.csv", before, after);
  // Comparing them line by line takes minutes.
  expect(performance.now() - started).toBeLessThan(10_000);
  expect(diff).toMatchObject({ additions: 20_000, deletions: 20_000, status: "modified" });
  expect(applyPatch(before, diff.patch)).toBe(after);
});
