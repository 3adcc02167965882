/*
 * Checks the amounts that form_cell_values puts on tax forms for a company whose first exercise
 * runs from 3 November to 31 December 2025. One ledger is opened and booked for the whole file.
 * The table of cases only reads it; the last test then books more into both exercises, so the
 * cases see the books without those entries. In the lines of an entry a positive amount is a debit
 * and a negative one a credit.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { settleVat } from "../declarations/settlement";
import { toCents, toEuros } from "../records/money";
import { book, type Ledger, openLedger, settings } from "./testing/ledger";

let ledger: Ledger;
beforeAll(async () => {
  ledger = await openLedger();
  await ledger.run(
    `INSERT INTO company (siren, name, creation_date) VALUES ('123456789', 'Neuf', '2025-11-03')`,
    settings("RSI", "TRIMESTRIEL"),
    `INSERT INTO period (id, type, start_date, end_date) VALUES
       ('per_2025', 'EXERCICE', '2025-11-03', '2025-12-31'),
       ('per_2026', 'EXERCICE', '2026-01-01', '2026-12-31'),
       ('tax_2025', 'IS_SOLDE', '2025-11-03', '2025-12-31'),
       ('instalment', 'IS_ACOMPTE', '2026-07-01', '2026-09-30'),
       ('vat', 'TVA', '2026-01-01', '2026-12-31')`,
  );
  await ledger.write(async (tx) => {
    await book(tx, { day: "2025-12-31", lines: "512 30000, 706 -30000" });
    const exercise = "per_2026";
    // Written by hand: nothing tells the rate of what was sold to the client.
    await book(tx, { day: "2026-03-01", exercise, lines: "654 1000, 44571 100, 411 -1100" });
    await book(tx, { day: "2026-03-02", exercise, lines: "512 960, 757 -800, 44571 -160" });
    // The gain is 300: 800 received on 757, less the 500 that leave the books through 657.
    await book(tx, { day: "2026-03-02", exercise, lines: "657 500, 2154 -500" });
  });
});
afterAll(() => ledger.close());

// The first exercise has 59 days of 365: 42 500 € × 59 / 365 gives 6 870 at the reduced rate, and
// 23 130 of the 30 000 are left for 25 %. Its tax of 6 813, brought to 365 days, is 42 148, and a
// quarter of that is the instalment of 10 537.
test.each<[string, string, string, Record<string, number>]>([
  [
    "an exercise of 59 days has that part of the reduced rate",
    "tax_2025",
    "2572",
    { 103: 6870, base_25: 23_130 },
  ],
  [
    // 1 030.50 and 5 782.50: each rounded up would make a euro more.
    "a tax at two rates is rounded once, and its boxes add up to it",
    "tax_2025",
    "2572",
    { 104: 1031, impot_25: 5782, 15: 6813, 108: 6813, 11: 6813 },
  ],
  [
    "its tax is brought to twelve months for the next instalments",
    "instalment",
    "2571",
    { acompte: 10_537 },
  ],
  [
    "a claim given up takes its VAT back at the rate that it bore",
    "vat",
    "CA3",
    { B5_BASE_HT: 1000 },
  ],
  ["the gain on sold equipment is a part of the value added", "per_2026", "2033E", { 115: 300 }],
])("%s", async (_, period, form, expected) => {
  // A cell that the form leaves out gives no row and so no key, which toEqual refuses just as it
  // does a wrong amount.
  const cells = await ledger.rows<{ cell_ref: string; amount: number }>(
    "SELECT cell_ref, amount FROM form_cell_values($1, $2) WHERE cell_ref = ANY ($3)",
    [period, form, Object.keys(expected)],
  );
  expect(Object.fromEntries(cells.map(({ cell_ref, amount }) => [cell_ref, amount]))).toEqual(
    expected,
  );
});

test("an instalment that is paid after its year counts in that year alone", async () => {
  await ledger.run(
    "INSERT INTO document (id, nature) VALUES ('settlement', 'OD')",
    `UPDATE document SET metadata = '{"settles": "year_before"}' WHERE id = 'settlement'`,
  );
  // Of 8 000 € the first instalment was paid in July, the second is still owed.
  const settlement = settleVat(
    {
      accounts: [{ account: "44571", amount: toCents(-8000) }],
      broughtForward: toCents(0),
      carriedOn: toCents(0),
      askedBack: toCents(0),
      vehicleTax: toCents(0),
      toPay: toCents(4200),
      instalments: toCents(3800),
      paid: [{ account: "44551", amount: toCents(2200) }],
      isShared: false,
    },
    { date: "2025-12-31", label: "Liquidation" },
  );
  const lines = settlement?.lines.map(({ account, amount }) => `${account} ${toEuros(amount)}`);
  await ledger.write(async (tx) => {
    const before = { day: "2025-12-31", exercise: "per_2025" };
    await book(tx, { ...before, lines: "411 8000, 44571 -8000" });
    await book(tx, { ...before, lines: "44551 2200, 512 -2200" });
    await book(tx, { ...before, lines: lines?.join(", ") ?? "", document: "settlement" });
    // The balances come back in the notation that book reads, account and then debit less credit,
    // so that they can open the next year as they are. Accounts at zero are left out.
    const left = await tx.all<{ balance: string }>(
      `SELECT account_code || ' ' || sum(debit - credit) AS balance FROM journal_entry_line
       JOIN journal_entry_header header ON header.id = header_id WHERE exercise_id = 'per_2025'
       GROUP BY account_code HAVING sum(debit - credit) <> 0`,
    );
    const opening = left.map(({ balance }) => balance).join(", ");
    await book(tx, { day: "2026-01-01", exercise: "per_2026", journal: "AN", lines: opening });
    // 1 600 is the second instalment of 2025 and 4 200 the balance of that year. Only 4 400 and 3
    // 200 are instalments of 2026, and they make the 7 600 expected below.
    for (const paid of [1600, 4200, 4400, 3200]) {
      const payment = `44551 ${paid}, 512 -${paid}`;
      await book(tx, { day: "2026-06-01", exercise: "per_2026", lines: payment });
    }
  });
  const [line] = await ledger.rows(
    "SELECT amount FROM form_cell_values('vat', 'CA12') WHERE cell_ref = '30_TAXE'",
  );
  expect(line).toEqual({ amount: 7600 });
});
