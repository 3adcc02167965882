/*
 * Checks both halves: a last word of up to 12 characters stays whole, a longer one keeps its last
 * 9.
 */
import { expect, test } from "vitest";
import { splitName } from "./split-name";

test.each([
  ["Grands Moulins F-10482.pdf", "Grands Moulins ", "F-10482.pdf"],
  ["Emballages du Val F-2026-11-1187.pdf", "Emballages du Val F-2026-11", "-1187.pdf"],
  ["scan.pdf", "", "scan.pdf"],
  ["", "", ""],
])("%j may lose the end of %j and keeps %j", (name, start, end) => {
  expect(splitName(name)).toEqual([start, end]);
});
