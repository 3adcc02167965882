/*
 * Checks that a cheque naming nobody is offered, as doubtful, for a share of an earlier unpaid
 * bill, and that a direct debit isn't.
 */
import { expect, test } from "vitest";
import { suggestionsFor } from "./testing/as-shown";
import { movement, piece } from "./testing/rent";

test.each([
  ["CHEQUE 2054051", 986.3, "roof ?"],
  ["CHEQUE 2054051", 1643.83, "roof ?"],
  ["CHEQUE 2054051", 986.1, ""],
  // Whoever takes it is named.
  ["PRLV VERISURE", 986.3, ""],
])("a cheque may be a craftsman's usual first part: %s of %d €", (label, amount, expected) => {
  // 30 % of 3287.65 is 986.295, rounded to 986.30, and half is 1643.83; 986.10 misses by 20 cents.
  const bill = { open: 3287.65, party: "Transports Girard" };
  const pieces = [
    piece("roof", { ...bill, date: "2026-02-20" }),
    piece("later", { ...bill, date: "2026-03-20" }),
    piece("begun", { ...bill, paid: 400, date: "2026-02-20" }),
  ];
  const found = suggestionsFor({ pieces }, { ...movement, label, amount: -amount });
  expect(
    found
      .map(({ lines, state }) => `${lines[0]?.choice}${state === "doubtful" ? " ?" : ""}`)
      .join(),
  ).toBe(expected);
});
