import { afterAll, beforeAll, expect, test } from "vitest";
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
       ('vat', 'TVA', '2026-01-01', '2026-03-31')`,
  );
  await ledger.write(async (tx) => {
    await book(tx, { day: "2025-12-31", lines: "512 30000, 706 -30000" });
    const exercise = "per_2026";
    // Written by hand: nothing tells the rate of what was sold to the client.
    await book(tx, { day: "2026-03-01", exercise, lines: "654 1000, 44571 100, 411 -1100" });
    await book(tx, { day: "2026-03-02", exercise, lines: "512 960, 757 -800, 44571 -160" });
    await book(tx, { day: "2026-03-02", exercise, lines: "657 500, 2154 -500" });
  });
});
afterAll(() => ledger.close());

test.each<[string, string, string, Record<string, number>]>([
  [
    "an exercise of 59 days has that part of the reduced rate",
    "tax_2025",
    "2572",
    { 103: 6870, base_25: 23_130 },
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
  const cells = await ledger.rows<{ cell_ref: string; amount: number }>(
    "SELECT cell_ref, amount FROM form_cell_values($1, $2) WHERE cell_ref = ANY ($3)",
    [period, form, Object.keys(expected)],
  );
  expect(Object.fromEntries(cells.map(({ cell_ref, amount }) => [cell_ref, amount]))).toEqual(
    expected,
  );
});
