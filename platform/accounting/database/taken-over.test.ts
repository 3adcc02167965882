/*
 * Checks which amounts a tax return takes over from earlier periods, from filed returns, opening
 * balances and other programs' entries. The periods and due dates are written once and shared.
 * Each row lists steps that write entries or declarations, and found runs them in a transaction,
 * reads the cells asked for through form_cell_values, and rolls everything back. Rows therefore
 * can't affect one another, and the step lists can be reused.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Transaction } from "../core/database";
import { book, type Ledger, openLedger, settings } from "./testing/ledger";

let ledger: Ledger;
beforeAll(async () => {
  ledger = await openLedger();
  // VAT is yearly in 2025 and quarterly in 2026, so a credit has to pass from a CA12 to a CA3. The
  // CA12 is due in May, after the first quarter's return that already needs its credit.
  await ledger.run(
    settings("RSI", "TRIMESTRIEL"),
    `INSERT INTO period (id, type, start_date, end_date) VALUES
       ('per_2025', 'EXERCICE', '2025-01-01', '2025-12-31'),
       ('per_2026', 'EXERCICE', '2026-01-01', '2026-12-31'),
       ('vat_2025', 'TVA', '2025-01-01', '2025-12-31'),
       ('q1', 'TVA', '2026-01-01', '2026-03-31'),
       ('q2', 'TVA', '2026-04-01', '2026-06-30'),
       ('advance', 'IS_ACOMPTE', '2026-07-01', '2026-09-30'),
       ('later', 'IS_ACOMPTE', '2026-10-01', '2026-12-31')`,
    `INSERT INTO fiscal_obligation (period_id, form_code, due_date) VALUES
       ('vat_2025', 'CA12', '2026-05-05'), ('q1', 'CA3', '2026-04-21'), ('q2', 'CA3', '2026-07-21'),
       ('per_2025', 'LIASSE_RSI', '2026-05-05')`,
  );
});
afterAll(() => ledger.close());

/**
 * A step does nothing until found hands it a transaction. That is why the same steps can be kept
 * as constants and used in several rows.
 */
type Step = (tx: Transaction) => Promise<unknown>;

/**
 * The exercise follows from the year of the day, so 2026-02-10 goes to per_2026. Only 2025 and
 * 2026 have one. The extra fields come last and can override the others.
 */
const entry =
  (day: string, lines: string, more = {}): Step =>
  (tx) =>
    book(tx, { day, lines, exercise: `per_${day.slice(0, 4)}`, ...more });
/**
 * Forms whose name begins with 20, such as 2033D and 2058A, are parts of one declaration,
 * LIASSE_RSI, and only the payload keeps their own name. Each number is wrapped, so 800 in 51_TAXE
 * becomes { amount: 800 }.
 */
const filed =
  (period: string, form: string, cells: Record<string, number>, state = "SUBMITTED"): Step =>
  (tx) =>
    tx.insert("fiscal_declaration", {
      period_id: period,
      form_code: /^20/.test(form) ? "LIASSE_RSI" : form,
      state,
      submitted_at: "2026-05-01",
      payload_json: {
        [form]: Object.fromEntries(
          Object.entries(cells).map(([cell, amount]) => [cell, { amount }]),
        ),
      },
    });

/** Both instalments on the VAT of 2025, as they were filed: what was due, and what was told as paid. */
const instalments =
  (...parts: readonly (readonly [payable: number | null, paid: number | null])[]): Step =>
  async (tx) => {
    await tx.run(
      `INSERT INTO fiscal_obligation (period_id, form_code, due_date, status)
       VALUES ('vat_2025', '3514', '2025-12-21', 'FILED')`,
    );
    // One declaration for each pair, all under the same period and form. Null means that the
    // amount was not told, which is not the same as zero.
    for (const [payable, payment_amount] of parts) {
      await tx.insert("fiscal_declaration", {
        period_id: "vat_2025",
        form_code: "3514",
        state: "SUBMITTED",
        submitted_at: "2025-12-20",
        payable,
        payment_amount,
      });
    }
  };

/** Filled cells after these steps, which leave nothing behind. */
async function found(steps: readonly Step[], period: string, cells: Record<string, unknown>) {
  const values: Record<string, number | null> = {};
  // A single error object marks the intended end. It is recognised by identity below, so a step or
  // query that really fails still reaches the test.
  const undone = new Error("undone");
  await ledger
    .write(async (tx) => {
      // One after the other, because later steps may build on what earlier ones wrote.
      for (const step of steps) await step(tx);
      for (const place of Object.keys(cells)) {
        const [form, cell] = place.split(":");
        const row = await tx.first<{ amount: number | null }>(
          "SELECT amount FROM form_cell_values($1, $2) WHERE cell_ref = $3",
          [period, form, cell],
        );
        // A missing row and an empty amount both become null, so a row that expects null accepts
        // either.
        values[place] = row?.amount ?? null;
      }
      // Thrown only after all cells are read: leaving the transaction with an error is what undoes
      // the steps.
      throw undone;
    })
    .catch((error) => {
      if (error !== undone) throw error;
    });
  return values;
}

// A year that leaves a credit of 800 € and a loss of 4 000 €, then sales of 10 000 €.
const firstYear = [
  entry("2025-02-01", "607 5000, 44566 1000, 401 -6000"),
  entry("2025-03-01", "411 1200, 707 -1000, 44571 -200"),
];
/**
 * VAT of 2000 on these sales, less the credit of 800, gives the 1200 due in the first quarter. It
 * also uses that credit up, so the second quarter takes over 0.
 */
const sales = entry("2026-02-10", "411 12000, 707 -10000, 44571 -2000");
const purchase = entry("2026-02-10", "607 1500, 44566 300, 401 -1800");

// The cells in the last column are both the list to read and the values to expect. A submitted or
// prepared return counts before the books, hence 801 where they say 800, while one that needs
// revision is passed over. Instalments add up as declared, 300 + 200 = 500, but once one has no
// amount at all the 700 in the accounts count. A loss of 5800 against a profit of 10000 leaves
// 4200. A reference tax of 8000 makes an instalment of a quarter, 2000.
test.each<[string, readonly Step[], string, Record<string, number | null>]>([
  [
    "the credit of a yearly VAT return",
    [...firstYear, filed("vat_2025", "CA12", { "51_TAXE": 800 }), sales],
    ...(["q1", { "CA3:22_TAXE": 800, "CA3:32_TAXE": 1200 }] as const),
  ],
  [
    "the credit of a prepared return, to the euro that its PDF tells",
    [...firstYear, filed("vat_2025", "CA12", { "51_TAXE": 801 }, "PREPARED"), sales],
    ...(["q1", { "CA3:22_TAXE": 801 }] as const),
  ],
  [
    "a credit that nobody has declared yet, as the books stand",
    [...firstYear, sales],
    ...(["q1", { "CA3:22_TAXE": 800, "CA3:32_TAXE": 1200 }] as const),
  ],
  [
    "a credit that was declared wrongly, as its correction will tell it",
    [...firstYear, filed("vat_2025", "CA12", { "51_TAXE": 900 }, "NEEDS_REVISION"), sales],
    ...(["q1", { "CA3:22_TAXE": 800 }] as const),
  ],
  [
    "nothing of a credit that a quarter between used up, though that one is filed later",
    [filed("vat_2025", "CA12", { "51_TAXE": 800 }), sales],
    ...(["q2", { "CA3:22_TAXE": 0, "CA3:27_TAXE": 0 }] as const),
  ],
  [
    "what another program left of a credit after a refund",
    [
      purchase,
      entry("2026-03-31", "44567 300, 44566 -300"),
      entry("2026-03-31", "44583 200, 44567 -200"),
    ],
    ...(["q2", { "CA3:22_TAXE": 100 }] as const),
  ],
  [
    "the credit in opening balances",
    [entry("2026-01-01", "44567 150, 101 -150", { journal: "AN" }), purchase],
    ...(["q2", { "CA3:22_TAXE": 450 }] as const),
  ],
  [
    "both sides of the VAT that opening balances within its year bring along",
    [
      entry("2025-10-01", "44571 -5000, 4452 -100, 44566 3800, 44562 200, 101 1100", {
        journal: "AN",
      }),
    ],
    ...([
      "vat_2025",
      {
        "CA12:5A_TAXE": 5000,
        "CA12:AC_TAXE": 100,
        "CA12:20_TAXE": 3800,
        "CA12:23_TAXE": 200,
        "CA12:28_TAXE": 1100,
      },
    ] as const),
  ],
  [
    "the same VAT in the annual return, which tells it once more",
    [entry("2025-10-01", "44571 -5100, 44566 3800, 44562 200, 101 1100", { journal: "AN" })],
    ...(["per_2025", { "2033D:374": 5100, "2033D:378": 3800 }] as const),
  ],
  [
    "neither side of the VAT that stood there on its first day: the year before declares it",
    [entry("2025-01-01", "44571 -5100, 44566 3800, 44562 200, 101 1100", { journal: "AN" })],
    ...(["vat_2025", { "CA12:16_TAXE": 0, "CA12:20_TAXE": 0, "CA12:23_TAXE": 0 }] as const),
  ],
  [
    "the instalments on its VAT that were declared, though one is still owed",
    [entry("2025-07-21", "44551 300, 512 -300"), instalments([300, null], [200, null])],
    ...(["vat_2025", { "CA12:30_TAXE": 500, "CA12:51_TAXE": 500 }] as const),
  ],
  [
    "no instalment of the year before, nor the payment of its debt, that balances of the first day brought along",
    [
      entry("2025-01-01", "44581 1800, 44571 -10000, 44566 5000, 101 3200", { journal: "AN" }),
      entry("2025-05-04", "44551 3200, 512 -3200"),
      entry("2025-07-20", "44581 700, 512 -700"),
      entry("2025-09-01", "44571 10000, 44566 -5000, 44581 -1800, 44551 -3200"),
    ],
    ...(["vat_2025", { "CA12:30_TAXE": 700 }] as const),
  ],
  [
    "the instalment that balances within the year brought along, beside the one that is still owed",
    [
      entry("2025-10-01", "44571 -5100, 44581 1000, 101 4100", { journal: "AN" }),
      instalments([800, null]),
    ],
    ...(["vat_2025", { "CA12:30_TAXE": 1800, "CA12:56_TAXE": 3300 }] as const),
  ],
  [
    "an instalment whose amount was told with its payment alone",
    [instalments([null, 300], [200, null])],
    ...(["vat_2025", { "CA12:30_TAXE": 500 }] as const),
  ],
  [
    "the instalments that the accounts hold, when one was filed without an amount",
    [entry("2025-07-21", "44551 700, 512 -700"), instalments([null, null], [200, null])],
    ...(["vat_2025", { "CA12:30_TAXE": 700 }] as const),
  ],
  [
    "a loss declared in the simplified return, in the normal one",
    [filed("per_2025", "2033D", { 870: 5800 }), sales],
    ...(["per_2026", { "2058A:XL": 5800, "2058A:XN": 4200 }] as const),
  ],
  [
    "a loss declared in the normal return, in the simplified one",
    [filed("per_2025", "2058A", { deficits_restants: 5800 }), sales],
    ...(["per_2026", { "2033B:360": 5800, "2033B:370": 4200 }] as const),
  ],
  [
    "a loss that nobody has declared yet",
    [...firstYear, sales],
    ...(["per_2026", { "2033B:360": 4000, "2033B:370": 6000 }] as const),
  ],
  [
    "nothing that is known of a tax from before the books",
    [sales],
    ...(["advance", { "2571:impot_reference": null, "2571:12": null }] as const),
  ],
  [
    "the tax that the user told for another instalment",
    [
      sales,
      (tx) =>
        tx.run(
          `INSERT INTO fiscal_input (period_id, form_code, cell_ref, amount)
           VALUES ('advance', '2571', 'impot_reference', 8000)`,
        ),
    ],
    ...(["later", { "2571:impot_reference": 8000, "2571:12": 2000 }] as const),
  ],
])("a return takes over %s", async (_, steps, period, expected) => {
  // The result has precisely the keys that were asked for, so the whole object can be compared.
  expect(await found(steps, period, expected)).toEqual(expected);
});
