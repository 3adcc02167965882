/*
 * Pins how euros become whole cents, and that sums and shares of them stay exact.
 */
import { expect, test } from "vitest";
import { add, formatAmount, share, toCents, toEuros, total } from "./money";

test.each([
  [1.005, 101],
  [-1.005, -101],
  ["1,005", 101],
  [2.675, 268],
  [0.1 + 0.2, 30],
  // 3196.065, the allowance for so many kilometres.
  [5045 * 0.357 + 1395, 319_607],
  [1e-9, 0],
  [-0.004, 0],
  [999_999_999_999.99, 99_999_999_999_999],
])("%s euros are %s cents", (euros, cents) => {
  // `toBe` tells -0 from 0, so -0.004 must come back as plain 0.
  expect(toCents(euros)).toBe(cents);
});

test("impossible amounts are refused, not stored", () => {
  // "douze" turns into NaN; 1e12 is the first size refused.
  for (const amount of [Number.NaN, Number.POSITIVE_INFINITY, "douze", 1e12]) {
    expect(() => toCents(amount)).toThrow(RangeError);
  }
});

test("sums and shares do not drift", () => {
  expect(toEuros(total(Array.from({ length: 1000 }, () => 0.1)))).toBe(100);
  expect(toEuros(add(toCents(19.99), toCents(0.01)))).toBe(20);
  expect(toEuros(share(toCents(17.35), 5.5))).toBe(0.95);
  // 1 % of 50 cents is 0.5, rounded away from zero.
  expect(toEuros(share(toCents(-0.5), 1))).toBe(-0.01);
  expect(formatAmount(toCents(-1234.5))).toBe("\u22121\u202f234,50\u00a0€");
});
