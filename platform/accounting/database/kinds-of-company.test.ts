/*
 * Books one set of entries and reads tax form boxes back for companies under IS or IR, with RSI or
 * RN as their annual regime. The bookings are made once, before the tests; filled then changes the
 * settings and asks form_cell_values again, so the same entries give each kind of company its own
 * figures. The stored return of 2025 carries 9 000 € of loss into 2026. The last test deletes that
 * return, so it has to stay behind the tests that count on the loss.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { book, type Ledger, openLedger, settings } from "./testing/ledger";

let ledger: Ledger;

/** What is told apart by the company's tax: pay and loss of the owners, their own taxes, vehicle tax. */
const year = [
  "512 61000, 706 -50000, 707 -12000, 7097 1000",
  "644 24000, 512 -24000",
  "63514 340, 6582 60, 512 -400",
  "108 900, 512 -900",
  // Paid ahead, then delivered; built, then put to use.
  "238 2000, 512 -2000",
  "2154 10000, 238 -2000, 404 -8000",
  "231 5000, 404 -5000",
  "2135 5000, 231 -5000",
  // Of two machines one was sold at a loss.
  "512 500, 757 -500",
  "657 800, 2154 -800",
  "261 10000, 512 -10000",
  "6866 2000, 2961 -2000",
  "120 3000, 457 -3000",
  "512 9000, 164 -9000",
  // Half of the capital was called, and a part of that is paid.
  "109 5000, 4562 2000, 512 3000, 101 -10000",
] as const;

/** Of 9 000 € half is due in the year after. */
const schedule = {
  type_engagement: "emprunt",
  echeances: [
    { date_echeance: "2027-12-31", montant_capital: 4500 },
    { date_echeance: "2028-06-30", montant_capital: 4500 },
  ],
};

beforeAll(async () => {
  ledger = await openLedger();
  // The entries below name per_2026 and per_2024, so the periods are stored in this call, before
  // anything is booked.
  await ledger.run(
    settings("RSI", "MENSUEL"),
    `INSERT INTO period (id, type, start_date, end_date) VALUES
       ('per_2024', 'EXERCICE', '2024-01-01', '2024-12-31'),
       ('per_2025', 'EXERCICE', '2025-01-01', '2025-12-31'),
       ('per_2026', 'EXERCICE', '2026-01-01', '2026-12-31'),
       ('per_tax', 'IS_SOLDE', '2026-01-01', '2026-12-31')`,
    // The year before was a loss.
    `INSERT INTO fiscal_declaration (period_id, form_code, state, payload_json)
     VALUES ('per_2025', 'LIASSE_RSI', 'SUBMITTED',
       '{"2033D": {"870": {"amount": 9000}}, "2058A": {"deficits_restants": {"amount": 9000}}}')`,
  );
  await ledger.write(async (tx) => {
    for (const lines of year) {
      await book(tx, { day: "2026-06-30", exercise: "per_2026", lines });
    }
    // Sold for 700 with 300 left on the books, which makes a gain of 400 in 2024.
    const sold = "512 700, 757 -700, 657 300, 2154 -300";
    await book(tx, { day: "2024-06-30", exercise: "per_2024", lines: sold });
    // The entry on 164 tells how much is owed, not when. The schedule does: seen from the close on
    // 2026-12-31, the 4 500 of 2028-06-30 are more than a year away, hence 4 500 in box 195 and 25
    // 000 - 4 500 = 20 500 in EG.
    const file = await tx.insert("source_file", {
      type: "OTHER",
      filename: "Prêt",
      extract_json: schedule,
    });
    await tx.insert("document", { nature: "ENGAGEMENT", source_file_id: file });
  });
});
afterAll(() => ledger.close());

const filled = async (kind: string, form: string, period: string) => {
  // "IS RSI" gives the tax first and the annual regime second. The settings stay changed after the
  // call, so each reading sets both anew.
  const [tax, annual] = kind.split(" ");
  await ledger.run(
    `UPDATE fiscal_settings SET regime_imposition = '${tax}', regime_fiscal = '${annual}'`,
  );
  // Boxes of zero are left out, so undefined in an expectation covers a box at zero as well as one
  // that doesn't exist.
  const cells = await ledger.rows<{ cell_ref: string; amount: number }>(
    "SELECT cell_ref, amount FROM form_cell_values($1, $2) WHERE amount <> 0",
    [period, form],
  );
  return Object.fromEntries(cells.map(({ cell_ref, amount }) => [cell_ref, amount]));
};

// Under IS, 34 300 + 340 + 60 - 9 000 = 25 700, and a quarter of that is 6 425. Under IR the 24
// 000 of pay are added instead of the 340, and no old loss is taken off: 34 300 + 24 000 + 60 = 58
// 360. The debts of 25 000 are 13 000 on account 404, 9 000 of loan and 3 000 of dividends.
test.each<[kind: string, form: string, boxes: Record<string, number | undefined>]>([
  // 34 300 € of profit, and what isn't deducted from it.
  ["IS RSI", "2033B", { 316: undefined, 324: 340, 330: 60, 360: 9000, 370: 25_700 }],
  ["IR RSI", "2033B", { 316: 24_000, 324: undefined, 330: 60, 360: undefined, 370: 58_360 }],
  ["IS RN", "2058A", { WB: undefined, WG: 340, XL: 9000, XN: 25_700 }],
  ["IR RN", "2058A", { WB: 24_000, WG: undefined, XL: undefined, XN: 58_360 }],
  ["IS RSI", "2033D", { 982: 9000, 870: undefined, 399: undefined }],
  ["IR RSI", "2033D", { 982: undefined, 870: undefined, 399: 900 }],
  ["IS RSI", "2033A", { 182: 25_000, 184: 500, 195: 4500 }],
  // Less what a sole trader took out.
  ["IS RSI", "2033A", { "072": 7000, 120: 9100 }],
  ["IS RN", "2051", { EC: 25_000, EG: 20_500 }],
  ["IS RSI", "2033E", { 115: undefined, 150: 300 }],
  ["IS RN", "2050", { CS: 10_000, CT: 2000, BI: undefined }],
  ["IS RN", "2050", { AA: 5000, CB: 2000 }],
  // No reduced rate before the capital is paid.
  ["IS RSI", "2572", { benefice: 25_700, 15: 6425 }],
  ["IS RN", "2572", { benefice: 25_700, 15: 6425 }],
  ["IS RSI", "2065BIS", { dividendes: 3000 }],
])("%s, form %s", async (kind, form, boxes) => {
  const period = form === "2572" ? "per_tax" : "per_2026";
  const found = await filled(kind, form, period);
  // Only the boxes a case names are compared; the form may hold others.
  expect(Object.fromEntries(Object.keys(boxes).map((box) => [box, found[box]]))).toEqual(boxes);
});

test("discounts on goods make goods cheaper, and equipment sold was exceptional until 2024", async () => {
  // 12 000 of goods sold less the discount of 1 000 on 7097 leaves 11 000, while the 50 000 of
  // services stay whole.
  expect(await filled("IS RSI", "2033B", "per_2026")).toMatchObject({ 210: 11_000, 218: 50_000 });
  const before = await filled("IS RSI", "2033B", "per_2024");
  expect(before).toMatchObject({ 290: 700, 300: 300, 310: 400 });
  expect(before).not.toHaveProperty("230");
  expect(await filled("IS RN", "2053", "per_2024")).toMatchObject({ HB: 700, HF: 300, HN: 400 });
});

test("losses told in their box alone leave none for the next year, and no less than none", async () => {
  // With the return of 2025 gone no earlier loss is known, yet 12 000 are typed into XL. Taking
  // them from nothing must not leave -12 000 to carry on, so deficits_restants stays empty.
  await ledger.run(
    "DELETE FROM fiscal_declaration",
    `INSERT INTO fiscal_input (period_id, form_code, cell_ref, amount)
     VALUES ('per_2026', '2058A', 'XL', 12000)`,
  );
  const { XL, deficits_restants } = await filled("IS RN", "2058A", "per_2026");
  expect([XL, deficits_restants]).toEqual([12_000, undefined]);
});
