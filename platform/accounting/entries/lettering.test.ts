/*
 * Checks how parts are shared out and how codes are counted on, without a database. Amounts go in
 * as euros and come out as cents, debits before credits.
 */
import { expect, test } from "vitest";
import { toCents } from "../records/money";
import { codeAfter, letter } from "./lettering";

/**
 * Negative amounts are credits, here the invoice; payments are debits.
 */
const line = (id: string, euros: number) => ({
  id,
  account: "401",
  thirdPartyId: "tp",
  amount: toCents(euros),
});

test.each([
  [
    "paid in two parts",
    [line("invoice", -120), line("a", 50), line("b", 70)],
    true,
    [5000, 7000, 12_000],
  ],
  ["paid in part", [line("invoice", -120), line("a", 50)], false, [5000, 5000]],
  [
    "paid too much",
    [line("invoice", -120), line("a", 100), line("b", 50)],
    false,
    [10_000, 2000, 12_000],
  ],
  ["paid twice", [line("invoice", -120), line("a", 120), line("b", 120)], true, [12_000, 12_000]],
  ["not paid", [line("invoice", -120)], undefined, undefined],
])("%s", (_, lines, balanced, amounts) => {
  // In "paid twice" the second payment gets no part at all, so it doesn't spoil the balance.
  const lettering = letter(lines);
  expect(lettering?.balanced).toBe(balanced);
  expect(lettering?.parts.map(({ amount }) => amount)).toEqual(amounts);
});

test("codes follow each other", () => {
  expect([undefined, "AA", "AZ", "ZZ", "AZZ"].map(codeAfter)).toEqual([
    "AA",
    "AB",
    "BA",
    "AAA",
    "BAA",
  ]);
});
