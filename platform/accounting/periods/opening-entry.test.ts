/*
 * Feeds openingBalances small closing lists, each adding up to zero with debits positive and
 * credits negative. The order of the expected lists matters too, since the result comes sorted by
 * account code.
 */
import { expect, test } from "vitest";
import { toCents } from "../records/money";
import { openingBalances } from "./opening-entry";

const balance = (account_code: string, euros: number, third_party_id: string | null = null) => ({
  account_code,
  third_party_id,
  bank_account_id: null,
  amount: toCents(euros),
});

test("the balance sheet goes on by third party, charges and income end in the result", () => {
  const closing = [
    balance("512", 1500.1),
    balance("411", 200.2, "tp_a"),
    balance("411", -200.2, "tp_b"),
    balance("101", -1000),
    balance("706", -900),
    balance("6132", 399.9),
  ];
  const opening = openingBalances(closing);
  // Income of -900 and charges of 399.9 leave -500.1, a credit and so a profit on 120. The two
  // third parties of 411 stay apart although they cancel out.
  expect(opening).toEqual([
    balance("101", -1000),
    balance("120", -500.1),
    balance("411", 200.2, "tp_a"),
    balance("411", -200.2, "tp_b"),
    balance("512", 1500.1),
  ]);
  expect(opening.reduce((sum, { amount }) => sum + amount, 0)).toBe(0);
});

test("a sole trader's result and what he took out go into his capital", () => {
  const closing = [
    ...[balance("512", 700), balance("101", -500), balance("108", 300)],
    ...[balance("706", -900), balance("627", 400)],
  ];
  // The result is -900 + 400 = -500; with -500 on 101 and 300 on 108 that makes -700.
  expect(openingBalances(closing, true)).toEqual([balance("101", -700), balance("512", 700)]);
});

test("a loss goes to its own account, a settled account disappears", () => {
  const closing = [balance("512", -10), balance("455", 0), balance("627", 10)];
  expect(openingBalances(closing)).toEqual([balance("129", 10), balance("512", -10)]);
});
