/*
 * Feeds hand-made account balances of one year to `oddBalances` and checks which ones it reports,
 * and in which words. Amounts are signed, debit above zero and credit below, so the same account
 * can be right on one side and odd on the other. The cases share one exercise and bare facts, and
 * those that depend on a company or on pending matters spread these facts into a copy.
 */
import { expect, test } from "vitest";
import type { PeriodRecord } from "../periods/load";
import type { WorkFacts } from "./facts";
import { oddBalances } from "./odd-balances";

const exercise = { id: "p", start_date: "2025-01-01", end_date: "2025-12-31" } as PeriodRecord;
const facts = {
  assets: [],
  matters: [],
  settings: new Map(),
  contributionsAsTaxes: [],
} as unknown as WorkFacts;

/** Above zero the company has it, below it owes it. */
test.each<[account: string, amount: number, odd: string | undefined]>([
  ["457", -3000, undefined],
  ["457", 3000, "dividendes payés sans la décision"],
  ["4191", -300, "aucune facture finale"],
  ["4191", 1000, "compte déjà à part"],
  ["4091", 300, undefined],
  ["4091", -1000, "compte déjà à part"],
  ["275", 1200, undefined],
  ["275", -1200, "compte 165"],
  ["165", -1200, undefined],
  ["165", 1200, "compte 275"],
  ["274", 500, undefined],
  ["274", -500, "compte 164"],
  ["164", -24_000, undefined],
  ["164", 900, "compte 404 au compte 164, avec cet achat"],
  ["131", -5000, "pas encore en produit"],
  ["530", 280, undefined],
  ["530", -280, "solde de"],
  ["471", -240, "solde de"],
  ["421", -70, "pourboires"],
  ["467", 1500, "à refacturer"],
  ["467", -1500, "Débours client"],
])("at the year's end %s with %i is right, or named", (account, amount, odd) => {
  // With no 139 or 641 beside it, a grant on 131 counts as unshared and tips on 421 as unstaffed.
  // Zero `nameless` keeps the third-party check quiet.
  const balance = { exercise_id: "p", account, amount, moved: true, nameless: 0 };
  const [found, ...others] = oddBalances(exercise, [balance], facts);
  // The checks are chained with `??`, so one balance gives one example at most.
  expect(others).toEqual([]);
  expect(found?.text.includes(odd ?? "") ?? false).toBe(odd !== undefined);
});

test("a deposit that next year's invoice takes off isn't odd", () => {
  const deposit = { exercise_id: "p", account: "4191", amount: -500, moved: true, nameless: 0 };
  expect(oddBalances(exercise, [{ ...deposit, taken_off_later: 500 }], facts)).toEqual([]);
  // 500 owed less 200 taken off later leaves 300 to report; above, 500 less 500 leaves nothing.
  const [found] = oddBalances(exercise, [{ ...deposit, taken_off_later: 200 }], facts);
  expect(found?.text).toContain("300,00");
});

test.each([
  ["SASU", "108", "compte 455"],
  ["SASU", "455", undefined],
  ["Entrepreneur individuel", "108", undefined],
  ["Entrepreneur individuel", "455", "compte 108"],
])("what the owner of a company (%s) paid is odd on %s, or isn't", (legal_form, account, odd) => {
  // A credit, since a debit on 455 would be reported as owed by partners before the legal form is
  // looked at.
  const balance = { exercise_id: "p", account, amount: -600, moved: true, nameless: 0 };
  const company = { legal_form } as WorkFacts["company"];
  const [found] = oddBalances(exercise, [balance], { ...facts, company });
  expect(found?.text.includes(odd ?? "") ?? false).toBe(odd !== undefined);
});

test("a machine that was sold is looked for once the depreciation is booked, with which it leaves", () => {
  const sale = { exercise_id: "p", account: "757", amount: -700, moved: true, nameless: 0 };
  // The id has to equal the exercise's, or the sale would be reported at once.
  const depreciation = { kind: "equipment", id: "p" };
  const waiting = { ...facts, matters: [depreciation] } as unknown as WorkFacts;
  expect(oddBalances(exercise, [sale], waiting)).toEqual([]);
  expect(oddBalances(exercise, [sale], facts)).toHaveLength(1);
});

test.each([
  [false, 5000, undefined],
  [false, 9000, "doivent 1 000,00 €"],
  [true, 5000, "doivent 5 000,00 €"],
])(
  "of a profit of 8 000 (corporate tax: %s) partners who took %i owe what isn't theirs",
  (corporate_tax, taken, owed) => {
    // Income is negative: -20 000 + 12 000 gives -8 000. Without corporate tax it offsets what was
    // taken, so 9 000 leaves 1 000 owed and 5 000 leaves none.
    const balances = [
      { account: "455", amount: taken },
      { account: "706", amount: -20_000 },
      { account: "6132", amount: 12_000 },
    ].map((one) => ({ ...one, exercise_id: "p", moved: true, nameless: 0 }));
    const company = { regime: { corporate_tax } };
    const found = oddBalances(exercise, balances, { ...facts, company } as unknown as WorkFacts);
    // `\s` also matches no-break spaces, so the expected amounts can be typed with plain ones.
    expect(found.map(({ text }) => text.replace(/\s/g, " "))).toEqual(
      owed ? [expect.stringContaining(owed)] : [],
    );
  },
);
