/*
 * Files VAT returns by quarter and the yearly corporate tax out of order, twice or after a change,
 * and checks that credits, payments and instalments still come out right. `write` books and
 * approves an entry; `file` prepares a return, compares the stored boxes with those on screen, and
 * submits it; `toCorrect` lists the returns that the books have since overtaken. The tests share
 * one company, whose entries and filings add up from one to the next, so they have to run in this
 * order and the expected sums depend on the earlier ones.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";
import type { Payload } from "./return";

let desk: Bookkeeping;
/**
 * From a type and closing month, such as "TVA 03" or "IS_SOLDE 12", to the period's id. Only
 * periods that end in the desk's year are in it, which is why the instalment of the next year is
 * looked up separately.
 */
const periods = new Map<string, string>();

beforeAll(async () => {
  desk = await openBookkeeping();
  // The quarterly rhythm is spread after the monthly regime and replaces it, so VAT periods end in
  // months 03, 06, 09 and 12.
  await desk.books.done("init_fiscal_config", { ...monthlyRegime, regime_tva: "TRIMESTRIEL" });
  const found = await desk.books.rows<{ id: string; name: string }>(
    `SELECT id, type || to_char(end_date, ' MM') AS name FROM period
     WHERE extract(year FROM end_date) = $1`,
    [Number(desk.year)],
  );
  for (const { id, name } of found) periods.set(name, id);
});
afterAll(() => desk.books.close());

const write = (day: string, ...lignes: readonly (readonly [string, number])[]) =>
  writeOn(`${desk.year}-${day}`, ...lignes);

/**
 * A positive amount is a debit and a negative one a credit, so the lines of an entry have to add
 * up to zero: 120 - 100 - 20. The entry is approved at once, for the returns that follow to count
 * it.
 */
async function writeOn(day: string, ...lignes: readonly (readonly [string, number])[]) {
  await desk.done("od_manual_action", "CREATE", {
    type_od: "autre",
    date_piece: day,
    libelle: day,
    justification: day,
    lignes: lignes.map(([compte, amount]) => ({
      compte,
      ...(amount > 0 ? { debit: amount } : { credit: -amount }),
    })),
  });
  await desk.approveAll();
}

const place = (name: string, form_code: string) => ({ period_id: periods.get(name), form_code });

/** Prepares a return, corrects it if it was filed, and files it: its filled boxes, what is left to pay and to check. */
async function file(name: string, form: string) {
  // The remarks come from this step, before the return is submitted, and so tell what stood in its
  // way at that time.
  const params = { ...place(name, form), regenerate: true };
  const { declaration_id, to_check } = await desk.done("fiscal_action", "PREPARE", params);
  const shown = await desk.books.done("view", {
    name: "formulaire",
    params: { period_id: periods.get(name), form_code: form },
  });
  const [stored] = await desk.books.rows<{ payload: Payload; left: number }>(
    `SELECT payload_json AS payload, left_to_pay(declaration) AS left
     FROM fiscal_declaration declaration WHERE id = $1`,
    [declaration_id],
  );
  // Keeps the numbered boxes that hold an amount, so null and zero both count as empty and `{}`
  // means a return of nothing. "26_TAXE" becomes "26".
  const filled = (cells: readonly (readonly [string, number | null])[]) =>
    Object.fromEntries(
      cells.flatMap(([ref, amount]) =>
        amount && /^\d/.test(ref) ? [[ref.replace("_TAXE", ""), amount]] : [],
      ),
    );
  const boxes = filled(
    Object.entries(stored?.payload[form] ?? {}).map(([ref, { amount }]) => [ref, amount]),
  );
  const rows = shown.rows as { cell_ref: string; amount: number | null }[];
  // The screen shows what the document says.
  expect(filled(rows.map(({ cell_ref, amount }) => [cell_ref, amount]))).toEqual(boxes);
  await desk.done("fiscal_action", "SUBMIT", { declaration_id });
  await desk.approveAll();
  return { boxes, left: stored?.left, remarks: (to_check as string[]).join(" ") };
}

/**
 * Sorted by end date and then by form, which puts 2572 before CA3 where both end in December.
 */
const toCorrect = async () =>
  (
    await desk.books.rows<{ name: string }>(
      `SELECT form_code || to_char(end_date, ' MM') AS name
       FROM fiscal_declaration JOIN period ON period.id = period_id
       WHERE state = 'NEEDS_REVISION' ORDER BY end_date, form_code`,
    )
  ).map(({ name }) => name);

test("a return that is corrected to nothing takes back what it settled", async () => {
  const stored = (condition: string) =>
    desk.books.rows<{ id: string; owed: number }>(
      `SELECT header.id, credit - debit AS owed FROM journal_entry_line
       JOIN journal_entry_header header ON header.id = header_id
       WHERE ${condition} ORDER BY header.created_at`,
    );
  const settled = async () => (await stored("account_code = '44551'")).map(({ owed }) => owed);
  await write("12-10", ["411", 120], ["707", -100], ["44571", -20]);
  await file("TVA 12", "CA3");
  expect(await settled()).toEqual([20]);
  const [sale] = await stored("account_code = '707'");
  // Dated like the sale, so the reversal falls into the same quarter and brings its VAT back to
  // nothing.
  const reversal = { header_id: sale?.id, date_piece: `${desk.year}-12-10` };
  await desk.done("accounting_action", "REVERSE_ENTRY", reversal);
  await file("TVA 12", "CA3");
  // The correction adds an opposite entry, and the first one stays in the books.
  expect(await settled()).toEqual([20, -20]);
});

test("a credit is used once, whatever the order in which the quarters are filed", async () => {
  await write("02-10", ["607", 1500], ["44566", 300], ["401", -1800]);
  await write("05-10", ["411", 6000], ["707", -5000], ["44571", -1000]);
  // Asks for a refund in box 26, or withdraws the request with null. The quarter's credit is only
  // the 300 of VAT on the purchase, so 3000 draws a remark.
  const askBack = async (amount: number | null) => {
    const inputs = [{ cell_ref: "26_TAXE", amount }];
    await desk.done("fiscal_action", "UPSERT_INPUTS", { ...place("TVA 03", "CA3"), inputs });
    const { to_check } = await desk.done("fiscal_action", "PREPARE", place("TVA 03", "CA3"));
    return (to_check as string[]).join(" ");
  };
  expect(await askBack(3000)).toMatch(/demandé \(ligne 26\) est de 3.000.€, .* que de 300.€/);
  expect(await askBack(null)).not.toContain("ligne 26");
  // The second quarter is prepared while the first is still to be filed, and says so. Once that is
  // done, the remark goes without preparing this one again.
  const { declaration_id, to_check } = await desk.done(
    "fiscal_action",
    "PREPARE",
    place("TVA 06", "CA3"),
  );
  const waits = expect.arrayContaining([expect.stringContaining("reste à déposer")]);
  expect(to_check).toEqual(waits);
  expect((await file("TVA 03", "CA3")).boxes).toMatchObject({ 25: 300, 27: 300 });
  const now = await desk.done("fiscal_action", "LIST_REMARKS", { declaration_id });
  expect(now.to_check).not.toEqual(waits);
  // Filed ahead of the second quarter, it must not take the credit of 300. That stays for the
  // second, where 1000 - 300 leaves 700 to pay.
  const third = await file("TVA 09", "CA3");
  expect(third.boxes).toEqual({});
  expect(third.remarks).toContain(`(TVA T2 ${desk.year}) reste à déposer`);
  const second = await file("TVA 06", "CA3");
  expect(second.boxes).toMatchObject({ 22: 300, 32: 700 });
  expect(second.remarks).toBe("");
  expect(await toCorrect()).toEqual([]);
  // The sale of the first test and its reversal cancel out here, and the credit was used up in
  // June.
  expect((await file("TVA 12", "CA3")).boxes).toEqual({});
});

test("a correction goes on to the returns after it, and counts what was paid before", async () => {
  // The result so far is 5000 - 1500 = 3500, and 15% of it is 525.
  expect((await file("IS_SOLDE 12", "2572")).boxes).toMatchObject({ 15: 525, 11: 525 });
  // The first one was noted by mistake: nothing was paid with it.
  const sent = await file("IS_SOLDE 12", "2572");
  expect(sent.boxes).toMatchObject({ 15: 525, 11: 525 });
  expect(sent.remarks).toMatch(/525.€ de la déclaration que celle-ci corrige ne sont pas payés/);
  await writeOn(`${Number(desk.year) + 1}-01-01`, ["444", 525], ["512", -525]);
  expect(await toCorrect()).toEqual([]);
  await write("08-10", ["607", 250], ["44566", 50], ["401", -300]);
  // A purchase in August changes the third quarter, the fourth through the credit carried into it,
  // and the tax of the year.
  expect(await toCorrect()).toEqual(["CA3 09", "2572 12", "CA3 12"]);
  expect((await file("TVA 09", "CA3")).boxes).toMatchObject({ 20: 50, 27: 50 });
  expect((await file("TVA 12", "CA3")).boxes).toMatchObject({ 22: 50, 27: 50 });
  const tax = await file("IS_SOLDE 12", "2572");
  expect(tax.remarks).not.toContain("ne sont pas payés");
  // The result falls to 3250, of which 15% is 487.50, rounded to 488. With 525 paid, 37 is to come
  // back.
  expect(tax.boxes).toMatchObject({ 15: 488, 69: 525, 12: 37 });
  expect(tax.boxes).not.toHaveProperty("11");
  // Its boxes have taken off what was paid: that isn't done again.
  expect(tax.left).toBe(-37);
  expect(await toCorrect()).toEqual([]);
});

test("an instalment of nothing is asked for after all once a higher tax is declared", async () => {
  // It can be prepared whatever day it is today.
  await desk.books.prepare(
    "UPDATE ref_fiscal_form SET prep_offset_days = -400 WHERE code = '2571'",
  );
  const [instalment] = await desk.books.rows<{ id: string }>(
    `SELECT id FROM period WHERE type = 'IS_ACOMPTE' AND extract(year FROM end_date) = $1
     ORDER BY end_date DESC LIMIT 1`,
    [Number(desk.year) + 1],
  );
  const params = { period_id: instalment?.id, form_code: "2571" };
  const outcome = async () => {
    const [found] = await desk.books.rows<{ payable: number; state: string; exempt: boolean }>(
      `SELECT payable, state, status = 'EXEMPT' AS exempt
       FROM fiscal_declaration JOIN fiscal_obligation USING (period_id, form_code)
       WHERE period_id = $1`,
      [instalment?.id],
    );
    return found;
  };
  await desk.done("fiscal_action", "PREPARE", params);
  expect(await outcome()).toEqual({ payable: 0, state: "PREPARED", exempt: true });
  // Raises the result to 33,250 and the tax to about 4988, of which a quarter is 1247. Until the
  // yearly return is filed, the instalment rests on the lower tax.
  await write("11-10", ["411", 30_000], ["758", -30_000]);
  await file("IS_SOLDE 12", "2572");
  // Filing the yearly return only marks the instalment and ends its exemption; the amount stays 0
  // until it is prepared again.
  expect(await outcome()).toEqual({ payable: 0, state: "NEEDS_REVISION", exempt: false });
  await desk.done("fiscal_action", "PREPARE", params);
  expect(await outcome()).toEqual({ payable: 1247, state: "PREPARED", exempt: false });
});

test("VAT of several rates in one line is told, for its sales can't be parted by rate", async () => {
  // 20% of 1000 and 10% of 3000 make 200 + 300, booked as one line of 500. Against sales of 4000
  // that is 12.5%, which tells neither rate.
  await write("11-10", ["530", 4500], ["707", -1000], ["706", -3000], ["44571", -500]);
  const { remarks } = await file("TVA 12", "CA3");
  expect(remarks).toMatch(
    /500.€ de TVA collectée viennent d’écritures qui ne disent pas leur taux/,
  );
});
