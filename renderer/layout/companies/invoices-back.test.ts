/*
 * Checks that two consecutive numbers stay listed singly, while three become a run and another
 * prefix stays apart.
 */
import { expect, test } from "vitest";
import { inRuns } from "./invoices-back";

test.each([
  [["FA-2026-0009", "FA-2026-0010"], "FA-2026-0009, FA-2026-0010"],
  [
    ["FA-2026-0008", "FA-2026-0009", "FA-2026-0010", "WEB-2026-0011"],
    "FA-2026-0008 à FA-2026-0010, WEB-2026-0011",
  ],
])("%j are told as %s", (numbers, told) => {
  expect(inRuns(numbers)).toBe(told);
});
