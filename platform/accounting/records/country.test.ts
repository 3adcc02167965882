/*
 * Checks two-letter codes, French and English names, and the fallback to capitals for unknown
 * words.
 */
import { expect, test } from "vitest";
import { countryCode } from "./country";

test.each([
  ["fr", "FR"],
  ["France", "FR"],
  ["ALLEMAGNE", "DE"],
  ["Belgium", "BE"],
  ["États-Unis", "US"],
  ["Royaume-Uni", "GB"],
  ["Ailleurs", "AILLEURS"],
])("%s is %s", (text, code) => {
  expect(countryCode(text)).toBe(code);
});
