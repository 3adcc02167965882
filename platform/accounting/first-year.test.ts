/*
 * Keeps a company's books for a whole year, files its returns and closes it, once for each of two
 * tax regimes. keepYear brings in papers, assets and the bank statement, matches the movements,
 * and returns functions that share its books and periods. The tests call these in the order that
 * the figures need: VAT returns, then the closing entries and the tax in finish, then the tax
 * balance, the annual accounts and the closing.
 */
import { expect, test } from "vitest";
import type { Payload } from "./declarations/return";
import { openBookkeeping } from "./testing/bookkeeper";
import { monthlyRegime } from "./testing/books";
import { loanOf, movements, papersOf, printShop, statementOf } from "./testing/print-shop";

/** VAT of the second quarter, or the instalment of the simplified regime. */
const vatPaid = {
  TRIMESTRIEL: ["07-21", "DGFIP TVA", -1828, { tva_paiement: 1828 }],
  SIMPLIFIE: ["12-21", "DGFIP ACOMPTE TVA", -2000, { tva_paiement: 2000 }],
} as const;

/** Filled boxes by their code; net values and steps of the calculation have none. */
function printedIn(cells: Payload[string]): Record<string, number> {
  const boxes = Object.entries(cells).flatMap(([ref, { amount }]) => {
    const box = ref.replace("_TAXE", "");
    return amount && /^[0-9A-Z]{2,3}(_BASE_HT)?$/.test(box) ? [[box, amount] as const] : [];
  });
  return Object.fromEntries(boxes);
}

/** Keeps the whole year through the tools, as the agent and the user would. */
async function keepYear(regime_tva: keyof typeof vatPaid, regime_fiscal: string) {
  const desk = await openBookkeeping();
  const { books, done } = desk;
  // Calendar years know the simplified regime until 2026.
  const last = regime_tva === "SIMPLIFIE" ? 2026 : Number.POSITIVE_INFINITY;
  const year = Math.min(Number(desk.year), last);
  const on = (day: string) => `${year}-${day}`;
  await books.done("init_company", {
    siren: monthlyRegime.siren,
    name: printShop.name,
    adresse: "3 quai des Verriers, 13002 Marseille",
    forme_juridique: "SASU",
    dirigeant: "Ana Petit",
    date_creation: on("01-01"),
  });
  await books.done("init_fiscal_config", { ...monthlyRegime, regime_tva, regime_fiscal });
  const exercise = { type: "EXERCICE", period_month: on("06") };
  await done("period_action", "INITIALIZE_PERIOD", exercise);
  // Names such as TVA 03 or EXERCICE 12 join the type with the month in which the period ends; the
  // functions below find periods by them. Periods ending in another year are left out, as their
  // names would be the same.
  const periods = await books.rows<{ id: string; name: string }>(
    `SELECT id, type || to_char(end_date, ' MM') AS name FROM period
     WHERE extract(year FROM end_date) = $1`,
    [year],
  );

  // Goods from abroad have no line on the yearly VAT return.
  const bought = Object.entries(papersOf(year, monthlyRegime.siren)).filter(
    ([name]) => name !== "ink" || regime_tva !== "SIMPLIFIE",
  );
  const ids = new Map<string, string>();
  for (const [name, { nature, data }] of bought) ids.set(name, await desk.bring(nature, data));
  // source is both the asset's label and the key of its invoice in ids, so that paper has to be
  // brought in before.
  const asset = (
    source: string,
    day: string,
    acquisition_amount: number,
    account_code: string,
    years: number,
    more = {},
  ) =>
    books.done("entity_action", {
      entity: "fixed_asset",
      action: "CREATE",
      params: {
        label: source,
        acquisition_date: on(day),
        acquisition_amount,
        account_code,
        useful_life_months: 12 * years,
        source_doc_id: ids.get(source),
        ...more,
      },
    });
  // 4800 over five years is 960 a year. From 15 January, in months of 30 days, 346 of 360 days
  // count: 922.67, as on 2815 in the opening balances below.
  await asset("press", "01-15", 4800, "2154", 5);
  // 400 a year for ten months makes 333.33, so 866.67 is left at the sale: 867 in box G1, against
  // the 900 received in F1.
  await asset("computer", "02-01", 1200, "2183", 3, {
    status: "DISPOSED",
    disposal_date: on("11-30"),
    disposal_amount: 900,
  });
  const loan = loanOf(year);
  await desk.bring(loan.nature, loan.data);

  // When the ink was left out above, its payment must go too, or no paper would be there to match
  // it with.
  const told = [...movements, vatPaid[regime_tva]].filter(
    ([, , , reason]) => !("ink" in reason) || ids.has("ink"),
  );
  const statement = statementOf(year, told);
  await desk.bring(statement.nature, statement.data);
  const found = await books.rows<{ id: string; label: string }>(
    "SELECT id, label FROM bank_transaction",
  );
  // A movement is found by its whole label, so labels have to differ. The first key of its reason
  // decides: if no paper has that name, it is a category; a single paper takes the full amount;
  // several are grouped, with the amount given for each.
  for (const [, label, amount, reason] of told) {
    const txn_id = found.find((movement) => movement.label === label)?.id;
    const justification = "Relevé";
    const [[first = ""] = []] = Object.entries(reason);
    const document_id = ids.get(first);
    if (!document_id) {
      await done("reconciliation_action", "MATCH_DIRECT", {
        txn_id,
        category: first,
        justification,
      });
    } else if (Object.keys(reason).length === 1) {
      const lignes = [{ type: "TXN", txn_id, amount: Math.abs(amount) }];
      await done("reconciliation_action", "RECONCILE_DOC", { doc_id: document_id, lignes });
    } else {
      const items = Object.entries(reason).map(([name, amount_eur]) => ({
        role: name === "returned" ? "CREDIT_NOTE" : "PAYMENT",
        document_id: ids.get(name),
        amount_eur,
      }));
      await done("reconciliation_action", "CREATE_GROUP", { txn_id, justification, items });
    }
  }

  const clio = { label: "Clio", vehicle_type: "auto", puissance_cv: 5, is_electric: false };
  const { id: vehicle_id } = await done("ik_action", "ADD_VEHICLE", clio);
  await done("ik_action", "CREATE", { vehicle_id, km: 1200, period: on("04") });
  await done("ik_action", "CREATE", { vehicle_id, km: 4300, period: on("06") });
  await desk.approveAll();

  const period_id = (name: string) => periods.find((period) => period.name === name)?.id;
  /** An entry by hand on the year's last day. */
  const enter = async (type_od: string, more: object) => {
    const text = { libelle: type_od, justification: type_od };
    await done("od_manual_action", "CREATE", {
      type_od,
      date_piece: on("12-31"),
      ...text,
      ...more,
    });
    // Approved at once, so that the steps after it work on approved entries.
    await desk.approveAll();
  };
  return {
    desk,
    enter,
    // One amount goes to both sides, so the entry balances by itself.
    write(type_od: string, amount: number, debited: string, credited: string, more = {}) {
      const lignes = [
        { compte: debited, debit: amount },
        { compte: credited, credit: amount },
      ];
      return enter(type_od, { lignes, ...more });
    },
    /** Prepares and files a return; what stands in its printed boxes, by form. */
    async file(name: string, form_code: string) {
      const period = { period_id: period_id(name), form_code };
      const { declaration_id } = await done("fiscal_action", "PREPARE", period);
      // Read before the return is submitted, so the figures compared are those of the preparation.
      const [stored] = await books.rows<{ payload: Payload }>(
        "SELECT payload_json AS payload FROM fiscal_declaration WHERE id = $1",
        [declaration_id],
      );
      await done("fiscal_action", "SUBMIT", { declaration_id });
      await desk.approveAll();
      return Object.fromEntries(
        Object.entries(stored?.payload ?? {}).map(([form, cells]) => [form, printedIn(cells)]),
      );
    },
    depreciate: async () => {
      await done(
        "accounting_action",
        "POST_DEPRECIATION",
        { period_id: period_id("EXERCICE 12") },
        "LLM",
      );
      await desk.approveAll();
    },
    async bookTax() {
      const exercise = { period_id: period_id("EXERCICE 12") };
      await done("od_manual_action", "BOOK_CORPORATE_TAX", exercise);
      await desk.approveAll();
      const [entry] = await books.rows<{ tax: number }>(
        "SELECT sum(debit)::float AS tax FROM journal_entry_line WHERE account_code = '695'",
      );
      return entry?.tax;
    },
    /** Closes the year; what the next one begins with. */
    async close() {
      await done("period_action", "CLOSE", { period_id: period_id("EXERCICE 12") });
      // Debit less credit makes debts, capital and profit negative.
      const opening = await books.rows<{ account: string; amount: number }>(
        `SELECT account_code AS account, sum(debit - credit) AS amount
         FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
         WHERE journal_code = 'AN' GROUP BY account_code`,
      );
      return Object.fromEntries(opening.map(({ account, amount }) => [account, amount]));
    },
  };
}

/** The last entries of the year, as they follow from its end. */
async function finish(
  { enter, write, depreciate, bookTax }: Awaited<ReturnType<typeof keepYear>>,
  tax: number,
) {
  // Moves the contribution to the capital, so 4561 is missing from the opening balances.
  await write("apport_capital", 10_000, "4561", "101");
  await enter("variation_stock", { stock: [{ compte: "37", montant: 650 }] });
  // The insurance runs until mid-September: 8.5 of its 12 months.
  await write("charge_constatee_avance", 297.5, "486", "616", { needs_reversal: true });
  // 1 % of 12 500 € for 82 of 92 days.
  await write("charge_a_payer", 111.41, "661", "1688", { needs_reversal: true });
  // Depreciation has to be booked before the tax, which follows from the year's profit. An entry
  // that changed the profit after bookTax would leave the tax out of step with it.
  await depreciate();
  expect(await bookTax()).toBe(tax);
}

// Every figure below was worked out by hand from the invoices and movements above. The euro that
// rounding leaves stands in the widest line of its total that has cents.
test("a year with quarterly VAT and the normal regime", async () => {
  const shop = await keepYear("TRIMESTRIEL", "RN");
  expect((await shop.file("TVA 03", "CA3")).CA3).toEqual({
    A1_BASE_HT: 4283,
    A3_BASE_HT: 411,
    B5_BASE_HT: 250,
    "08_BASE_HT": 4494,
    "08": 899,
    "09_BASE_HT": 200,
    "09": 11,
    15: 10,
    16: 920,
    19: 1200,
    20: 157,
    21: 50,
    23: 1407,
    25: 487,
    27: 487,
  });
  // The credit of 487 comes back in box 22, so the first quarter has to be filed before this one.
  // 2933 less 618 and 487 is 1828, the payment in vatPaid.
  expect((await shop.file("TVA 06", "CA3")).CA3).toEqual({
    A1_BASE_HT: 13_167,
    B2_BASE_HT: 1500,
    F2_BASE_HT: 2500,
    "08_BASE_HT": 14_667,
    "08": 2933,
    16: 2933,
    17: 300,
    20: 618,
    22: 487,
    23: 1105,
    TD: 1828,
    28: 1828,
    32: 1828,
  });
  // Tax and deduction are both 160, so the boxes for a payment are zero and drop out.
  expect((await shop.file("TVA 09", "CA3")).CA3).toEqual({
    A2_BASE_HT: 800,
    "08_BASE_HT": 800,
    "08": 160,
    16: 160,
    20: 160,
    23: 160,
  });
  // Nothing is deducted here: 20 % of 17 900 is owed in full, and stands as 3580 on 44551 in the
  // opening balances.
  expect((await shop.file("TVA 12", "CA3")).CA3).toEqual({
    A1_BASE_HT: 17_000,
    A2_BASE_HT: 900,
    "08_BASE_HT": 17_900,
    "08": 3580,
    16: 3580,
    TD: 3580,
    28: 3580,
    32: 3580,
  });

  await finish(shop, 3895);
  // 15 % of 25 965 is 3894.75, rounded to 3895.
  expect((await shop.file("IS_SOLDE 12", "2572"))["2572"]).toEqual({
    103: 25_965,
    104: 3895,
    15: 3895,
    108: 3895,
    116: 3895,
    119: 3895,
    "01": 3895,
    "05": 3895,
    11: 3895,
  });
  // toMatchObject compares the listed boxes alone. They tie together: assets of 57 873 less 923 of
  // depreciation are 56 950, the total in EE; the profit of 21 980 with 90 and the tax of 3895
  // gives the 25 965 taxed above.
  expect(await shop.file("EXERCICE 12", "LIASSE_RN")).toMatchObject({
    2050: {
      AR: 4800,
      AS: 923,
      BJ: 4800,
      BK: 923,
      BT: 650,
      BX: 9600,
      BZ: 240,
      CF: 42_285,
      CH: 298,
      CJ: 53_073,
      CO: 57_873,
      "1A": 923,
    },
    2051: {
      DA: 10_000,
      DI: 21_980,
      DL: 31_980,
      DU: 12_500,
      DV: 111,
      DX: 1440,
      DY: 7475,
      EA: 3444,
      EC: 24_970,
      EE: 56_950,
    },
    2052: {
      FC: 13_700,
      FI: 23_000,
      FL: 36_700,
      F1: 900,
      FQ: 1,
      FR: 37_601,
      FS: 1951,
      FT: -650,
      FW: 7165,
      GA: 1256,
      G1: 867,
      GE: 501,
      GF: 11_090,
      GG: 26_511,
      GR: 636,
      GU: 636,
      GV: -636,
      GW: 25_875,
      FA: 11_200,
      FB: 2500,
      FG: 23_000,
      FJ: 34_200,
      FK: 2500,
    },
    2053: { HK: 3895, HL: 37_601, HM: 15_621, HN: 21_980 },
    "2058A": { WA: 21_980, WJ: 90, XW: 90, I7: 3895, WR: 25_965, XI: 25_965, XN: 25_965 },
  });
  // What was filed and booked after a return must not have marked it for revision.
  const outdated = "SELECT form_code FROM fiscal_declaration WHERE state = 'NEEDS_REVISION'";
  expect(await shop.desk.books.rows(outdated)).toEqual([]);
  // Cents survive here, while the returns have whole euros: a profit of 21 980.06 against 21 980
  // in box DI. Debits and credits both come to 57 872.34.
  expect(await shop.close()).toEqual({
    101: -10_000,
    120: -21_980.06,
    164: -12_500,
    1688: -111.41,
    2154: 4800,
    2815: -922.67,
    370: 650,
    401: -1440,
    411: 9600,
    444: -3895,
    44551: -3580,
    4458: 240,
    455: -3443.2,
    486: 297.5,
    512: 42_284.84,
  });
  await shop.desk.books.close();
});

test("the same year with yearly VAT and the simplified regime", async () => {
  const shop = await keepYear("SIMPLIFIE", "RSI");
  // One return covers the year: taxes of 6850, 11, 82, 180 and 160 make 7283, and 10 more 7293.
  // Less 1884 of deductions and the instalment of 2000, 3409 remain.
  expect((await shop.file("TVA 12", "CA12")).CA12).toEqual({
    "04_BASE_HT": 2500,
    "5A_BASE_HT": 34_250,
    "5A": 6850,
    "06_BASE_HT": 200,
    "06": 11,
    AC_BASE_HT: 411,
    AC: 82,
    "11_BASE_HT": 900,
    11: 180,
    "13_BASE_HT": 800,
    13: 160,
    16: 7283,
    18: 10,
    19: 7293,
    20: 634,
    22: 634,
    23: 1200,
    25: 50,
    26: 1884,
    28: 5409,
    30: 2000,
    33: 3409,
    54: 3409,
    56: 3409,
    57: 6469,
  });
  // The tax is 15 % of the 27 464 in box 103 below: 4119.60, rounded to 4120.
  await finish(shop, 4120);
  expect((await shop.file("IS_SOLDE 12", "2572"))["2572"]).toMatchObject({ 103: 27_464, 11: 4120 });
  // Box 172 joins the two taxes still owed, 4120 and 3409.
  expect(await shop.file("EXERCICE 12", "LIASSE_RSI")).toMatchObject({
    "2033A": {
      "028": 4800,
      "030": 923,
      "044": 4800,
      "048": 923,
      "060": 650,
      "068": 9600,
      "072": 240,
      "084": 43_613,
      "092": 298,
      "096": 54_401,
      110: 59_201,
      112: 923,
      120: 10_000,
      136: 23_254,
      142: 33_254,
      166: 1440,
      172: 7529,
      169: 3409,
      173: 3443,
      176: 25_024,
      180: 58_278,
      182: 6000,
      184: 900,
    },
    "2033B": {
      210: 13_700,
      209: 2500,
      230: 900,
      234: 451,
      236: -650,
      242: 7165,
      254: 1256,
      262: 1368,
      294: 636,
      306: 4120,
      310: 23_254,
      324: 4120,
      330: 90,
      370: 27_464,
    },
    // As on the VAT return, with what the company owed as a buyer.
    "2033D": { 374: 7283 },
  });
  // The bank ends higher than in the other test: the payment for the ink is left out, though 2000
  // instead of 1828 went out as VAT.
  expect(await shop.close()).toMatchObject({ 120: -23_254.46, 44551: -3409, 512: 43_613.24 });
  await shop.desk.books.close();
});
