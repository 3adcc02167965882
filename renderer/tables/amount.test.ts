/*
 * Checks both directions between numbers and French text, then `asWritten`, which goes through
 * both. Narrow spaces and the minus sign stand as escapes, because they look like their plain
 * counterparts.
 */
import { expect, test } from "vitest";
import {
  asWritten,
  formatAmount,
  parseTypedAmount,
  parseTypedNumber,
  parseUndoubted,
} from "./amount";

// The number 1.005 is stored slightly below what it says, so `toFixed(2)` would give 1.00. Null
// and blank text count as zero, undefined as no amount.
test.each([
  [1234.5, "1\u202f234,50"],
  ["1000000", "1\u202f000\u202f000,00"],
  [0.125, "0,13"],
  [1.005, "1,01"],
  [-4872.25, "\u22124\u202f872,25"],
  [-0.004, "\u22120,00"],
  [" 12.5 ", "12,50"],
  ["", "0,00"],
  [null, "0,00"],
  [true, "1,00"],
  [Number.POSITIVE_INFINITY, "∞"],
  [undefined, ""],
  ["12,5", ""],
  ["1 000", ""],
  ["0x10", ""],
  [[5], ""],
])("the amount %j is written %j", (value, text) => {
  expect(formatAmount(value)).toBe(text);
});

// "1234.567" has four digits before its point and "0.125" starts with a zero, so neither passes
// for grouped thousands.
test.each([
  ["1 234,56", 1234.56],
  ["\u22124\u202f872,25", -4872.25],
  [",5", 0.5],
  ["5,", 5],
  ["+3", 3],
  ["1.234,5", 1234.5],
  ["\u221212.500", -12_500],
  ["1.000.000 €", 1_000_000],
  ["12.50", 12.5],
  ["0.125", 0.125],
  ["1234.567", 1234.567],
  ["12.500.50", undefined],
  ["-", undefined],
  ["", undefined],
  ["1\u202f234,56\u00a0€", 1234.56],
  ["25 000 euros", 25_000],
  ["12€50", undefined],
  ["€", undefined],
])("typing %j gives %j", (text, amount) => {
  expect(parseTypedAmount(text)).toBe(amount);
});

test("three decimals are thousands of an amount, decimals of a rate, and either of a price", () => {
  const readings = [parseTypedAmount, parseTypedNumber, parseUndoubted];
  expect(readings.map((read) => read("1.085"))).toEqual([1085, 1.085, undefined]);
  expect(readings.map((read) => read("1,085"))).toEqual([1.085, 1.085, 1.085]);
  expect(readings.map((read) => read("80\u00a0%"))).toEqual([undefined, 80, undefined]);
});

// "1120,00120" parses as 1120.0012, which isn't whole cents, so the text stays.
test.each([
  ["12.500", "12\u202f500,00"],
  ["1200", "1\u202f200,00"],
  ["1 200,5 €", "1\u202f200,50"],
  // Two amounts, typed one behind the other.
  ["1120,00120", "1120,00120"],
  ["12€50", "12€50"],
  ["", ""],
])("a field that holds %j shows %j once it is left", (typed, text) => {
  expect(asWritten(typed)).toBe(text);
});
