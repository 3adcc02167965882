/*
 * Checks what the database makes of booked entries: the cells of VAT, tax and annual forms, the
 * amounts to pay and the days they are due. One ledger is opened for the whole file and filled
 * with the entries of year; the tests read it through filled or queries of their own. Tests that
 * need other books add exercises in other years, while those that file a declaration or type in an
 * amount remove it again in the same write. Entries booked later into per_june stay, so the tests
 * near the end build on each other's balances.
 */
import { readdir, readFile } from "node:fs/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import { copyReferenceTables } from "../../../main/companies/postgres/schema-steps";
import { isUnplaced } from "../declarations/load-facts";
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

// One year of a small workshop: 6 715 € are left after tax, and VAT knows March alone.
const year: readonly Entry[] = [
  { day: "2025-01-01", journal: "AN", lines: "512 1000, 44571 -900, 708 -100" },
  { day: "2025-01-02", lines: "512 10000, 101 -10000" },
  {
    day: "2025-03-10",
    lines: "411 12000, 706 -10000, 44571 -2000",
    // A taxed sale is no untaxed one because its line tells something else.
    vat: { 44571: { taux_tva: "20.00", base_ht: 10_000 }, 706: { zone_geo: "corse" } },
  },
  {
    day: "2025-03-11",
    lines: "411 1100, 707 -1000, 44571 -100",
    vat: { 44571: { taux_tva: "10.00", base_ht: 1_000 } },
  },
  {
    day: "2025-03-12",
    lines: "411 500, 707 -500",
    vat: { 707: { type_operation_tva: "export_hors_ue" } },
  },
  { day: "2025-03-15", lines: "6226 3000, 44566 600, 401 -3600" },
  { day: "2025-03-16", lines: "2183 2000, 44562 400, 404 -2400" },
  {
    day: "2025-03-17",
    lines: "6156 100, 44566 20, 4452 -20, 401 -100",
    vat: { 4452: { taux_tva: "20.00", base_ht: 100, type_operation_tva: "acquisition_intracom" } },
  },
  // Settles what stands above: the month's return must not read zero because of it.
  { day: "2025-03-31", lines: "44571 2100, 4452 20, 44566 -620, 44562 -400, 44551 -1100" },
  { day: "2025-12-31", lines: "6811 600, 28183 -600" },
  { day: "2025-12-31", lines: "695 1185, 444 -1185" },
  {
    day: "2025-12-31",
    document: "doc_closing",
    lines: "706 10000, 707 1500, 708 100, 6226 -3000, 6156 -100, 6811 -600, 695 -1185, 120 -6715",
  },
  // Half a year under another regime, with one instalment on its VAT.
  {
    day: "2026-02-10",
    exercise: "per_june",
    lines: "411 36000, 706 -30000, 44571 -6000",
    vat: { 44571: { taux_tva: "20.00", base_ht: 30_000 } },
  },
  { day: "2026-03-15", exercise: "per_june", lines: "44551 2500, 512 -2500" },
];

beforeAll(async () => {
  ledger = await openLedger();
  // doc_closing belongs to the entry that empties the accounts of classes 6 and 7 into 120. The
  // tests of 2053 still expect the income and charges of the year, 11 600 and 4 885, and not the
  // zero that those accounts end on.
  await ledger.run(
    settings("RN", "MENSUEL"),
    `INSERT INTO period (id, type, start_date, end_date) VALUES
       ('per_2025', 'EXERCICE', '2025-01-01', '2025-12-31'),
       ('per_june', 'EXERCICE', '2026-01-01', '2026-06-30'),
       ('per_jan', 'TVA', '2025-01-01', '2025-01-31'),
       ('per_mar', 'TVA', '2025-03-01', '2025-03-31'),
       ('per_vat_june', 'TVA', '2026-01-01', '2026-06-30'),
       ('per_q3', 'IS_ACOMPTE', '2026-07-01', '2026-09-30'),
       ('per_is', 'IS_SOLDE', '2025-01-01', '2025-12-31'),
       ('per_is_june', 'IS_SOLDE', '2026-01-01', '2026-06-30')`,
    `INSERT INTO document (id, nature, metadata)
     VALUES ('doc_closing', 'OD', '{"type_od": "cloture_resultat"}')`,
  );
  await ledger.write(async (tx) => {
    for (const entry of year) await book(tx, entry);
  });
});
afterAll(() => ledger.close());

async function filled(period: string, form: string): Promise<Record<string, number>> {
  // Cells at zero are dropped. So toEqual on the result also says that the rest of the form is
  // empty, and a test that expects a zero has to look for a missing key or ask the database
  // itself.
  const cells = await ledger.rows<{ cell_ref: string; amount: number }>(
    "SELECT cell_ref, amount FROM form_cell_values($1, $2) WHERE amount <> 0",
    [period, form],
  );
  return Object.fromEntries(cells.map(({ cell_ref, amount }) => [cell_ref, amount]));
}

test("the VAT return of a month", async () => {
  // Tax due is 2 000 + 20 at 20 % and 100 at 10 %, so 2 120. Deducted are 400 on the equipment and
  // 600 + 20 on the rest, so 1 020, and 1 100 are left to pay. The 20 of the purchase within the
  // EU stand on both sides: due through 4452, deducted through 44566.
  expect(await filled("per_mar", "CA3")).toEqual({
    A1_BASE_HT: 11_000,
    B2_BASE_HT: 100,
    E1_BASE_HT: 500,
    "08_BASE_HT": 10_100,
    "08_TAXE": 2_020,
    "9B_BASE_HT": 1_000,
    "9B_TAXE": 100,
    "16_TAXE": 2_120,
    "17_TAXE": 20,
    "19_TAXE": 400,
    "20_TAXE": 620,
    "23_TAXE": 1_020,
    TD_TAXE: 1_100,
    "28_TAXE": 1_100,
    "32_TAXE": 1_100,
  });
  // Balances brought forward were declared the year before.
  expect(await filled("per_jan", "CA3")).toEqual({ neant: 1 });
});

test("a deposit of one rate that comes off an invoice of another is no credit note", async () => {
  await ledger.run(
    `INSERT INTO period (id, type, start_date, end_date) VALUES
       ('per_2051', 'EXERCICE', '2051-01-01', '2051-12-31'),
       ('per_catering', 'TVA', '2051-11-01', '2051-11-30')`,
  );
  const meals = (base_ht: number) => ({ taux_tva: "10.00", base_ht });
  await ledger.write(async (tx) => {
    const [day, exercise] = ["2051-11-20", "per_2051"];
    const sold = { lines: "411 550, 707 -500, 4457 -50", vat: { 4457: meals(500) } };
    await book(tx, { day, exercise, ...sold });
    // An invoice of 830 from which 200 of deposit come off. base_ht is positive on the debit of 20
    // too, yet that line lowers the 10 % base from 500 to 300 and its tax from 50 to 30. The sales
    // add up to 500 + 630 = 1 130.
    await book(tx, {
      day,
      exercise,
      lines: "411 776, 706 -630, 4457 20, 44571 -166",
      vat: { 4457: meals(200), 44571: { taux_tva: "20.00", base_ht: 830 } },
    });
  });
  expect(await filled("per_catering", "CA3")).toMatchObject({
    A1_BASE_HT: 1_130,
    "08_BASE_HT": 830,
    "9B_BASE_HT": 300,
    "9B_TAXE": 30,
    "16_TAXE": 196,
    "28_TAXE": 196,
  });
});

test("VAT without a rate, from another program or by hand, has the one that its entry tells", async () => {
  await ledger.run(
    `INSERT INTO period (id, type, start_date, end_date) VALUES
       ('per_2031', 'EXERCICE', '2031-01-01', '2031-12-31'),
       ('per_takings', 'TVA', '2031-05-01', '2031-05-31')`,
  );
  await ledger.write(async (tx) => {
    // No line carries a rate, so it has to follow from the amounts: 699.95 is close to 10 % of 7
    // 000, and 266.60 is 20 % of 1 333. In the second entry the 200 are 10 % of both sales
    // together, not of either one.
    for (const lines of [
      // Rounded bill by bill.
      "530 9299.55, 706 -7000, 707 -1333, 44571 -699.95, 44571 -266.6",
      "512 2200, 706 -1500, 706 -500, 44571 -200",
      "706 100, 44571 10, 530 -110",
    ]) {
      await book(tx, { day: "2031-05-31", exercise: "per_2031", lines });
    }
  });
  // The refund of 100 takes nothing off here: 9 000 is 7 000 + 2 000, and 699.95 + 200 rounds to
  // 900.
  expect(await filled("per_takings", "CA3")).toMatchObject({
    "08_BASE_HT": 1_333,
    "08_TAXE": 267,
    "9B_BASE_HT": 9_000,
    "9B_TAXE": 900,
  });
});

test.each([
  ["CA3", "23_TAXE"],
  ["CA12", "26_TAXE"],
])(
  "all VAT that is deducted stands in one box of the %s, and in their total",
  async (form, total) => {
    // Accounts below 4456, but for 44567, 44568 and what is under them. They are read from the
    // reference table, so that an account added there is tested too.
    const accounts = await ledger.rows<{ code: string }>(
      "SELECT code FROM ref_account WHERE code ~ '^4456[^78]'",
    );
    const period = `per_${form}`;
    // Each form has a year of its own: both cases write to the same ledger and would otherwise
    // count each other's entries.
    const year = form === "CA3" ? 2032 : 2033;
    await ledger.run(
      `INSERT INTO period (id, type, start_date, end_date) VALUES
       ('per_${year}', 'EXERCICE', '${year}-01-01', '${year}-12-31'),
       ('${period}', 'TVA', '${year}-01-01', '${year}-12-31')`,
    );
    await ledger.write(async (tx) => {
      for (const { code } of accounts) {
        const entry = { day: `${year}-05-31`, exercise: `per_${year}` };
        await book(tx, { ...entry, lines: `${code} 100, 401 -100` });
        // Its bill came after the return of its day.
        const vat = { [code]: { type_operation_tva: "deduction_omise" } };
        await book(tx, { ...entry, lines: `${code} 10, 401 -10`, vat });
      }
    });
    // told adds up the single boxes and total is the one cell that sums them. An account without a
    // box would make told too small, and one that stands in two boxes too large.
    const [boxes] = await ledger.rows(
      `SELECT sum(amount) FILTER (WHERE row_type = 'DECLARATIVE') AS told,
       sum(amount) FILTER (WHERE cell_ref = $3) AS total
     FROM form_cell_values($1, $2) JOIN ref_fiscal_form_cell USING (cell_ref) WHERE form_code = $2`,
      [period, form, total],
    );
    // For each account 100 of its own day and 10 of the late bill.
    const deducted = 110 * accounts.length;
    expect(boxes).toEqual({ told: deducted, total: deducted });
  },
);

test("the yearly return takes off the instalments paid", async () => {
  // The sale of 30 000 bears 6 000, and the 2 500 booked on 44551 come off.
  expect(await filled("per_vat_june", "CA12")).toMatchObject({
    "5A_TAXE": 6_000,
    "30_TAXE": 2_500,
    "54_TAXE": 3_500,
  });
  // Before that return is filed too the balance sheet tells one debt.
  const sheet = await filled("per_june", "2033A");
  expect(sheet).toMatchObject({ 169: 3_500, 172: 3_500 });
  // As filled drops zeros, the missing key says that 072 holds nothing: the 2 500 paid are already
  // taken off the 6 000 and are not shown a second time.
  expect(sheet).not.toHaveProperty("072");
});

test("a credit declared before and amounts of the user count", async () => {
  const [payable] = await ledger.write(async (tx) => {
    await tx.run(
      `INSERT INTO fiscal_declaration (period_id, form_code, state, payload_json)
       VALUES ('per_jan', 'CA3', 'SUBMITTED', '{"CA3": {"27_TAXE": {"amount": 300}}}')`,
    );
    // The amount to pay comes out in whole euros: 1 100 less the credit of 300 and plus 49.6 gives
    // 850.
    await tx.run(
      "INSERT INTO fiscal_input (period_id, form_code, cell_ref, amount) VALUES ('per_mar', 'CA3', '5B_TAXE', 49.6)",
    );
    const rows = await tx.all("SELECT form_payable_amount('per_mar', 'CA3') AS amount");
    // Both tables are emptied whole before the write ends, because later tests share the ledger
    // and file returns of their own, one of them for per_jan again.
    await tx.run("DELETE FROM fiscal_declaration");
    await tx.run("DELETE FROM fiscal_input");
    return rows;
  });
  expect(payable).toEqual({ amount: 1_100 - 300 + 50 });
});

test("balance sheets balance, in both regimes", async () => {
  const [actif, passif, simple] = await Promise.all(
    ["2050", "2051", "2033A"].map((form) => filled("per_2025", form)),
  );
  // 2 000 of equipment less 600 of depreciation, 13 600 owed by clients and 11 000 in the bank
  // make 26 000.
  expect(actif).toMatchObject({ AT: 2_000, AU: 600, BX: 13_600, CF: 11_000, CO_NET: 26_000 });
  // DY is 900 of VAT brought forward on 44571, 1 100 on 44551 and 1 185 on 444. With 6 100 owed to
  // suppliers, the capital and the result it comes to the same 26 000.
  expect(passif).toMatchObject({ DA: 10_000, DI: 6_715, DY: 3_185, EE: 26_000 });
  expect(simple).toMatchObject({ "110_NET": 26_000, "180": 26_000, "136": 6_715 });
});

test("from the result to the tax, and to next year's instalments", async () => {
  expect(await filled("per_2025", "2053")).toMatchObject({ HL: 11_600, HM: 4_885, HN: 6_715 });
  // 370 is the profit before its own tax: 6 715 + 1 185 = 7 900. At 15 % that gives the 1 185 of
  // the return below.
  expect(await filled("per_2025", "2033B")).toMatchObject({ "310": 6_715, "370": 7_900 });
  const balance = await filled("per_is", "2572");
  expect(balance).toMatchObject({
    benefice: 7_900,
    "15": 1_185,
    "11": 1_185,
  });

  // The reduced rate holds up to 42 500 € for twelve months.
  expect(await filled("per_is_june", "2572")).toMatchObject({
    "103": 21_250,
    base_25: 8_750,
  });

  // Files a 2572 for 2025 with the whole profit at the reduced rate, then asks what the next
  // instalment comes to. The return is deleted at the end because the second call files the same
  // one again.
  const instalment = (profit: number) =>
    ledger.write(async (tx) => {
      await tx.run(
        `INSERT INTO fiscal_declaration (period_id, form_code, state, payload_json) VALUES ('per_is',
           '2572', 'SUBMITTED', jsonb_build_object('2572', jsonb_build_object(
             '103', jsonb_build_object('amount', $1::numeric),
             'base_25', jsonb_build_object('amount', 0))))`,
        [profit],
      );
      const row = await tx.first("SELECT form_payable_amount('per_q3', '2571') AS amount");
      await tx.run("DELETE FROM fiscal_declaration");
      return row;
    });
  // 15 % of 20 000 is 3 000, for which no instalment is asked. 15 % of 40 000 is 6 000, and a
  // quarter of that is 1 500.
  expect(await instalment(20_000)).toEqual({ amount: 0 });
  expect(await instalment(40_000)).toEqual({ amount: 1_500 });
});

test("an exercise that closes in February: sales abroad, and the instalment paid after its end", async () => {
  await ledger.run(
    `INSERT INTO period (id, type, start_date, end_date) VALUES
       ('per_feb', 'EXERCICE', '2027-03-01', '2028-02-29'),
       ('per_after', 'EXERCICE', '2028-03-01', '2029-02-28'),
       ('per_is_feb', 'IS_SOLDE', '2027-03-01', '2028-02-29')`,
  );
  // Exports go to 707 and other operations abroad to 706. The base is positive for a credit note
  // as well; it is the debit on 707 that takes it off, so 2 500 and 500 leave 2 000.
  const abroad = (type_operation_tva: string, base_ht: number) => ({
    [type_operation_tva === "export_hors_ue" ? 707 : 706]: { type_operation_tva, base_ht },
  });
  await ledger.write(async (tx) => {
    for (const [day, lines, vat] of [
      ["2027-04-01", "411 2500, 707 -2500", abroad("export_hors_ue", 2500)],
      ["2027-04-09", "411 -500, 707 500", abroad("export_hors_ue", 500)],
      ["2027-05-02", "411 700, 706 -700", abroad("prestation_etranger", 700)],
      ["2027-05-03", "411 20000, 706 -20000"],
      ["2027-06-15", "444 1000, 512 -1000"],
      ["2028-03-15", "444 900, 512 -900"],
      // The balance of the tax, and the next exercise's first instalment.
      ["2028-06-15", "444 1505, 512 -1505"],
    ] as const) {
      // Days in this form compare as text: all of February 2028 comes before "2028-03", and the
      // two payments made after the end go to the next exercise.
      const exercise = day < "2028-03" ? "per_feb" : "per_after";
      // Spreading undefined adds nothing, so an entry without vat is booked without that key.
      await book(tx, { day, lines, exercise, ...(vat && { vat }) });
    }
  });
  expect(await filled("per_feb", "2033B")).toMatchObject({
    210: 2_000,
    209: 2_000,
    218: 20_700,
    217: 700,
  });
  expect(await filled("per_feb", "2052")).toMatchObject({
    FC: 2_000,
    FB: 2_000,
    FG: 20_000,
    FH: 700,
    FJ: 20_000,
    FK: 2_700,
  });
  // The profit of 22 700 at 15 % makes 3 405. The 1 000 paid during the year and the 900 paid two
  // weeks after its end count as instalments. The 1 505 of June are the balance itself: taken as
  // an instalment, they would leave nothing in 11.
  expect(await filled("per_is_feb", "2572")).toMatchObject({ 15: 3_405, 69: 1_900, 11: 1_505 });
});

test("an instalment paid late, after the year, counts for its tax, and so does what nothing proves", async () => {
  await ledger.run(
    `INSERT INTO period (id, type, start_date, end_date) VALUES
       ('per_2040', 'EXERCICE', '2040-01-01', '2040-12-31'),
       ('per_2041', 'EXERCICE', '2041-01-01', '2041-12-31'),
       ('per_is_2040', 'IS_SOLDE', '2040-01-01', '2040-12-31')`,
  );
  await ledger.write(async (tx) => {
    for (const [day, lines] of [
      ["2040-05-03", "411 20000, 706 -20000"],
      ["2040-06-15", "444 1000, 512 -1000"],
      ["2040-07-02", "6589 60, 512 -60"],
      ["2041-01-06", "444 500, 512 -500"],
      // The next year's own.
      ["2041-03-15", "444 700, 512 -700"],
    ] as const) {
      // The year of the day names the exercise, so the payments of 2041 are booked in the year
      // after the one whose tax is tested.
      await book(tx, { day, lines, exercise: `per_${day.slice(0, 4)}` });
    }
  });
  // The 60 on 6589 lower the result to 19 940 and are added back, so that the tax is reckoned on
  // 20 000.
  expect(await filled("per_2040", "2033B")).toMatchObject({ 330: 60, 370: 20_000 });
  expect(await filled("per_2040", "2058A")).toMatchObject({ WQ: 60 });
  // Of the tax of 3 000 the 1 000 of June and the 500 of 6 January are paid; the 700 of March 2041
  // do not count.
  expect(await filled("per_is_2040", "2572")).toMatchObject({ 15: 3_000, 69: 1_500, 11: 1_500 });
});

test.each([
  ["2028-12-31", 550, 400],
  ["2028-06-30", 400, 550],
])(
  "VAT instalments of an exercise that ends on %s: July %i, December %i",
  async (end, july, december) => {
    const found = await ledger.write(async (tx) => {
      // The start is found from the end, one day on and then one year back: 2028-06-30 gives
      // 2027-07-01.
      await tx.run(
        `INSERT INTO period (id, type, start_date, end_date)
         VALUES ('per_parts', 'TVA', $1::date + 1 - interval '1 year', $1)`,
        [end],
      );
      await tx.run(
        `INSERT INTO fiscal_input (period_id, form_code, cell_ref, amount)
         VALUES ('per_parts', '3514', 'base', 1000)`,
      );
      // The call stays the same and its answer changes with what is filed: once one 3514 is
      // submitted, it tells the next instalment. Of a base of 1 000 the parts are 55 % and 40 %,
      // and the end of the exercise decides which comes first.
      const payable = () => tx.first("SELECT form_payable_amount('per_parts', '3514') AS amount");
      const first = await payable();
      await tx.run(
        `INSERT INTO fiscal_declaration (period_id, form_code, state, payload_json)
         VALUES ('per_parts', '3514', 'SUBMITTED', '{}')`,
      );
      const second = await payable();
      await tx.run("DELETE FROM fiscal_declaration");
      await tx.run("DELETE FROM fiscal_input");
      // The second case inserts the same id, so the period has to go as well.
      await tx.run("DELETE FROM period WHERE id = 'per_parts'");
      return [first, second];
    });
    expect(found).toEqual([{ amount: july }, { amount: december }]);
  },
);

// A return is due three months after its exercise: the next instalment still rests on the one before.
test.each(["06-30", "09-30"])("VAT instalments after an exercise that ended on %s", async (end) => {
  const found = await ledger.write(async (tx) => {
    for (const [id, year, base] of [
      ["vat_2036", 2036, 4000],
      ["vat_2037", 2037, 10_000],
      ["vat_2038", 2038, 0],
    ] as const) {
      await tx.run(
        `INSERT INTO period (id, type, start_date, end_date)
         VALUES ($1, 'TVA', $2::date + 1 - interval '1 year', $2)`,
        [id, `${year}-${end}`],
      );
      // 2038 is the year whose instalments are asked for: it gets a period but no return.
      if (base === 0) continue;
      await tx.run(
        `INSERT INTO fiscal_declaration (period_id, form_code, state, payload_json) VALUES ($1, 'CA12',
           'SUBMITTED', jsonb_build_object('CA12', jsonb_build_object('57_TAXE',
             jsonb_build_object('amount', $2::numeric))))`,
        [id, base],
      );
    }
    const payable = () => tx.first("SELECT form_payable_amount('vat_2038', '3514') AS amount");
    // Both returns are on file before the first call, so the latest one must not simply be taken:
    // 40 % of 10 000 would give 4 000 here.
    const before = await payable();
    await tx.run(
      `INSERT INTO fiscal_declaration (period_id, form_code, state, payload_json)
       VALUES ('vat_2038', '3514', 'SUBMITTED', '{}')`,
    );
    const after = await payable();
    await tx.run("DELETE FROM fiscal_declaration");
    // In LIKE the last _ stands for one character, which takes all three periods. The second case
    // inserts the same ids again.
    await tx.run("DELETE FROM period WHERE id LIKE 'vat_203_'");
    return [before, after];
  });
  // 40 % of 4 000 €, then 55 % of 10 000 €.
  expect(found).toEqual([{ amount: 1600 }, { amount: 5500 }]);
});

test("losses of former years come off the profit until they are used up", async () => {
  // Files a return that leaves losses of this amount, in the forms of both regimes, and reads what
  // per_2025 makes of them. It asks form_values itself rather than filled, since cells at 0 are
  // part of what is expected.
  const taxed = (left: number) =>
    ledger.write(async (tx) => {
      const forms = {
        "2033D": { 870: { amount: left } },
        "2058A": { deficits_restants: { amount: left } },
      };
      await tx.run(
        `INSERT INTO fiscal_declaration (period_id, form_code, state, payload_json)
         VALUES ('per_jan', 'LIASSE_RSI', 'SUBMITTED', $1)`,
        [forms],
      );
      const cells = await tx.all<{ cell_ref: string; amount: number }>(
        `SELECT cell_ref, amount FROM form_values('per_2025', '{2033B,2033D,2058A}')
         WHERE cell_ref IN ('360', '370', '870', 'XL', 'XN', 'deficits_restants')`,
      );
      await tx.run("DELETE FROM fiscal_declaration");
      return Object.fromEntries(cells.map(({ cell_ref, amount }) => [cell_ref, amount]));
    });
  expect(await taxed(3000)).toEqual({
    360: 3000,
    370: 4900,
    870: 0,
    XL: 3000,
    XN: 4900,
    deficits_restants: 0,
  });
  // The losses bring the profit of 7 900 down to zero and no further, and 10 000 − 7 900 = 2 100
  // are carried on.
  expect(await taxed(10_000)).toEqual({
    360: 7900,
    370: 0,
    870: 2100,
    XL: 7900,
    XN: 0,
    deficits_restants: 2100,
  });
});

// The brackets are three deep because test.each spreads a case into arguments: the list of forms
// has to arrive as a single one.
test.each([[["2033A", "2033B"]], [["2050", "2051", "2052", "2053"]]])(
  "every account stands in the annual return, but for those that only group others: %s",
  async (forms) => {
    // isUnplaced is a piece of SQL that becomes part of this query, and it is what reads the forms
    // in $1.
    const missing = await ledger.rows<{ account_code: string }>(
      `SELECT account_code FROM (SELECT code AS account_code FROM ref_account) AS account
       WHERE account_code ~ '^[1-7]' AND ${isUnplaced} ORDER BY account_code`,
      [forms],
    );
    const groups = ["10", "28", "29", "48", "68", "78"];
    // The list has to match exactly: a new account without a cell fails the test, and so does one
    // of these groups once it gets a cell.
    expect(missing.map(({ account_code }) => account_code)).toEqual(groups);
  },
);

test.each([
  ["an operation", "base livres", "livres"],
  ["an operation left out", "D 44566 !importations lines", "!importations"],
  ["a rate", "tax 19.60", "19.60"],
  ["a basis", "D 512 closed", " 512 closed"],
  ["a kind of company", "SARL: D 644 | ?", "SARL"],
  ["a rule of one kind", "IR: D 644 | E 645", "E"],
  ["a cell", "= 32_TAXE + 33_TAXE", "33_TAXE"],
])("%s that nobody knows is refused with the cell's name: %s", async (_, rule, wrong) => {
  const folder = new URL("../../../resources/database/reference/", import.meta.url);
  const read = (name: string) => readFile(new URL(name, folder), "utf8");
  // Sorted by name, so that the order does not hang on what the folder returns: categories.sql
  // runs before the forms.
  const files = await Promise.all(
    ["categories.sql", ...(await readdir(new URL("forms/", folder))).map((name) => `forms/${name}`)]
      .toSorted()
      .map(read),
  );
  // Held back to run after the cell with the wrong rule is in printed_cell; run with the others,
  // it would not meet that cell.
  const last = files.pop() ?? "";
  const made = ledger.write(async (tx) => {
    await tx.run(copyReferenceTables);
    for (const file of files) await tx.run(file);
    await tx.run(
      "INSERT INTO printed_cell VALUES ('CA3', 999, 1, 'Essai', 'TAXE', 'Q1_TAXE', $1)",
      [rule],
    );
    await tx.run(last);
  });
  // One promise is looked at twice: its message has to name the cell and then the form, and also
  // to contain the text that is wrong.
  await expect(made).rejects.toThrow(
    expect.objectContaining({ message: expect.stringMatching(/Q1_TAXE.*CA3/) }),
  );
  await expect(made).rejects.toThrow(wrong);
});

test.each([
  ["CA3", "per_mar", "2025-04-21"],
  ["CA12", "per_2025", "2026-05-05"],
  ["LIASSE_RN", "per_june", "2026-09-30"],
  ["2571", "per_q3", "2026-09-15"],
  ["2572", "per_is", "2026-05-15"],
  ["2572", "per_is_june", "2026-10-15"],
  ["DEPOT_COMPTES", "per_2025", "2026-07-31"],
  ["DEPOT_COMPTES", "per_june", "2027-01-31"],
  ["REVENU_DIRIGEANT", "per_june", "2027-05-31"],
  ["2050", "per_2025", null],
])("%s for %s is due on %s", async (form, period, day) => {
  // The periods are those of the first setup. Accounts are filed seven months after the end: 31
  // July 2026 for per_2025, 31 January 2027 for per_june. For 2572 the distance differs: 15 May
  // after an end in December, 15 October after one in June. 2050 has no day of its own and gives
  // null.
  const rows = await ledger.rows("SELECT compute_due_date($1, $2) AS day", [form, period]);
  expect(rows).toEqual([{ day }]);
});

// The two cases in Paris share a street and a legal form, but their SIREN differs, and with it the
// day: 19 and 21. In the fourth case 12000 is a house number with as many digits as a postal code,
// which here is 92100.
test.each([
  ["SAS", "3 rue de Lappe 75011 PARIS", "200000000", 19],
  ["SAS", "3 rue de Lappe, 75011 Paris", "790000000", 21],
  ["SARL", "7 quai Perrache, 69001 Lyon", "200000000", 21],
  ["SA", "12000 allée des Ormes, 92100 Boulogne", "200000000", 23],
  ["Entrepreneur individuel", "4 rue Caisserie, 13001 Marseille", "200000000", 16],
])("VAT of a %s at %s with SIREN %s is due on the %i", async (form, address, siren, day) => {
  const [found] = await ledger.write(async (tx) => {
    // vat_due_day takes no argument and has to find the company in the database, so each case puts
    // in its own and removes it before the next.
    await tx.run(
      `INSERT INTO company (siren, name, legal_form, address)
       VALUES ($1, 'Essai', $2, jsonb_build_object('street', $3::text))`,
      [siren, form, address],
    );
    const rows = await tx.all("SELECT vat_due_day() AS day");
    await tx.run("DELETE FROM company");
    return rows;
  });
  expect(found).toEqual({ day });
});

test("what one client is owed never makes another's debt smaller", async () => {
  const before = await filled("per_june", "2033A");
  await ledger.write(async (tx) => {
    const lines = "411 960, 411 -100, 512 -860";
    // enter and approve stand here in place of book, because the lines need their clients in
    // between.
    const id = await enter(tx, { day: "2026-04-01", exercise: "per_june", lines });
    for (const side of ["debit", "credit"]) {
      const party = await tx.insert("third_party", { name: side, role: "CLIENT" });
      // The side is the name of a column, which cannot be passed as a parameter, so it is written
      // into the statement. The debit line goes to one client and the credit line to the other.
      await tx.run(
        `UPDATE journal_entry_line SET third_party_id = $2
         WHERE header_id = $1 AND account_code = '411' AND ${side} > 0`,
        [id, party],
      );
    }
    await approve(tx, id);
  });
  const after = await filled("per_june", "2033A");
  // per_june already has a sale in it, so only the change is compared. A cell that filled left out
  // counts as 0.
  const change = (cell: string) => (after[cell] ?? 0) - (before[cell] ?? 0);
  // Netted over the whole of 411, the entry would give 860 in 068 and nothing in 175.
  expect([change("068"), change("175")]).toEqual([960, 100]);
});

test("an overdrawn account is a debt, as long as it is known which one is", async () => {
  const money = async () => {
    const { "084": held, "156": owed = 0 } = await filled("per_june", "2033A");
    return { held, owed };
  };
  await ledger.write(async (tx) => {
    // What stands there already is at one of both banks.
    const port = await tx.insert("bank_account", { label: "Port" });
    const lac = await tx.insert("bank_account", { label: "Lac" });
    // Gives a bank to lines that were approved earlier. The triggers of the table are off for that
    // one statement and on again before the next entry.
    await tx.run("ALTER TABLE journal_entry_line DISABLE TRIGGER USER");
    await tx.run("UPDATE journal_entry_line SET bank_account_id = $1 WHERE account_code = '512'", [
      port,
    ]);
    await tx.run("ALTER TABLE journal_entry_line ENABLE TRIGGER USER");
    const id = await enter(tx, {
      day: "2026-05-01",
      exercise: "per_june",
      lines: "512 9000, 512 -200, 101 -8800",
    });
    await tx.run(
      `UPDATE journal_entry_line SET bank_account_id = CASE WHEN debit > 0 THEN $2 ELSE $3 END
       WHERE header_id = $1 AND account_code = '512'`,
      [id, port, lac],
    );
    await approve(tx, id);
  });
  // The first bank holds 9 000 − 2 500 − 860 = 5 640. The 860 come from the test before, so that
  // this one run alone would read 6 500. The second bank is at −200, which is not set off against
  // the first.
  expect(await money()).toEqual({ held: 5640, owed: 200 });
  // Balances taken over from elsewhere say nothing of banks.
  await ledger.write((tx) =>
    book(tx, { day: "2026-05-02", exercise: "per_june", lines: "512 50, 101 -50" }),
  );
  // One line without a bank is enough to bring 512 back to a single balance: 5 640 − 200 + 50 = 5
  // 490.
  expect(await money()).toEqual({ held: 5490, owed: 0 });
});

test("accounts taken over with more digits go on in ours: nothing is owed and owned at once", async () => {
  await ledger.run(
    `INSERT INTO period (id, type, start_date, end_date)
     VALUES ('per_taken', 'EXERCICE', '2030-01-01', '2030-12-31')`,
    `INSERT INTO ref_account (code, label, is_added) VALUES ('512100', 'Banque', true),
       ('445670', 'Crédit de TVA', true), ('431100', 'URSSAF', true), ('164100', 'Prêt', true)`,
  );
  await ledger.write(async (tx) => {
    const exercise = "per_taken";
    // The opening has accounts of six digits and the next entry the short ones. 445670 and 44567
    // cancel out, as do 431100 and 431, but only if both are read as one account; apart, each pair
    // would show a claim and a debt.
    const before = "512100 1384, 445670 200, 431100 -900, 164100 -600, 4551 -50, 101 -34";
    await book(tx, { exercise, day: "2030-01-01", journal: "AN", lines: before });
    const since = "44567 -200, 431 900, 164 100, 455 20, 627 1300, 512 -2120";
    const id = await enter(tx, { exercise, day: "2030-02-01", lines: since });
    const bank = await tx.insert("bank_account", { label: "Cale" });
    await tx.run(
      `UPDATE journal_entry_line SET bank_account_id = $2
       WHERE header_id = $1 AND account_code = '512'`,
      [id, bank],
    );
    await approve(tx, id);
  });
  const sheet = await filled("per_taken", "2033A");
  // The bank ends at 1 384 − 2 120 = −736, which with the 500 left of the loan makes 1 236 in 156.
  // 173 is the 50 of 4551 less the 20 on 455. Capital and loss, 34 − 1 300 = −1 266, offset the
  // debts of 1 266, so the totals are zero and filled drops them.
  expect(sheet).toEqual({ 120: 34, 136: -1300, 142: -1266, 156: 1236, 173: 30, 176: 1266 });
});
