/*
 * Checks the order and the grouping of entry lines on one balanced example that uses account 401
 * on both sides.
 */
import { expect, test } from "vitest";
import type { EntryLine } from "../../../platform/accounting/records/entries";
import { groupLinesByAccount, sortLinesForDisplay } from "./entry-lines";

/**
 * The cast lets a line carry only the fields these functions read.
 */
const line = (account_code: string, debit: number, credit: number) =>
  ({ account_code, account_label: `Compte ${account_code}`, debit, credit }) as EntryLine;

const payment = [
  line("512", 0, 120),
  line("44566", 20, 0),
  line("401", 120, 0),
  line("606", 100, 0),
  line("401", 0, 120),
];

test("an entry reads from what it is about to the bank, debits first", () => {
  expect(sortLinesForDisplay(payment).map(({ account_code }) => account_code)).toEqual([
    "606",
    "44566",
    "401",
    "401",
    "512",
  ]);
});

// Each 401 line has a zero on one side; zeros are dropped, so each side keeps just 120.
test("an account stands once, with both its sides", () => {
  expect(groupLinesByAccount(payment).find(({ code }) => code === "401")).toEqual({
    code: "401",
    label: "Compte 401",
    debits: [120],
    credits: [120],
  });
});
