/*
 * Covers how the due days of a contract are laid out and which of them remain once payments are
 * taken off. The results of regularInstalments serve as both the wanted and the paid side of
 * stillDue.
 */
import { expect, test } from "vitest";
import { type CommitmentTerms, regularInstalments, stillDue } from "./instalments";

const days = (
  start_date: string,
  frequency: CommitmentTerms["frequency"],
  end_date: string | null = null,
) => {
  const terms: CommitmentTerms = { start_date, end_date, frequency, period_amount: 100 };
  return regularInstalments(terms).map(({ due_date }) => due_date);
};

test("instalments follow the start day, the end included", () => {
  // Without an end the plan runs to the same day a year later, 2025-01-15, which counts too.
  expect(days("2024-01-15", "MONTHLY")).toHaveLength(13);
  expect(days("2024-01-31", "MONTHLY", "2024-04-30")).toEqual([
    "2024-01-31",
    "2024-02-29",
    "2024-03-31",
    "2024-04-30",
  ]);
  expect(days("2024-01-15", "SEMIANNUAL")).toEqual(["2024-01-15", "2024-07-15", "2025-01-15"]);
  expect(days("2024-01-15", "ONE_TIME", "2030-01-01")).toEqual(["2024-01-15"]);
  // Forty years of months would make 481; the plan stops at its limit.
  expect(days("2024-01-15", "MONTHLY", "2064-01-15")).toHaveLength(360);
});

test("instalments that were paid stay paid when the contract's day is put right", () => {
  const terms = { end_date: "2024-06-30", frequency: "MONTHLY", period_amount: 50 } as const;
  const paid = regularInstalments({ ...terms, start_date: "2024-01-01" }).slice(0, 3);
  const wanted = regularInstalments({ ...terms, start_date: "2024-01-05" });
  // Each paid day is 4 days from its new one, within the 15 allowed.
  expect(stillDue(wanted, paid)).toEqual(wanted.slice(3));
  // One more in the same month is another one.
  const extra = { due_date: "2024-02-20", amount: 10 };
  // The payment of 1 March is 10 days from the extra one, but 5 March is nearer.
  expect(stillDue([...wanted, extra], paid)).toEqual([...wanted.slice(3), extra]);
});

test("a paid instalment is not due again", () => {
  const wanted = regularInstalments({
    start_date: "2024-01-01",
    end_date: "2024-03-01",
    frequency: "MONTHLY",
    period_amount: 50,
  });
  // Only days are compared: 45 paid settles an instalment of 50.
  expect(stillDue(wanted, [{ due_date: "2024-02-01", amount: 45 }])).toEqual([
    wanted[0],
    wanted[2],
  ]);
});
