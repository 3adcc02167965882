import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Database } from "./core/database";
import { findFiling } from "./declarations/filing";
import { formalitySections } from "./declarations/formalities";
import { applyPlan } from "./periods/plan";
import { loadSeller } from "./pieces/seller";
import { type Bookkeeping, openBookkeeping } from "./testing/bookkeeper";
import { monthlyRegime } from "./testing/books";
import { linesOf } from "./testing/books-lines";

const { siren } = monthlyRegime;
let desk: Bookkeeping;
let restart: () => Promise<void>;
let last: number;

/** A year that has ended: nothing of it is approved or declared when the settings change. */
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
  await desk.books.done("init_fiscal_config", { siren, caisse_retraite: "SSI" });
  const { done, invoice, movement } = desk;
  const explain = (txn_id: string, category: string) =>
    done("reconciliation_action", "MATCH_DIRECT", { txn_id, category, justification: "Relevé" });
  await explain((await movement("10", -3000)).txn_id, "remuneration_gerant");
  await explain((await movement("11", -900)).txn_id, "urssaf");
  await invoice({ receiver: { nom: "Ana Petit" } });
  const sale = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "V-1",
    date_facture: `${last}-12-10`,
    accounting_category: "prestation_services",
    montants: {
      ttc: 55_000,
      has_taxes: true,
      detail_ht: [{ montant_ht: 50_000, taux_tva: "10.00" }],
    },
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Musée" },
  });
  const { txn_id } = await movement("12", 55_000);
  const lignes = [{ type: "TXN", txn_id, amount: 55_000 }];
  await done("reconciliation_action", "RECONCILE_DOC", { doc_id: sale, lignes });
  restart = await desk.books.keep();
});
afterAll(() => desk.books.close());

/** All that the books and returns say of that year. */
async function lastYear(): Promise<unknown> {
  const { books } = desk;
  const database = new Database(books.address);
  const told = await database.read(async (tx) => {
    const periods = await tx.all<{ id: string; type: string; forms: readonly string[] }>(
      `SELECT id, type, metadata->>'label' AS label, ARRAY(SELECT form_code FROM fiscal_obligation
         WHERE period_id = period.id ORDER BY form_code) AS forms
       FROM period WHERE extract(year FROM end_date) = $1 ORDER BY type, start_date`,
      [last],
    );
    const year = periods.find(({ type }) => type === "EXERCICE")?.id ?? "";
    return {
      periods: periods.map(({ id: _, ...period }) => period),
      entries: await tx.all(
        `SELECT entry_date, account_code, sum(debit - credit) AS amount
         FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
         WHERE exercise_id = $1 GROUP BY 1, 2 ORDER BY 1, 2`,
        [year],
      ),
      boxes: await tx.all(
        `SELECT type, form, cell_ref, amount FROM period
         CROSS JOIN unnest(CASE type WHEN 'TVA' THEN ARRAY['CA3'] WHEN 'IS_SOLDE' THEN ARRAY['2572']
           WHEN 'EXERCICE' THEN ARRAY['2065', '2033B', '2058A'] END) AS form
         CROSS JOIN form_cell_values(period.id, form)
         WHERE amount <> 0 AND extract(year FROM end_date) = $1 ORDER BY start_date, 1, 2, 3`,
        [last],
      ),
      income: await formalitySections(tx, await findFiling(tx, year, "REVENU_DIRIGEANT")),
      seller: await loadSeller(tx, `${last}-11-20`),
      questions: await tx.all(
        "SELECT doc_date, blocking_reasons->0->>'code' AS code FROM document ORDER BY 1, 2",
      ),
    };
  });
  await database.close();
  const plan = (await linesOf(books)).flatMap((line) => {
    const [title, places = ""] = line.split(" (");
    const ofYear = places.split(/, |\)/).filter((place) => place.endsWith(` ${last}`));
    return line.startsWith("to do:") && ofYear.length > 0 ? [[title, ...ofYear]] : [];
  });
  return { ...told, plan };
}

const [tax, company] = ["init_fiscal_config", "init_company"] as const;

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
] as const)("%s: the year before stays as it was", async (_, before, tool, setting, value) => {
  await restart();
  await desk.books.done(tax, { siren, ...before });
  const expected = await lastYear();
  const changed = `${setting}_depuis`;
  const isAsked = /^(regime|categorie|forme)/.test(setting);
  for (const day of [`${last + 1}-01-01`, `${last + 1}-07-01`]) {
    const since = isAsked ? { [changed]: day } : {};
    await desk.books.done(tool, { siren, [setting]: value, ...since });
    expect(await lastYear()).toEqual(expected);
  }
  if (!isAsked) return;
  // Without a day it was so all along.
  await desk.books.done(tool, { siren, [changed]: null });
  expect(await lastYear()).not.toEqual(expected);
});

/** What an older version left of a change: no word of it but in the history, and all years planned by it. */
async function forgetFormer(): Promise<void> {
  const forget = async () => {
    await desk.books.prepare("UPDATE fiscal_settings SET metadata = metadata - 'former'");
    await desk.books.prepare("UPDATE period SET metadata = metadata - 'settings'");
  };
  await forget();
  await desk.books.beside(async () => {
    const database = new Database(desk.books.address);
    await database.write((tx) => applyPlan(tx));
    await database.close();
  });
  await forget();
}

async function update(): Promise<void> {
  const file = "../../resources/database/migrations/0018_settings-of-then.sql";
  await desk.books.prepare(await readFile(join(import.meta.dirname, file), "utf8"));
  await desk.books.done("set_database", { dsn: desk.books.address });
}

test("a year that was filed before an update gets back the settings that it was filed by", async () => {
  await restart();
  await desk.books.done(tax, { siren, regime_imposition: "IR" });
  await desk.approveAll();
  for (const [table, moment] of [
    ["audit_action", "action_at"],
    ["fiscal_settings", "created_at"],
  ]) {
    await desk.books.prepare(`UPDATE ${table} SET ${moment} = ${moment} - interval '1 year'`);
  }
  const change = async () => {
    await desk.books.done(tax, { siren, regime_imposition: "IS", caisse_retraite: null });
    await forgetFormer();
    return lastYear();
  };
  const former = () =>
    desk.books.rows(
      `SELECT setting, choice->>'was' AS was, choice->>'until' AS until
       FROM fiscal_settings, jsonb_each(metadata->'former') AS known (setting, choice) ORDER BY setting`,
    );
  const resume = await desk.books.keep();
  // Nobody knows whether the tax was a mistake: the year stays as it was shown, and the settings ask.
  const shown = await change();
  await update();
  expect(await lastYear()).toEqual(shown);
  expect(await former()).toEqual([
    { setting: "caisse_retraite", was: "SSI", until: null },
    { setting: "regime_imposition", was: "IR", until: null },
  ]);

  await resume();
  const [year] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND end_date = $1",
    [`${last}-12-31`],
  );
  const form = { period_id: year?.id, form_code: "LIASSE_RSI" };
  const { declaration_id } = await desk.done("fiscal_action", "PREPARE", form);
  await desk.done("fiscal_action", "SUBMIT", { declaration_id });
  const filed = await lastYear();
  expect(await change()).not.toEqual(filed);
  await update();
  expect(await lastYear()).toEqual(filed);
  expect(await former()).toEqual([
    { setting: "caisse_retraite", was: "SSI", until: `${last + 1}-01-01` },
    { setting: "regime_imposition", was: "IR", until: `${last + 1}-01-01` },
  ]);
});
