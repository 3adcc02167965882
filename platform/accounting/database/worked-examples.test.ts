/*
 * Books small sets of entries into a test ledger and compares the boxes that the database works
 * out from them for the VAT, annual and corporate tax forms. Apart from the nine-month exercise,
 * which opens a ledger of its own, the tests share one ledger and depend on their order: the first
 * books the VAT quarter, the next two read it again, and nothing booked is removed afterwards.
 * Where a whole set of boxes is compared, a box that fills unexpectedly fails the test just as a
 * wrong amount does.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import {
  approve,
  book,
  type Entry,
  enter,
  type Ledger,
  openLedger,
  settings,
} from "./testing/ledger";

let ledger: Ledger;
// The exercise, the IS_SOLDE period and the two quarters cover the same days of 2025 under
// different types; a form is worked out for whichever period id it is asked with. They have to
// exist before the entries and declarations that refer to them.
beforeAll(async () => {
  ledger = await openLedger();
  await ledger.run(
    settings("RSI", "TRIMESTRIEL"),
    `INSERT INTO period (id, type, start_date, end_date) VALUES
       ('per_2023', 'EXERCICE', '2023-01-01', '2023-12-31'),
       ('per_2025', 'EXERCICE', '2025-01-01', '2025-12-31'),
       ('per_is', 'IS_SOLDE', '2025-01-01', '2025-12-31'),
       ('per_q1', 'TVA', '2025-01-01', '2025-03-31'),
       ('per_q2', 'TVA', '2025-04-01', '2025-06-30')`,
  );
});
afterAll(() => ledger.close());

/** What stands in a form's printed boxes, by their codes; empty ones left out. */
async function boxes(period: string, form: string): Promise<Record<string, number>> {
  // The period's last day decides which cells are valid. Dropping `_TAXE` leaves the tax under the
  // bare code while the base keeps its suffix, so 08_BASE_HT with 7300 stands beside 08 with 1460.
  // Zeros are filtered out, so callers can't tell a box at 0 from one that is absent.
  const cells = await ledger.rows<{ box: string; amount: number }>(
    `SELECT replace(cell_ref, '_TAXE', '') AS box, amount
     FROM form_cell_values($1, $2) JOIN ref_fiscal_form_cell USING (cell_ref)
     WHERE form_code = $2 AND amount <> 0 AND row_type <> 'EDI_ONLY' AND cell_ref !~ '_NET$'
       AND (SELECT end_date FROM period WHERE id = $1) BETWEEN valid_from AND valid_to`,
    [period, form],
  );
  return Object.fromEntries(cells.map(({ box, amount }) => [box, amount]));
}

/**
 * Puts in an amount that no entry carries. It then counts in the totals: WE given as 500, with the
 * 340 of WG, makes XE 840.
 */
const give = (period: string, form: string, cell: string, amount: number) =>
  ledger.run(
    `INSERT INTO fiscal_input (period_id, form_code, cell_ref, amount)
     VALUES ('${period}', '${form}', '${cell}', ${amount})`,
  );

/**
 * Without an operation type the key is missing altogether, not present as undefined.
 */
const vat = (taux_tva: string, base_ht: number, type_operation_tva?: string) => ({
  taux_tva,
  base_ht,
  ...(type_operation_tva && { type_operation_tva }),
});

describe("a quarter with sales, imports, credit notes and a machine", () => {
  // In `lines`, debits are positive and credits negative, and each entry adds up to zero. `vat` is
  // keyed by the account of the line it describes. The service of 2000 is only half paid, on 12
  // June: 1100 comes in and 100 moves from 4458 to 44571, so 1000 is taxed in this quarter and not
  // 2000.
  const quarter: readonly Entry[] = [
    {
      day: "2025-04-10",
      lines: "411 6000, 707 -5000, 44571 -1000",
      vat: { 44571: vat("20.00", 5000) },
    },
    {
      day: "2025-04-15",
      lines: "707 400, 44571 80, 411 -480",
      vat: { 44571: vat("20.00", 400) },
    },
    // Services bear VAT once they are paid.
    { day: "2025-04-22", lines: "411 2200, 706 -2000, 4458 -200" },
    {
      day: "2025-05-03",
      lines: "651 300.10, 44566 60.02, 4452 -60.02, 401 -300.10",
      vat: { 4452: vat("20.00", 300.1, "services_non_etabli_283_2") },
    },
    {
      day: "2025-05-12",
      lines: "607 1500, 44566 300, 4452 -300, 401 -1500",
      vat: { 4452: vat("20.00", 1500, "acquisition_intracom") },
    },
    {
      day: "2025-05-20",
      lines: "411 2500, 707 -2500",
      vat: { 707: vat("0.00", 2500, "livraison_intracom") },
    },
    {
      day: "2025-05-27",
      lines: "607 900, 401 -900, 44566 180, 44571 -180",
      vat: { 44571: vat("20.00", 900, "importation") },
    },
    { day: "2025-06-02", lines: "2154 4000, 44562 800, 404 -4800" },
    { day: "2025-06-10", lines: "607 1000.40, 44566 200.08, 401 -1200.48" },
    {
      day: "2025-06-12",
      lines: "512 1100, 411 -1100, 4458 100, 44571 -100",
      vat: { 44571: vat("10.00", 1000) },
    },
    { day: "2025-06-18", lines: "401 120, 607 -100, 44566 -20" },
    {
      day: "2025-06-25",
      lines: "411 600, 757 -500, 44571 -100",
      vat: { 44571: vat("20.00", 500) },
    },
  ];

  // Tax owed is 1460 + 100 + 180 + 20 = 1760, where the 20 is VAT given back on the supplier's
  // credit note, shown in box 15 and not netted in box 20. Deductions are 800 + 740 + 80 + 12 =
  // 1632, which leaves 128. Box 20 rounds 60.02 + 300 + 180 + 200.08 = 740.10 once, as a sum. The
  // 12 in box 22 comes from the declaration submitted for the first quarter, so that has to be
  // stored before the boxes are read.
  test("comes out box by box", async () => {
    await ledger.write(async (tx) => {
      for (const entry of quarter) await book(tx, entry);
      await tx.run(
        `INSERT INTO fiscal_declaration (period_id, form_code, state, payload_json)
         VALUES ('per_q1', 'CA3', 'SUBMITTED', '{"CA3": {"27_TAXE": {"amount": 12}}}')`,
      );
    });
    expect(await boxes("per_q2", "CA3")).toEqual({
      A1_BASE_HT: 6000,
      A2_BASE_HT: 500,
      A3_BASE_HT: 300,
      A4_BASE_HT: 900,
      B2_BASE_HT: 1500,
      B5_BASE_HT: 400,
      F2_BASE_HT: 2500,
      "08_BASE_HT": 7300,
      "08": 1460,
      "9B_BASE_HT": 1000,
      "9B": 100,
      I1_BASE_HT: 900,
      I1: 180,
      15: 20,
      16: 1760,
      17: 300,
      19: 800,
      20: 740,
      21: 80,
      22: 12,
      23: 1632,
      24: 180,
      TD: 128,
      28: 128,
      32: 128,
    });
  });

  // Reads the entries and the earlier declaration that the test before it stored. The 300 on the
  // purchase within the EU and the 180 on the import leave both sides: 1760 - 480 = 1280 owed and
  // 1632 - 480 = 1152 deducted, still 128 to pay.
  test("stands in other boxes on the yearly return", async () => {
    // Goods from abroad have no line there, owed or deducted: what is left to pay is the same.
    expect(await boxes("per_q2", "CA12")).toEqual({
      "04_BASE_HT": 2500,
      "5A_BASE_HT": 5000,
      "5A": 1000,
      "6C_BASE_HT": 1000,
      "6C": 100,
      AC_BASE_HT: 300,
      AC: 60,
      "11_BASE_HT": 500,
      11: 100,
      16: 1260,
      18: 20,
      19: 1280,
      20: 260,
      22: 260,
      23: 800,
      24: 12,
      25: 80,
      26: 1152,
      28: 128,
      33: 128,
      54: 128,
      56: 128,
      57: 900,
    });
  });

  test("an entry that was taken back in the same quarter is no credit note", async () => {
    // Read afresh, so this test holds whatever amounts the quarter has by now.
    const before = await boxes("per_q2", "CA3");
    await ledger.write(async (tx) => {
      const sale = "411 240, 707 -200, 44571 -40";
      const wrong = await book(tx, { day: "2025-06-26", lines: sale });
      const lines = "411 -240, 707 200, 44571 40";
      // Entered and approved in separate steps, so that the link to the wrong entry is in place
      // when the reversal is approved. The link is what sets it apart: the credit note of 15 April
      // also debits 707 and 44571, and it fills B5 and box 21.
      const reversal = await enter(tx, { day: "2025-06-27", lines });
      await tx.update("journal_entry_header", reversal, { reversal_of_header_id: wrong });
      await approve(tx, reversal);
    });
    expect(await boxes("per_q2", "CA3")).toEqual(before);
  });
});

describe("a year of trade and services", () => {
  // Closing balances of a whole year, booked as one entry that adds up to zero. Income of 245600
  // less costs of 190435, the -1400 on 6037 included, gives the 55165 that comes back as the
  // result on each set of forms.
  const balances =
    "101 -10000, 1061 -1000, 110 -12400, 164 -18000, 205 3000, 2182 24000, 275 1500, 2805 -1500, " +
    "28182 -9200, 370 9400, 401 -14600, 4091 600, 411 21600, 4191 -800, 421 -3100, 431 -2500, " +
    "444 -6395, 44551 -2200, 455 -5000, 486 700, 512 82360, 519 -1300, 6037 -1400, 607 82000, " +
    "6132 12000, 6226 6500, 63511 900, 63514 340, 641 48000, 645 17500, 657 3500, 6582 180, " +
    "661 620, 6811 7900, 695 12395, 706 -72000, 707 -168000, 757 -5000, 758 -600";

  // Runs only when this group starts, after the VAT tests, so those never see the 2026 periods.
  beforeAll(async () => {
    await ledger.write((tx) =>
      book(tx, { day: "2023-12-31", exercise: "per_2023", lines: "512 1, 101 -1" }),
    );
    await ledger.run(
      `INSERT INTO period (id, type, start_date, end_date) VALUES
         ('per_2026', 'EXERCICE', '2026-01-01', '2026-12-31'),
         ('per_is_2026', 'IS_SOLDE', '2026-01-01', '2026-12-31')`,
    );
    await ledger.write((tx) =>
      book(tx, { day: "2026-12-31", exercise: "per_2026", lines: balances }),
    );
    // The same two amounts are given once for each set of forms, 318 and WE for what is added, 360
    // and XL for what is taken off. Both then reach the same taxable profit: 68580 - 2000 = 66580,
    // in box 370 and in XN.
    await give("per_2026", "2033B", "318", 500);
    await give("per_2026", "2033B", "360", 2000);
    await give("per_2026", "2058A", "WE", 500);
    await give("per_2026", "2058A", "XL", 2000);
  });

  // Codes with a leading zero, such as "014", need their quotes: as bare numbers they would be
  // octal literals, which modules don't allow. Plain ones such as 110 become the same string keys
  // either way.
  test.each([
    [
      "2033A",
      {
        "014": 3000,
        "016": 1500,
        "028": 24000,
        "030": 9200,
        "040": 1500,
        "044": 28500,
        "048": 10700,
        "060": 9400,
        "064": 600,
        "068": 21600,
        "092": 700,
        "084": 82360,
        "096": 114660,
        110: 143160,
        112: 10700,
        120: 10000,
        126: 1000,
        134: 12400,
        136: 55165,
        142: 78565,
        156: 19300,
        164: 800,
        166: 14600,
        172: 14195,
        173: 5000,
        176: 53895,
        180: 132460,
        169: 2200,
        184: 5000,
      },
    ],
    [
      "2033B",
      {
        210: 168000,
        218: 72000,
        230: 5600,
        232: 245600,
        234: 82000,
        236: -1400,
        242: 18500,
        244: 1240,
        250: 48000,
        252: 17500,
        254: 7900,
        262: 3680,
        264: 177420,
        270: 68180,
        294: 620,
        306: 12395,
        310: 55165,
        243: 900,
        312: 55165,
        318: 500,
        324: 12735,
        330: 180,
        352: 68580,
        360: 2000,
        370: 66580,
      },
    ],
    [
      "2050",
      {
        AF: 3000,
        AG: 1500,
        AT: 24000,
        AU: 9200,
        BH: 1500,
        BJ: 28500,
        BK: 10700,
        BT: 9400,
        BV: 600,
        BX: 21600,
        CF: 82360,
        CH: 700,
        CJ: 114660,
        CO: 143160,
        "1A": 10700,
      },
    ],
    [
      "2051",
      {
        DA: 10000,
        DD: 1000,
        DH: 12400,
        DI: 55165,
        DL: 78565,
        DU: 19300,
        DW: 800,
        DX: 14600,
        DY: 14195,
        EA: 5000,
        EC: 53895,
        EE: 132460,
        EH: 1300,
      },
    ],
    [
      "2052",
      {
        FC: 168000,
        FI: 72000,
        FL: 240000,
        F1: 5000,
        FQ: 600,
        FR: 245600,
        FS: 82000,
        FT: -1400,
        FW: 18500,
        FX: 1240,
        FY: 48000,
        FZ: 17500,
        GA: 7900,
        G1: 3500,
        GE: 180,
        GF: 177420,
        GG: 68180,
        GR: 620,
        GU: 620,
        GV: -620,
        GW: 67560,
        FA: 168000,
        FG: 72000,
        FJ: 240000,
      },
    ],
    ["2053", { HK: 12395, HL: 245600, HM: 190435, HN: 55165 }],
    [
      "2058A",
      {
        WA: 55165,
        WE: 500,
        WG: 340,
        XE: 840,
        WJ: 180,
        XW: 180,
        I7: 12395,
        WR: 68580,
        XI: 68580,
        XL: 2000,
        XN: 66580,
      },
    ],
  ])("comes out box by box on form %s", async (form, expected) => {
    const found = await boxes("per_2026", form);
    // What was bought in the year is not part of the example.
    delete found["182"];
    expect(found).toEqual(expected);
  });

  // The profit of 66580 splits into 42500 at 15 % (6375) and 24080 at 25 % (6020), together 12395,
  // the amount booked on 695. Instalments of 6000 leave 6395, which is the credit balance of 444.
  // Only the boxes listed are compared here.
  test("its tax takes off the instalments that were paid", async () => {
    expect(await boxes("per_is_2026", "2572")).toMatchObject({
      103: 42500,
      104: 6375,
      base_25: 24080,
      impot_25: 6020,
      15: 12395,
      69: 6000,
      "01": 6395,
      11: 6395,
    });
  });
});

// Rounding each amount alone would break the totals: 100.49 and 50.49 of depreciation round to 100
// + 50 = 150, while the charge of 150.98 rounds to 151. The ledger still holds the earlier
// entries, so the test compares boxes with each other and not with fixed amounts.
test("with cents the balance sheet balances, and what stands in several places is the same there", async () => {
  // Every line loses or wins nearly half a euro.
  const lines =
    "512 1000.49, 411 300.49, 37 200.49, 2154 500.49, 401 -100.49, 164 -99.49, 44551 -700.49, " +
    "607 60.49, 6132 50.49, 641 40.49, 706 -90.51, 707 -802.51, 758 -120.51, 101 -940.41, " +
    "2183 400.49, 205 300.49, 2815 -100.49, 2805 -50.49, 6811 150.98, 491 -10.49, 6817 10.49, " +
    "151 -20.49, 6815 20.49";
  await ledger.write((tx) => book(tx, { day: "2025-11-30", lines }));
  // The names follow the order of the form codes in the list; a form added in the middle shifts
  // those after it.
  const [assets, result, fixed, provisions, gross, debts, income, end] = await Promise.all(
    ["2033A", "2033B", "2033C", "2033D", "2050", "2051", "2052", "2053"].map((form) =>
      boxes("per_2025", form),
    ),
  );
  // An absent code counts as 0, because `boxes` leaves out empty ones.
  const sum = (found: Record<string, number> = {}, ...codes: string[]) =>
    codes.reduce((total, code) => total + (found[code] ?? 0), 0);
  // Gross assets less depreciation must equal the total of the other side; CO, 1A and EE repeat
  // this for the other set of forms.
  expect(sum(assets, "110") - sum(assets, "112")).toBe(sum(assets, "180"));
  expect(sum(assets, "014", "028", "040", "050", "060", "064", "068", "072", "084")).toBe(
    sum(assets, "110"),
  );
  // All tax debts are VAT here.
  expect(sum(assets, "169")).toBe(sum(assets, "172"));
  expect(sum(assets, "136")).toBe(sum(result, "310"));
  // A profit stands in 312, as in the 2026 example, where 314 is absent and counts as 0.
  expect(sum(result, "312") - sum(result, "314")).toBe(sum(result, "310"));
  expect(sum(fixed, "496")).toBe(sum(assets, "044"));
  expect(sum(fixed, "416", "446", "476")).toBe(sum(fixed, "496"));
  expect(sum(fixed, "576")).toBe(sum(assets, "048"));
  expect(sum(fixed, "572")).toBe(sum(result, "254"));
  expect(sum(provisions, "656", "626")).toBe(sum(assets, "070", "154"));
  expect(sum(gross, "CO") - sum(gross, "1A")).toBe(sum(debts, "EE"));
  expect(sum(debts, "DI")).toBe(sum(end, "HN"));
  expect(sum(income, "FR") - sum(income, "GF")).toBe(sum(income, "GG"));

  // A form that is looked at alone says what it says in its return.
  const alone = await ledger.rows(
    `WITH annual AS (
       SELECT metadata->'members' AS members FROM ref_fiscal_form WHERE metadata ? 'members'
     ), in_return AS MATERIALIZED (
       SELECT value.* FROM annual,
         form_values('per_2025', ARRAY(SELECT jsonb_array_elements_text(members))) AS value
     ), alone AS MATERIALIZED (
       SELECT form_code, value.* FROM annual, jsonb_array_elements_text(members) AS form_code,
         form_cell_values('per_2025', form_code) AS value
     )
     SELECT form_code, cell_ref, in_return.amount AS in_return, alone.amount AS alone
     FROM in_return JOIN alone USING (form_code, cell_ref)
     WHERE alone.amount <> in_return.amount`,
  );
  expect(alone).toEqual([]);
});

test("a first exercise of nine months, and the instalments after it", async () => {
  // A separate ledger, since the company's creation date and year end differ and the ids
  // `per_2025` and `per_is` are used again for other dates.
  const books = await openLedger();
  await books.run(
    `INSERT INTO company (siren, name, creation_date) VALUES ('123456789', 'Neuf', '2024-10-01')`,
    settings("RSI", "TRIMESTRIEL", "6, 30"),
    `INSERT INTO period (id, type, start_date, end_date) VALUES
       ('per_2025', 'EXERCICE', '2024-10-01', '2025-06-30'),
       ('per_is', 'IS_SOLDE', '2024-10-01', '2025-06-30'),
       ('q1', 'IS_ACOMPTE', '2025-07-01', '2025-09-30'),
       ('q2', 'IS_ACOMPTE', '2025-10-01', '2025-12-31'),
       ('q3', 'IS_ACOMPTE', '2026-01-01', '2026-03-31'),
       ('q4', 'IS_ACOMPTE', '2026-04-01', '2026-06-30')`,
    `INSERT INTO fiscal_input (period_id, form_code, cell_ref, amount)
     VALUES ('per_2025', '2033B', 'dons', 600), ('per_is', '2572', '35', 360)`,
  );
  await books.write((tx) =>
    book(tx, { day: "2025-06-30", lines: "512 48000, 706 -180000, 6226 131650, 6582 350" }),
  );
  // Unlike `boxes`, this keeps a 0 apart from a missing cell, which gives undefined; an instalment
  // of 0 is expected below.
  const value = async (period: string, form: string, cell: string) => {
    const sql = "SELECT amount FROM form_cell_values($1, $2) WHERE cell_ref = $3";
    return (await books.rows<{ amount: number }>(sql, [period, form, cell]))[0]?.amount;
  };
  const tax = await Promise.all(
    ["103", "104", "base_25", "impot_25", "15", "115", "119", "11"].map((cell) =>
      value("per_is", "2572", cell),
    ),
  );
  // Taxable profit is 48000 + 350 + 600 = 48950. The ceiling of the reduced rate shrinks with the
  // nine months, 42500 × 9 / 12 = 31875, taxed 4781; the other 17075 bear 4269. From the 9050 in
  // all, the 360 given in box 35 comes off.
  expect(tax).toEqual([31_875, 4_781, 17_075, 4_269, 9_050, 360, 8_690, 8_690]);
  const instalments = await Promise.all(
    ["q1", "q2", "q3", "q4"].map((period) => value(period, "2571", "03")),
  );
  // Nine months' tax is scaled to a year: 9050 × 12 / 9 / 4 rounds to 3017 a quarter. The first
  // quarter asks for nothing and the second for two shares, 6034.
  expect(instalments).toEqual([0, 6_034, 3_017, 3_017]);

  // What was paid too much comes off the next instalments, but once in all.
  const filed = { "103": 31_875, base_25: 17_075, "13": 8_000 };
  const paid: (number | undefined)[] = [];
  // The order matters: each instalment is read before its own declaration is stored, but after
  // those of the periods before it, which tell how much of the excess is used up.
  for (const [period, form, cells] of [
    ["per_is", "2572", filed],
    ["q2", "2571", { "25": 8_000, acompte: 6_034 }],
    ["q3", "2571", { "25": 1_966, acompte: 3_017 }],
    ["q4", "2571", {}],
  ] as const) {
    if (form === "2571") paid.push(await value(period, "2571", "03"));
    const payload = Object.entries(cells).map(([ref, amount]) => [ref, { amount }]);
    await books.write((tx) =>
      tx.run(
        `INSERT INTO fiscal_declaration (period_id, form_code, state, payload_json, submitted_at)
         VALUES ($1, $2, 'SUBMITTED', $3, now())`,
        [period, form, { [form]: Object.fromEntries(payload) }],
      ),
    );
  }
  // The excess of 8000 covers the whole 6034 and leaves 1966; that brings the third instalment to
  // 3017 - 1966 = 1051, and the fourth is due in full.
  expect(paid).toEqual([0, 1_051, 3_017]);
  await books.close();
});
