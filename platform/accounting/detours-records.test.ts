/*
 * Changes settings, stored records and the company's own writings, puts them back and expects no
 * trace. One setup builds a company with papers, a vehicle, a mileage claim, an invoice and
 * opening balances, and leftBy is taken from that settled state. All cases share these books, so
 * each must end with the values it found, or the next one starts from something else.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { monthlyRegime } from "./testing/books";
import { type Detours, openDetours } from "./testing/detours";
import { type PaperName, papers } from "./testing/monthly-papers";

let detours: Detours;
/**
 * Taken once at the end of the setup and used by every case; the type is derived from fromHere so
 * that it follows any change there.
 */
let leftBy: Awaited<ReturnType<Detours["fromHere"]>>;
let clio: string;
let claim: string;
let invoice: string;
let opening: string;
beforeAll(async () => {
  detours = await openDetours();
  const { books, done, year } = detours.desk;
  const identity = { siren: monthlyRegime.siren, forme_juridique: "SASU", dirigeant: "Ana Petit" };
  await books.done("init_company", { ...identity, date_creation: `${year}-01-01` });
  // Settled one by one, so that each paper is dealt with before the next is brought in.
  for (const name of [
    "car lease",
    "computer",
    "deposit",
    "payslip",
    "loan",
    "lease",
    "statement",
  ]) {
    // Some papers may carry a told object for settle; spreading undefined gives an empty object,
    // so the others need no special case.
    const { told } = papers[name as PaperName] as { told?: object };
    await detours.bring(papers[name as PaperName]);
    await detours.settle({ ...told });
  }
  const car = { label: "Clio", vehicle_type: "auto", puissance_cv: 5, is_electric: false };
  // Has to come before the claim, since claimed reads clio when it is called.
  clio = String((await done("ik_action", "ADD_VEHICLE", car)).id);
  claim = String((await done("ik_action", "CREATE", claimed(1200))).id);
  invoice = String((await done("invoice_action", "CREATE", billed(900))).id);
  opening = await detours.desk.bring("OPENING_BALANCES", {
    date_piece: `${year}-01-01`,
    ...owedTo("Grossiste"),
  });
  await detours.settle();
  // Must stay last: whatever is written after this point would count as a difference in the cases.
  leftBy = await detours.fromHere();
});
afterAll(() => detours.close());

/**
 * A function and not a constant, because detours and clio are still unset while the module loads;
 * the same holds for the year in billed.
 */
const claimed = (km: number) => ({ vehicle_id: clio, km, period: `${detours.desk.year}-04` });
const billed = (unit_price: number) => ({
  buyer_name: "Mairie",
  issue_date: `${detours.desk.year}-05-10`,
  numbering_prefix: "L",
  lines: [{ description: "Lampe", unit_price }],
});
/**
 * Debit and credit are both 1200, so the entry balances and only the supplier's name varies
 * between the right and the wrong version.
 */
const owedTo = (tiers_name: string) => ({
  lignes: [
    { compte: "512", debit: 1200 },
    { compte: "401", credit: 1200, tiers_name },
  ],
});

// Each row is spread over monthlyRegime, so one case changes just the fields it names: with
// closing_month 6 and closing_day 30 the rest of the regime stays the same.
test.each([
  { regime_tva: "TRIMESTRIEL" },
  { regime_tva: "FRANCHISE", assujetti_tva: false },
  { regime_fiscal: "RN" },
  { regime_imposition: "IR" },
  { categorie_activite: "BNC" },
  { categorie_activite: "SCI" },
  { closing_month: 6, closing_day: 30 },
])("tax settings there and back: %j", async (other) => {
  const { books } = detours.desk;
  const left = await leftBy(async () => {
    await books.done("init_fiscal_config", { ...monthlyRegime, ...other });
    await books.done("init_fiscal_config", monthlyRegime);
  });
  expect(left).toEqual([]);
});

// YYYY stands for the year of the books, which is known only once the setup has run, after this
// table is built.
test.each([
  ["fixed_asset", { acquisition_amount: 9000 }],
  ["fixed_asset", { acquisition_date: "YYYY-02-01", useful_life_months: 60 }],
  ["fixed_asset", { account_code: "2184" }],
  ["fixed_asset", { disposal_date: "YYYY-06-30", disposal_amount: 10 }],
  ["commitment", { period_amount: 8000 }],
  ["commitment", { frequency: "QUARTERLY" }],
  ["commitment", { end_date: "YYYY-06-30" }],
  ["commitment", { status: "CANCELLED" }],
  ["bank_account", { bic: "AGRIFRPP" }],
  ["bank_account", { is_active: false }],
  ["bank_account", { label: "Compte courant" }],
  ["third_party", { name: "Autre" }],
  ["third_party", { registration_number: "552100554" }],
  ["third_party", { country_code: "DE" }],
])("a changed record and back: %s %j", async (entity, patch: Record<string, unknown>) => {
  const { books, year } = detours.desk;
  // Going through JSON text reaches the dates at any depth and leaves numbers alone: with the year
  // 2030, "YYYY-06-30" becomes "2030-06-30" and 9000 stays 9000.
  const wrong = JSON.parse(JSON.stringify(patch).replaceAll("YYYY", year)) as object;
  const records = await books.rows<Record<string, unknown>>(
    `SELECT * FROM ${entity} ORDER BY created_at, id`,
  );
  const left: string[] = [];
  for (const record of records) {
    // Keeps the old values of the patched fields only. For a patch of account_code to "2184" it
    // holds nothing but the record's former account_code, so the way back touches the same fields
    // as the way out.
    const before = Object.fromEntries(Object.keys(patch).map((field) => [field, record[field]]));
    const change = (fields: object) =>
      books.done("entity_action", {
        entity,
        action: "PATCH",
        params: { id: record.id, patch: fields },
      });
    // Records are taken in turn, each restored before the next is changed; what they leave is
    // gathered in one list, so a failure shows it for all of them.
    left.push(
      ...(await leftBy(async () => {
        await change(wrong);
        await change(before);
      })),
    );
  }
  expect(left).toEqual([]);
});

// Rows hold functions because the ids they use are set only by the setup. The value for isRight
// must equal the one written there: 5 for the power, 1200 for the distance, 900 for the invoice,
// "Grossiste" for the name.
test.each([
  [
    "a car's power",
    (isRight: boolean) =>
      detours.desk.done("ik_action", "UPDATE_VEHICLE", {
        vehicle_id: clio,
        puissance_cv: isRight ? 5 : 7,
      }),
  ],
  [
    "its distance",
    (isRight: boolean) =>
      detours.desk.done("ik_action", "UPDATE", { ...claimed(isRight ? 1200 : 9000), id: claim }),
  ],
  [
    "an own invoice",
    (isRight: boolean) =>
      detours.desk.done("invoice_action", "UPDATE", { ...billed(isRight ? 900 : 90), id: invoice }),
  ],
  [
    "whom the company owed before",
    (isRight: boolean) => detours.desk.correct(opening, owedTo(isRight ? "Grossiste" : "Grosiste")),
  ],
])("what the company wrote itself, there and back: %s", async (_, write) => {
  const left = await leftBy(async () => {
    // Wrong first, then right: the power goes from 5 to 7 and back to 5, which leaves the books
    // ready for the next case.
    await write(false);
    await write(true);
  });
  expect(left).toEqual([]);
});
