/*
 * Checks that an agent who tells an action only the least gets the same record as a user whose
 * window sends the fields in full. A case makes something to work on, gives both sets of
 * parameters and reads what came of them; the last test runs it as LLM, then as USER, and
 * compares. The test before it walks the schemas of the toolbox, so that an action with something
 * to leave out has to be listed here. All cases share one desk, so what they leave behind must not
 * get in the way of others.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { toJsonSchema } from "./core/json-schema";
import type { Answer } from "./core/tool";
import { addDays, todayIso } from "./records/days";
import { usualRule } from "./records/qualification";
import { type Bookkeeping, openBookkeeping } from "./testing/bookkeeper";
import { tools } from "./toolbox";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
  // The mileage cases send the first vehicle of the company's list, which is this one.
  const car = { label: "Clio", vehicle_type: "auto", puissance_cv: 5, is_electric: false };
  await desk.done("ik_action", "ADD_VEHICLE", car);
  // From then on the company's habits are known.
  await desk.done("invoice_action", "CREATE", {
    buyer_name: "Mairie",
    issue_date: `${desk.year}-02-01`,
    accounting_category: "prestation_services",
    lines: [work],
  });
});
afterAll(() => desk.books.close());

const one = async (sql: string, ...values: readonly unknown[]) =>
  (await desk.books.rows<Record<string, unknown>>(sql, values))[0];
const idOf = async (sql: string, ...values: readonly unknown[]) =>
  String((await one(sql, ...values))?.id);

let made = 0;
/** Another one for each of both, so that neither finds what the other left. */
const next = (name: string) => {
  made += 1;
  // Two letters come from the counter: 1 gives "AB", 27 gives "BB". Both stay within A to Z up to
  // 675.
  return `${name} ${String.fromCharCode(65 + Math.floor(made / 26), 65 + (made % 26))}`;
};

async function approved() {
  const id = await desk.invoice({ numero_facture: next("F") });
  // The invoice ends up approved, with the entries in the journal that the two reversal cases
  // need.
  await desk.skipPayment(id);
  await desk.approve(id);
  return id;
}
const reversal = (id: string) =>
  one(
    `SELECT entry_date AS day, total_debit AS amount FROM journal_entry_header
     WHERE reversal_of_header_id = (SELECT id FROM journal_entry_header WHERE source_doc_id = $1)`,
    id,
  );

const place = { line1: "3 quai Nord", line2: "Bâtiment B", postal_code: "29100", city: "Brest" };
const email = "compta@conserverie.example";
/**
 * Address and email are stored with the customer, so that an invoice which only names him can take
 * them from there.
 */
async function customer() {
  const params = { name: next("Conserverie"), role: "CLIENT", email, address: place };
  await desk.books.done("entity_action", { action: "CREATE", entity: "third_party", params });
  return params.name;
}
const work = { description: "Conseil", unit_price: 450 };
const more = { description: "Pose", unit_price: 120 };
const order = {
  buyer_address: place.line1,
  buyer_postal_code: place.postal_code,
  buyer_city: place.city,
  buyer_country_code: "FR",
  buyer_email: email,
  accounting_category: "prestation_services",
};
const whole = {
  buyer_siret: "55210055400013",
  issue_date: todayIso(),
  due_date: addDays(todayIso(), 60),
  notes: "Bon de commande BC-4471",
};
const taxed = { description: "Livre", quantity: 3, unit_price: 10, vat_rate: 5.5 };
async function ordered() {
  const params = { ...order, ...whole, buyer_name: "Mairie de Brest", lines: [taxed] };
  return String((await desk.done("invoice_action", "CREATE", params)).id);
}
/**
 * The sequence and the client's name are cut out, as they can differ between the two invoices
 * compared.
 */
const written = (_: string, { id }: Answer) =>
  one(
    `SELECT extract_json->'facture' #- '{sequence}' #- '{client,nom}' AS invoice, nature, doc_date,
       document.metadata->>'accounting_category' AS category
     FROM document JOIN source_file file ON file.id = source_file_id WHERE document.id = $1`,
    id,
  );

const rule_key = "credit_bail_tourisme";
const asked = "qualification_pending";
/**
 * A new lessor for each document: what is remembered for one supplier can't answer the question
 * for the next.
 */
const lease = () =>
  desk.invoice({
    numero_facture: next("L"),
    accounting_category: "credit_bail_vehicule",
    rent_details: undefined,
    sender: { nom: next("Loueur") },
  });
/**
 * Starts from rate 80, so that the SET_RATE case, which sends 100, shows whether the old rate
 * sticks.
 */
async function qualified() {
  const document_id = await lease();
  const params = { document_id, code: asked, resolution: { rule_key, rate: 80, memo: true } };
  await desk.done("document_action", "RESOLVE_BLOCKING", params);
  return document_id;
}
/**
 * Supplier and source are cut out of the choice, since they belong to the single document. The
 * rates remembered for its supplier are read as well, which shows whether memo was taken as true.
 */
const qualification = (id: string) =>
  one(
    `SELECT metadata #- '{qualification,supplier}' #- '{qualification,source}' #>> '{qualification}' AS chosen,
       (SELECT json_agg(rate) FROM qualification_pattern JOIN third_party ON name = supplier
        WHERE third_party.id = third_party_id) AS remembered
     FROM document WHERE id = $1`,
    id,
  );

/**
 * 100 and 20 % of VAT make 120, the amount that the payment cases settle in full.
 */
const sale = () =>
  desk.bring("FACTURE_CLIENT", {
    numero_facture: next("V"),
    date_facture: `${desk.year}-04-02`,
    date_echeance: `${desk.year}-05-02`,
    accounting_category: "prestation_services",
    montants: { ttc: 120, has_taxes: true, detail_ht: [{ montant_ht: 100, taux_tva: "20.00" }] },
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: next("Théâtre") },
  });
const settled = (id: string) =>
  one(
    `SELECT entry_date AS day, total_debit AS amount FROM journal_entry_header
     WHERE source_doc_id = $1 AND label LIKE 'Règlement%'`,
    id,
  );

/** "02": a month of VAT. */
const month = (number: string) =>
  idOf("SELECT id FROM period WHERE type = 'TVA' AND start_date = $1", `${desk.year}-${number}-01`);
const mileage = (_: string, { id }: Answer) =>
  one(
    "SELECT metadata->'km' AS km, metadata->'vehicle_id' AS vehicle FROM document WHERE id = $1",
    id,
  );
/**
 * Shared by the cases that create and change a claim, so that no two claims fall in one month. The
 * month is written as a 0 and this number, which works up to 9; the table uses four.
 */
let months = 0;
const claimed = async () => {
  months += 1;
  const vehicle_id = await idOf("SELECT metadata #>> '{vehicles,0,id}' AS id FROM company");
  const claim = { vehicle_id, km: 100, period: `${desk.year}-0${months}` };
  return String((await desk.done("ik_action", "CREATE", claim)).id);
};

const oven = {
  acquisition_date: "2026-01-05",
  acquisition_amount: 2400,
  account_code: "2154",
};
const tenancy = () => ({ type: "LEASE", label: "Local", start_date: `${desk.year}-01-01` });
const accrual = (libelle: string) => ({
  type_od: "charge_a_payer",
  date_piece: `${desk.year}-12-31`,
  libelle,
  justification: "Facture attendue",
  lignes: [
    { compte: "6061", debit: 80 },
    { compte: "408", credit: 80 },
  ],
});

const lost = () => ({
  type_od: "autre",
  date_piece: `${desk.year}-11-30`,
  libelle: "Créance perdue",
  justification: "Le client a fermé",
  lignes: [
    { compte: "654", libelle: "Perte", debit: 80, tiers_name: undefined },
    { compte: "411", libelle: "Solde", credit: 80, tiers_name: "Mairie" },
  ],
});

interface Schema {
  readonly properties?: object;
  readonly required?: readonly string[];
}

interface Case {
  /** "tool ACTION", and the kind of record. */
  readonly call: string;
  /**
   * Told for entity_action alone, where the call names a kind of record beside the action.
   */
  readonly entity?: string;
  /**
   * Runs once for each actor. Its string, be it an id, a name or a month, is handed to least, sent
   * and read.
   */
  readonly make: () => Promise<string>;
  /** All that the agent has to tell. */
  readonly least: (id: string) => object;
  /** What the window sends, once its user has told the same. */
  readonly sent: (id: string) => object | Promise<object>;
  /**
   * The answer is passed on for actions that create a record, whose id make can't know beforehand.
   */
  readonly read: (id: string, answer: Answer) => Promise<unknown>;
}

const cases: readonly Case[] = [
  {
    call: "accounting_action REVERSE_DOCUMENT_ENTRIES",
    make: approved,
    least: (document_id) => ({ document_id }),
    sent: (document_id) => ({ document_id, date_piece: todayIso() }),
    read: reversal,
  },
  {
    call: "accounting_action REVERSE_ENTRY",
    // This action takes the id of an entry, not of its document, so the first entry of an approved
    // invoice serves.
    make: async () => (await desk.entriesOf(await approved()))[0]?.id ?? "",
    least: (header_id) => ({ header_id }),
    sent: (header_id) => ({ header_id, date_piece: todayIso() }),
    read: (id) =>
      one(
        "SELECT entry_date AS day FROM journal_entry_header WHERE reversal_of_header_id = $1",
        id,
      ),
  },
  {
    call: "invoice_action CREATE",
    make: customer,
    // The name has to bring the customer's address and email. The category comes from what the
    // company sold in the setup, and country and day must come out as FR and today.
    least: (buyer_name) => ({ buyer_name, lines: [work] }),
    sent: (buyer_name) => ({ ...order, buyer_name, issue_date: todayIso(), lines: [work] }),
    read: written,
  },
  {
    call: "invoice_action UPDATE",
    make: ordered,
    // The book is told with its new price of 12 alone: quantity 3 and rate 5.5 have to come from
    // the stored line. The second line is new and the same on both sides, so what it lacks must be
    // filled in alike.
    least: (id) => ({ id, lines: [{ description: "Livre", unit_price: 12 }, more] }),
    sent: (id) => ({
      ...order,
      ...whole,
      id,
      buyer_name: "Mairie de Brest",
      lines: [{ ...taxed, unit_price: 12 }, more],
    }),
    read: written,
  },
  {
    call: "ik_action ADD_VEHICLE",
    make: async () => next("Zoé"),
    least: (label) => ({ label, puissance_cv: 4 }),
    sent: (label) => ({ label, puissance_cv: 4, vehicle_type: "auto", is_electric: false }),
    read: async (_, { id }) => {
      const found = await one(
        `SELECT vehicle - '{id,label}'::text[] AS vehicle
         FROM company, jsonb_array_elements(metadata->'vehicles') vehicle WHERE vehicle->>'id' = $1`,
        id,
      );
      // Taken away again, which leaves the car of the setup alone in the list before the mileage
      // cases run.
      await desk.done("ik_action", "REMOVE_VEHICLE", { vehicle_id: id });
      return found;
    },
  },
  {
    call: "ik_action CREATE",
    make: async () => {
      months += 1;
      return `${desk.year}-0${months}`;
    },
    least: (period) => ({ km: 100, period }),
    sent: async (period) => {
      const vehicle_id = await idOf("SELECT metadata #>> '{vehicles,0,id}' AS id FROM company");
      return { vehicle_id, km: 100, period };
    },
    read: mileage,
  },
  {
    call: "ik_action UPDATE",
    make: claimed,
    least: (id) => ({ id, km: 120 }),
    // Sends back vehicle and period as they are stored, so that only km changes, from 100 to 120.
    sent: async (id) => {
      const told = await one(
        "SELECT metadata->>'vehicle_id' AS vehicle_id, metadata->>'period' AS period FROM document WHERE id = $1",
        id,
      );
      return { id, km: 120, ...told };
    },
    read: mileage,
  },
  {
    call: "qualification_action UPSERT_RULE",
    make: async () => next("repas"),
    least: (key) => ({ key, title: "Repas" }),
    // The window starts from usualRule, so key and title alone must lead to that same rule,
    // without conditions.
    sent: (key) => ({ ...usualRule, key, title: "Repas", conditions: [] }),
    read: async (key) => {
      const sql =
        "SELECT to_jsonb(rule) - 'key' AS rule FROM qualification_rule rule WHERE key = $1";
      const found = await one(sql, key);
      // Deleted once read, so that the first rule is gone when the second is made.
      await desk.done("qualification_action", "DELETE_RULE", { key });
      return found;
    },
  },
  {
    call: "qualification_action SET_RATE",
    make: qualified,
    // With no rate told, the new rule must come out at 100, not at the 80 chosen before.
    least: (doc_id) => ({ doc_id, rule_key: "credit_bail_utilitaire" }),
    sent: (doc_id) => ({ doc_id, rule_key: "credit_bail_utilitaire", rate: 100, memo: true }),
    read: qualification,
  },
  {
    call: "document_action RESOLVE_BLOCKING",
    make: lease,
    // Nothing was chosen for this document before, and the outcome must again be 100, with memo
    // true.
    least: (document_id) => ({ document_id, code: asked, resolution: { rule_key } }),
    sent: (document_id) => ({
      document_id,
      code: asked,
      resolution: { rule_key, rate: 100, memo: true },
    }),
    read: qualification,
  },
  ...["MATCH_530_CASH_PAYMENT", "MATCH_455_DOC_PAYMENT"].map((action) => ({
    call: `reconciliation_action ${action}`,
    make: sale,
    least: (doc_id: string) => ({ doc_id, amount_settled: 120 }),
    sent: (doc_id: string) => ({ doc_id, amount_settled: 120, date: todayIso() }),
    read: settled,
  })),
  {
    call: "reconciliation_action RECONCILE_DOC",
    make: sale,
    // The day is missing inside the line of the payment here, not beside the amount, so it has to
    // be filled in one level deeper.
    least: (doc_id) => ({ doc_id, lignes: [{ type: "CASH", amount: 120 }] }),
    sent: (doc_id) => ({ doc_id, lignes: [{ type: "CASH", amount: 120, date: todayIso() }] }),
    read: settled,
  },
  {
    call: "period_action SET_MANAGED_EXTERNALLY",
    make: () => month("03"),
    least: (period_id) => ({ period_id, value: true }),
    sent: (period_id) => ({ period_id, value: true, with_earlier: true }),
    // Counts across all periods, so it shows whether the months before March went along.
    read: async (period_id) => {
      const sql = "SELECT count(*)::int AS told FROM period WHERE managed_externally";
      const found = await one(sql);
      // Taken back, so that the second actor doesn't find March already managed elsewhere.
      await desk.done("period_action", "SET_MANAGED_EXTERNALLY", { period_id, value: false });
      return found;
    },
  },
  {
    call: "entity_action PATCH",
    entity: "third_party",
    make: async () => idOf("SELECT id FROM third_party WHERE name = $1", await customer()),
    // A patch with line1 alone must keep postal code and city, not replace the whole address.
    // Neither side tells line2, and the two results must agree on it as well.
    least: (id) => ({ id, patch: { address: { line1: "9 quai Sud" } } }),
    sent: (id) => ({
      id,
      patch: { address: { line1: "9 quai Sud", postal_code: "29100", city: "Brest" } },
    }),
    read: (id) => one("SELECT address FROM third_party WHERE id = $1", id),
  },
  {
    call: "entity_action CREATE",
    entity: "fixed_asset",
    make: async () => next("Four"),
    // Left untold, useful life and method must come out as 60 months and LINEAR.
    least: (label) => ({ ...oven, label }),
    sent: (label) => ({ ...oven, label, useful_life_months: 60, depreciation_method: "LINEAR" }),
    read: (_, { id }) =>
      one("SELECT useful_life_months, depreciation_method FROM fixed_asset WHERE id = $1", id),
  },
  {
    call: "entity_action CREATE",
    entity: "commitment",
    make: () =>
      desk.bring("ENGAGEMENT", {
        type_engagement: "bail",
        objet: next("Local"),
        date_debut: `${desk.year}-01-01`,
        date_fin: `${desk.year}-12-31`,
        frequence: "mensuelle",
        montant_periode: 800,
        organisme: "SCI des Quais",
      }),
    // The terms have to come from the document: its end date, "mensuelle" as MONTHLY, the 800 a
    // month, and the party it was recorded for.
    least: (source_doc_id) => ({ ...tenancy(), source_doc_id }),
    sent: async (source_doc_id) => ({
      ...tenancy(),
      source_doc_id,
      end_date: `${desk.year}-12-31`,
      frequency: "MONTHLY",
      period_amount: 800,
      third_party_id: await idOf(
        "SELECT third_party_id AS id FROM document WHERE id = $1",
        source_doc_id,
      ),
    }),
    // Neither side sends total_amount, so it must come out the same from the terms on both.
    read: (_, { id }) =>
      one(
        "SELECT end_date, frequency, period_amount, third_party_id, total_amount FROM commitment WHERE id = $1",
        id,
      ),
  },
  {
    call: "od_manual_action CREATE",
    make: async () => next("Eau"),
    least: accrual,
    sent: (libelle) => ({ ...accrual(libelle), needs_reversal: true }),
    // Matches the end of the libelle, so a second piece with words put before the same label
    // counts too. That is how a difference in needs_reversal can show.
    read: (libelle) =>
      one(
        "SELECT count(*)::int AS pieces FROM document WHERE metadata->>'libelle' LIKE '%' || $1",
        libelle,
      ),
  },
  {
    call: "od_manual_action UPDATE",
    make: async () => {
      const entry = { ...lost(), libelle: next("Perdue") };
      return String((await desk.done("od_manual_action", "CREATE", entry)).id);
    },
    // Both lines lose libelle and tiers_name, so the update has to find "Perte", "Solde" and
    // "Mairie" in the stored piece.
    least: (id) => ({
      ...lost(),
      id,
      lignes: lost().lignes.map(({ tiers_name, libelle, ...line }) => line),
    }),
    sent: (id) => ({ ...lost(), id }),
    read: (id) =>
      one(
        `SELECT extract_json->'lignes' AS lines FROM document
         JOIN source_file file ON file.id = source_file_id WHERE document.id = $1`,
        id,
      ),
  },
];

/** Answers, reasons, and what a page shows: left out, there is nothing to choose. */
const told = /^(id|reason|justification|known|known_items|replaced_group_id|entry_ids|resolution)$/;
/** These go as they are told, in the window too. */
const asTold: readonly string[] = [
  "document_action IMPORT",
  "ik_action UPDATE_VEHICLE",
  "bank_action SET_BANK_ACCOUNT_IDENTITY",
  "reconciliation_action CREATE_GROUP",
  "fiscal_action PREPARE",
  "fiscal_action SUBMIT",
  "fec_action IMPORT",
  "period_action SET_KEPT_ELSEWHERE",
  "od_manual_action BOOK_CORPORATE_TAX",
];

test("whatever an action lets the agent leave out stands in the table", () => {
  const open = tools.flatMap((tool) => {
    // Tools without separate actions are passed over. Of the others, an action is kept if it
    // changes something and has an optional field that the pattern above doesn't excuse.
    if (!("actions" in tool)) return [];
    return Object.entries(tool.actions).flatMap(([name, { kind, schema }]) => {
      const { properties = {}, required = [] }: Schema = toJsonSchema(schema);
      const left = Object.keys(properties).filter((field) => !required.includes(field));
      const call = `${tool.name} ${name}`;
      return kind === "change" && left.some((field) => !told.test(field)) ? call : [];
    });
  });
  const known = [...cases.map(({ call }) => call), ...asTold];
  // The list of what is missing is compared, not a count, so a failure names the actions to add.
  expect(open.filter((call) => !known.includes(call))).toEqual([]);
});

test.each(cases)("$call $entity", async ({ call, entity, make, least, sent, read }) => {
  const [tool = "", action] = call.split(" ");
  const results: unknown[] = [];
  // The agent goes first: were the user first, the agent could be helped by habits which the
  // fuller call had left in the books.
  for (const actor of ["LLM", "USER"] as const) {
    // Both actors get a record of their own, as most actions can't be repeated on the same one.
    const id = await make();
    const params = await (actor === "LLM" ? least : sent)(id);
    const args = { action, params, context: { reason: "Essai" }, ...(entity && { entity }) };
    const answer = await desk.books.done(tool, args, { actor });
    results.push(await read(id, answer));
  }
  // Two readings that found nothing would be equal, so the first must hold something before they
  // are compared.
  expect(results[0]).toBeTruthy();
  expect(results[0]).toEqual(results[1]);
});
