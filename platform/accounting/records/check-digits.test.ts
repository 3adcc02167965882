import { expect, test } from "vitest";
import { isIban, isSiren } from "./check-digits";

test.each([
  [isSiren, "732829320", true],
  [isSiren, "732829230", false],
  [isSiren, "73282932", false],
  [isIban, "FR7630006000011234567890189", true],
  [isIban, "FR7630006000011234567890188", false],
  [isIban, "DE89370400440532013000", true],
  [isIban, "FR76", false],
])("%o of %s is %s", (test, number, expected) => {
  expect(test(number)).toBe(expected);
});
