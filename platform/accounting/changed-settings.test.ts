/*
 * Checks on a real set of books that a change of a company's settings leaves the earlier year
 * alone and counts fully from its own day on. One set-up fills two years with the same kinds of
 * papers; each test goes back to it through `restart`, then compares readings taken with
 * `toldSince` before and after a change. The later tests also wipe what the books remember of
 * former settings and run a migration over the result, to see what it restores. All of them share
 * one `desk`, so they can't run side by side.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Database, type Reader } from "./core/database";
import { findFiling } from "./declarations/filing";
import { formalitySections } from "./declarations/formalities";
import { applyPlan } from "./periods/plan";
import { loadSeller } from "./pieces/seller";
import { type Day, todayIso } from "./records/days";
import { type Bookkeeping, openBookkeeping } from "./testing/bookkeeper";
import { monthlyRegime } from "./testing/books";
import { linesOf } from "./testing/books-lines";

const { siren } = monthlyRegime;
const today = todayIso();
let desk: Bookkeeping;
let restart: () => Promise<void>;
let last: number;
/** First days of the year that has ended, and of this one. */
let year: Day;
let next: Day;

/** Nothing is declared when the settings change: neither of a year that has ended nor of this one. */
beforeAll(async () => {
  desk = await openBookkeeping();
  last = Number(desk.year);
  await desk.books.done("init_company", {
    siren,
    name: "Atelier Lumen",
    forme_juridique: "EURL",
    dirigeant: "Ana Petit",
    adresse: "1 rue du Port",
  });
  await desk.books.done("init_fiscal_config", {
    siren,
    regime_tva: "TRIMESTRIEL",
    caisse_retraite: "SSI",
  });
  // With papers of 2024 these are 2024-01-01 and 2025-01-01; the second is also the day on which
  // the earlier year's settings end.
  year = `${last}-01-01`;
  next = `${last + 1}-01-01`;
  await bringPapers("Ana Petit", [`${last}-10-20`, `${last}-11-20`, `${last}-12-10`]);
  // Bills may go on naming a former manager.
  await bringPapers("Atelier Lumen", [today, today, today]);
  // Kept last, so that what the tests go back to holds the papers of both years.
  restart = await desk.books.keep();
});
afterAll(() => desk.books.close());

/** An approved sale of works with its payment; a bill, the manager's pay and contributions, which wait. */
async function bringPapers(billed: string, days: readonly [Day, Day, Day]): Promise<void> {
  // The order counts: the first day dates the bill and the manager's pay, the second the
  // contributions, the third the sale and its payment.
  const [pay, funds, sold] = days;
  await desk.invoice({ receiver: { nom: billed }, date_facture: pay });
  const sale = await desk.bring("FACTURE_CLIENT", {
    numero_facture: `V-${sold.slice(0, 4)}`,
    date_facture: sold,
    accounting_category: "prestation_services",
    montants: {
      ttc: 55_000,
      has_taxes: true,
      detail_ht: [{ montant_ht: 50_000, taux_tva: "10.00" }],
    },
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Musée" },
  });
  // 50 000 net with 10 % of tax makes 55 000, so this one movement pays the sale in full and a
  // single line reconciles it.
  const received = await desk.movement("12", 55_000, undefined, sold);
  const lignes = [{ type: "TXN", txn_id: received.txn_id, amount: 55_000 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: sale, lignes });
  await desk.approve(sale);
  await desk.approve(received.statement);
  for (const [category, amount, day] of [
    ["remuneration_gerant", -3000, pay],
    ["urssaf", -900, funds],
  ] as const) {
    const { txn_id } = await desk.movement("11", amount, undefined, day);
    const params = { txn_id, category, justification: "Relevé" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", params);
  }
}

/** All that the books and returns say of the years of these days, from each day on. */
async function toldSince(...days: readonly Day[]): Promise<readonly unknown[]> {
  const lines = await linesOf(desk.books);
  const database = new Database(desk.books.address);
  const told: unknown[] = [];
  for (const day of days) {
    const ofYear = ` ${day.slice(0, 4)}`;
    // Keeps of each task only the places that end in the wanted year. For 2024, "to do: X (May
    // 2024, June 2025)" becomes ["to do: X", "May 2024"]; a task with no place left drops out, so
    // tasks of the other year can't disturb a comparison.
    const plan = lines.flatMap((line) => {
      const [title, places = ""] = line.split(" (");
      const own = places.split(/, |\)/).filter((one) => one.endsWith(ofYear));
      // What is asked about the time before names instalments, which follow from the tax of the year before.
      const isAboutBefore = /^to do: (Début|Déjà fait ailleurs)/.test(line);
      return line.startsWith("to do:") && !isAboutBefore && own.length > 0 ? [[title, ...own]] : [];
    });
    // The day itself limits only what is read from the books; the plan is taken for the whole
    // calendar year around it.
    told.push({ plan, books: await database.read((tx) => booksSince(tx, day)) });
  }
  await database.close();
  return told;
}

/**
 * Periods are read first because the rest hangs on them: entries and income need the id of the
 * exercise, the boxes need all the ids. A period counts if it ends in the year of `since` and not
 * before that day: from 15 May on, a quarter that ends on 30 June is in, one that ended on 31
 * March is out.
 */
async function booksSince(tx: Reader, since: Day) {
  const periods = await tx.all<{ id: string; type: string; forms: readonly string[] }>(
    `SELECT id, type, metadata->>'label' AS label, ARRAY(SELECT form_code FROM fiscal_obligation
       WHERE period_id = period.id ORDER BY form_code) AS forms
     FROM period WHERE date_trunc('year', end_date) = date_trunc('year', $1::date) AND end_date >= $1
     ORDER BY type, start_date`,
    [since],
  );
  const exercise = periods.find(({ type }) => type === "EXERCICE")?.id ?? "";
  // Ids are left out, so two readings are equal when their periods say the same. Entries are
  // summed by day and account, which makes their division into lines irrelevant. Types without a
  // form in the CASE give a null array, hence no boxes.
  return {
    periods: periods.map(({ id: _, ...period }) => period),
    entries: await tx.all(
      `SELECT entry_date, account_code, sum(debit - credit) AS amount
       FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
       WHERE exercise_id = $1 AND entry_date >= $2 GROUP BY 1, 2 ORDER BY 1, 2`,
      [exercise, since],
    ),
    boxes: await tx.all(
      `SELECT type, form, cell_ref, amount FROM period
       CROSS JOIN unnest(CASE type WHEN 'TVA' THEN ARRAY['CA3'] WHEN 'IS_SOLDE' THEN ARRAY['2572']
         WHEN 'EXERCICE' THEN ARRAY['2065', '2033B', '2058A'] END) AS form
       CROSS JOIN form_cell_values(period.id, form)
       WHERE amount <> 0 AND id = ANY ($1) ORDER BY start_date, 1, 2, 3`,
      [periods.map(({ id }) => id)],
    ),
    income: await formalitySections(tx, await findFiling(tx, exercise, "REVENU_DIRIGEANT")),
    seller: await loadSeller(tx, since),
    questions: await tx.all(
      `SELECT doc_date, blocking_reasons->0->>'code' AS code FROM document
       WHERE date_trunc('year', doc_date) = date_trunc('year', $1::date) AND doc_date >= $1
       ORDER BY 1, 2`,
      [since],
    ),
  };
}

const [tax, company] = ["init_fiscal_config", "init_company"] as const;

// Each row gives the settings made beforehand, the tool that makes the change, the setting and its
// new value. An empty object keeps what the set-up chose.
test.each([
  ["corporate tax after income tax", { regime_imposition: "IR" }, tax, "regime_imposition", "IS"],
  ["income tax after corporate tax", {}, tax, "regime_imposition", "IR"],
  [
    "a return after the micro regime",
    { regime_imposition: "IR", regime_fiscal: "MICRO" },
    tax,
    "regime_fiscal",
    "RSI",
  ],
  ["the normal return", {}, tax, "regime_fiscal", "RN"],
  ["another activity", { regime_imposition: "IR" }, tax, "categorie_activite", "BNC"],
  ["a company whose manager is employed", {}, company, "forme_juridique", "SASU"],
  [
    "a company after the micro regime",
    { regime_imposition: "IR", regime_fiscal: "MICRO" },
    company,
    "forme_juridique",
    "SARL",
  ],
  ["no fund for the manager", {}, tax, "caisse_retraite", null],
  ["another zone", {}, tax, "zone_geo", "corse"],
  ["another manager", {}, company, "dirigeant", "Léo Roux"],
  ["another address", {}, company, "adresse", "2 place du Marché"],
] as const)(
  "%s: the year before stays as it was, and this one is as if it had always been so",
  async (_, before, tool, setting, value) => {
    await restart();
    await desk.books.done(tax, { siren, ...before });
    // Read before the change: this is what the earlier year has to go on saying.
    const [expected] = await toldSince(year);
    const changed = `${setting}_depuis`;
    // Only these settings are sent with the day from which they hold, as in
    // `regime_fiscal_depuis`. The others are sent without one and are expected to count from the
    // first day of this year.
    const isAsked = /^(regime|categorie|forme)/.test(setting);
    const days = isAsked ? [next, today] : [next];
    const told: unknown[] = [];
    // The second round sends the same value again with today as its day, without a restart in
    // between, so it also tests that the day of a change can be moved.
    for (const day of days) {
      await desk.books.done(tool, { siren, [setting]: value, ...(isAsked && { [changed]: day }) });
      const [before, since] = await toldSince(year, day);
      expect(before).toEqual(expected);
      told.push(since);
    }
    // The twin: a company for which it was so all along.
    if (isAsked) await desk.books.done(tool, { siren, [changed]: null });
    else {
      // Settings without a day have none to take back, so the memory of their former value is
      // removed directly.
      await desk.books.prepare("UPDATE fiscal_settings SET metadata = metadata - 'former'");
      // Changes a setting that no row of the table tests, so that a tool works on the books once
      // more after the direct update.
      await desk.books.done(company, { siren, categorie_entreprise: "PME" });
    }
    // `year` comes first, so `always` is the earlier year and the rest lines up with `told`: two
    // readings for a setting with a day, one for the others.
    const [always, ...twin] = await toldSince(year, ...days);
    // Without a visible difference here, the comparisons with `expected` would pass even if the
    // change had reached back into the earlier year.
    expect(always).not.toEqual(expected);
    expect(told).toEqual(twin);
  },
);

/** What an older version left of a change: no word of it but in the history, and all years planned by it. */
async function forgetFormer(): Promise<void> {
  const forget = async () => {
    await desk.books.prepare("UPDATE fiscal_settings SET metadata = metadata - 'former'");
    await desk.books.prepare("UPDATE period SET metadata = metadata - 'settings'");
  };
  // Has to come before the plan, which would otherwise still find the former settings.
  await forget();
  await desk.books.beside(async () => {
    const database = new Database(desk.books.address);
    await database.write((tx) => applyPlan(tx));
    await database.close();
  });
  // Done again because planning may itself have noted settings.
  await forget();
}

async function update(): Promise<void> {
  const file = "../../resources/database/migrations/0018_settings-of-then.sql";
  await desk.books.prepare(await readFile(join(import.meta.dirname, file), "utf8"));
  await desk.books.done("set_database", { dsn: desk.books.address });
}

/** A company under income tax, which has been here for a year. */
async function payIncomeTax(): Promise<void> {
  await restart();
  await desk.books.done(tax, { siren, regime_imposition: "IR" });
  await desk.approveAll();
  // Moves the set-up a year into the past, while changes made after this call keep the present
  // time. Names of tables and columns can't be bound as parameters, hence the fixed list.
  for (const [table, moment] of [
    ["audit_action", "action_at"],
    ["fiscal_settings", "created_at"],
  ]) {
    await desk.books.prepare(`UPDATE ${table} SET ${moment} = ${moment} - interval '1 year'`);
  }
}

/**
 * Changes two settings at once, which is why `formerChoices` is expected to give two rows.
 */
const payCorporateTax = () =>
  desk.books.done(tax, { siren, regime_imposition: "IS", caisse_retraite: null });

/**
 * One row for each remembered setting, none if nothing is remembered. A JSON null comes out of
 * `->>` as SQL null, so an end that isn't known reads as `null`.
 */
const formerChoices = () =>
  desk.books.rows(
    `SELECT setting, choice->>'was' AS was, choice->>'until' AS until
     FROM fiscal_settings, jsonb_each(metadata->'former') AS known (setting, choice) ORDER BY setting`,
  );

test.each(["filed", "closed"])(
  "a year that was %s keeps its settings, also if they changed before an update",
  async (how) => {
    await payIncomeTax();
    const [exercise] = await desk.books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = 'EXERCICE' AND start_date = $1",
      [year],
    );
    const period_id = exercise?.id;
    if (how === "closed") await desk.done("period_action", "CLOSE", { period_id });
    else {
      const form = { period_id, form_code: "LIASSE_RSI" };
      const { declaration_id } = await desk.done("fiscal_action", "PREPARE", form);
      await desk.done("fiscal_action", "SUBMIT", { declaration_id });
    }
    // Read after the filing or closing, so that its own traces belong to what must stay.
    const settled = await toldSince(year);
    await payCorporateTax();
    expect(await toldSince(year)).toEqual(settled);
    await forgetFormer();
    // Shows that the wiping did change the year; otherwise the comparison after the update would
    // prove nothing.
    expect(await toldSince(year)).not.toEqual(settled);
    await update();
    expect(await toldSince(year)).toEqual(settled);
    // Both former choices end on the first day after the settled year, 2025-01-01 for 2024.
    expect(await formerChoices()).toEqual([
      { setting: "caisse_retraite", was: "SSI", until: next },
      { setting: "regime_imposition", was: "IR", until: next },
    ]);
  },
);

test("what may have been a mistake stays one in an update, and the settings ask", async () => {
  await payIncomeTax();
  await payCorporateTax();
  await forgetFormer();
  // Nothing was filed or closed here, so the reading to keep is the one taken after the wiping,
  // with the earlier year planned by the new settings.
  const shown = await toldSince(year);
  await update();
  expect(await toldSince(year)).toEqual(shown);
  // The former values are found again but get no end, unlike those of a settled year.
  expect(await formerChoices()).toEqual([
    { setting: "caisse_retraite", was: "SSI", until: null },
    { setting: "regime_imposition", was: "IR", until: null },
  ]);
});
