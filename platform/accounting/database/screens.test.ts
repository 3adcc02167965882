/*
 * Runs the SQL that the pages and proposals carry against a real database, so that a renamed table
 * or column fails here and not on a screen. Modules whose names end in -sql.ts are found by
 * pattern and loaded; their text exports run as they are, and their functions are first called
 * with the samples. Further tests hold the columns of the views and the labels made from records.
 * The statements are only executed, and what they return isn't looked at.
 */
import { globSync } from "tinyglobby";
import { afterAll, beforeAll, expect, test } from "vitest";
import {
  BANK_ACCOUNTS_SQL,
  THIRD_PARTIES_SQL,
} from "../../../renderer/forms/entities/record-options-sql";
import { formatDirectCategoryLabel } from "../../../renderer/ledger/records/presentation";
import { root } from "../../../scripts/lib/project.mjs";
import { type Ledger, openLedger } from "./testing/ledger";

// The pages and the view files of each company hold SQL of their own, which no type check sees.
let ledger: Ledger;

beforeAll(async () => {
  ledger = await openLedger();
});
afterAll(() => ledger.close());

/**
 * The samples are typed as unknown, so the compiler doesn't notice when a function comes to want
 * another shape; then this has to be changed by hand.
 */
const quarter = {
  kind: "period",
  periodId: "p1",
  startDate: "2025-01-01",
  endDate: "2025-03-31",
} as const;

/**
 * One goes out and has a day, the other comes in and has none, so statements are made with both
 * signs and with a missing date.
 */
const movements = [
  { id: "btx_1", amount: -829, operation_date: "2027-05-17" },
  { id: "btx_2", amount: 120.5, operation_date: null },
];

/** What the pages' statements are made for, by the name of the function that makes them. */
const samples: Readonly<Record<string, readonly unknown[]>> = {
  buildTolvoPiecesQuery: [quarter],
  buildTolvoPiecesNavigatorQuery: [quarter, { kind: "global" }],
  openQuestionsSql: [["doc_1", "doc_2"]],
  undoObstaclesSql: [["act_1", "act_2"]],
  statementsFor: [],
  knownFrom: [],
  paidPiecesSql: [movements],
  vatWithinSql: [{ piece: { id: "doc_1" }, left: 24 }],
  unfinishedPiecesSql: [{ amount: -62.4 }],
  unfinishedClosingsSql: ["2026-10-02"],
  usualCategoriesSql: [movements],
  payersSql: [movements],
  countedInvoicesSql: [movements],
  netClosingsSql: [movements],
  taxDebtsSql: [movements],
  paymentSignSql: ["doc_1"],
  booksSql: ["2026-10-02"],
  lastInvoicesSql: [{ id: "btx_1", day: "2026-10-02", amount: 800 }],
  heldStockSql: [{ day: "2026-12-31", without: "doc_1" }],
  managersSql: [movements],
  companiesSql: [movements],
  chargesVatSql: ["2026-10-02"],
  knownPartiesSql: ["sender.nom", "emetteur"],
  leftToPaySql: ["dec_1"],
  replacementSql: ["doc_1"],
  companyFiguresSql: ["p1"],
  deletionSql: ["doc_1"],
  assetAccountSql: ["doc_1"],
  importedPiecesSql: [[{ sha256: "a".repeat(64) }]],
};

/**
 * Absolute paths, because import would otherwise resolve them from this file and not from the
 * root.
 */
const files = globSync(["renderer/**/*-sql.ts", "platform/accounting/proposals/*-sql.ts"], {
  cwd: root,
  absolute: true,
});
/**
 * Loaded while the file itself is read, not in beforeAll: test.each needs the finished list before
 * the first test runs.
 */
const exported = await Promise.all(
  files.map(async (path) => Object.entries((await import(path)) as Record<string, unknown>)),
);
/**
 * Each sample makes one statement and one test. An empty list makes none, which is how
 * statementsFor and knownFrom are passed over; exports that are neither text nor function are
 * skipped.
 */
const statements = exported.flat().flatMap(([name, made]): [string, string][] => {
  if (typeof made === "string") return [[name, made]];
  if (typeof made !== "function") return [];
  const given = samples[name];
  // Thrown before any test starts, so a new function in these modules can't go untested unnoticed.
  if (!given) throw new Error(`Say in this test what ${name} is called with.`);
  return given.map((sample) => [name, String(made(sample))]);
});

test.each(statements)("%s", async (_, sql) => {
  await ledger.rows(sql);
});

test("whatever a movement without piece was for has words of its own", async () => {
  const rows = await ledger.rows<{ code: string }>(
    "SELECT code FROM ref_fiscal_category WHERE category_type = 'accounting_category' AND is_direct",
  );
  // A code without words reads "Like This".
  const labels = rows.map(({ code }) => formatDirectCategoryLabel(code));
  // Looks for a space followed by a capital and a small letter, as in "Like This", so words of
  // one's own should keep later words in small letters or in capitals throughout.
  expect(labels.filter((label) => / [A-Z][a-z]/.test(label))).toEqual([]);
  // Also makes sure that the list wasn't empty, in which case the check above would pass for
  // nothing.
  expect(labels).toContain("URSSAF");
});

// The second value is the day column and stands apart because its type is checked too. The third
// lists the other columns that must exist; a view may have more.
test.each([
  [
    "v_document_list",
    "doc_date",
    "id nature stage effective_stage invoice_number amount third_party_name accounting_category_label blocking_reasons blocking_reasons_label storage_url created_at",
  ],
  [
    "v_open_invoices",
    "doc_date",
    "id direction third_party_name nature due_date amount total_paid open_balance payment_status days_overdue due_bucket relance_priority source_origin storage_url",
  ],
  [
    "v_transaction_list",
    "value_date",
    "id label reference amount bank_account_id bank_label reconciliation_status accounting_status group_id recon_role doc_id doc_nature doc_date doc_amount third_party_name doc_storage_url",
  ],
  [
    "v_ecritures",
    "entry_date",
    "line_id header_id journal_code decision source_doc_id account_code account_label label debit credit third_party_id",
  ],
  [
    "v_ecritures_normalisees",
    "entry_date",
    "header_id line_id line_no ecriture_num journal_code account_code account_label third_party_id third_party_name piece_ref piece_date doc_nature line_label debit credit decision approved_at lettering_code lettering_date currency currency_amount",
  ],
  [
    "v_commitment_summary",
    "start_date",
    "id type label third_party_id third_party_name source_doc_id end_date total_amount period_amount frequency status echeances total_paid total_remaining overdue_amount due_30d_amount current_month_cash_impact next_due_date",
  ],
  [
    "v_pending_schedules",
    "due_date",
    "commitment_id commitment_label commitment_type third_party_name amount",
  ],
  [
    "v_declaration_dashboard",
    "start_date",
    "period_id period_type form_code form_label form_type due_date obligation_status declaration_id declaration_state payable payable_display entry_count artifact_filename submitted_at",
  ],
  [
    "v_fixed_asset_summary",
    "acquisition_date",
    "id label source_doc_id account_code account_label acquisition_amount residual_value depreciation_method useful_life_months status total_depreciation depreciation_unposted next_unposted_period_end net_book_value annual_depreciation_current_year annual_depreciation_posted missing_source_doc is_fully_depreciated",
  ],
  [
    "v_tiers_summary",
    "last_document_date",
    "id name role registration_number vat_number country_code address email phone observed_role doc_count ca_client achats_fournisseur open_balance avg_payment_delay_days activity_status",
  ],
])("%s has its columns, and %s as a day to narrow it by", async (view, day, columns) => {
  // Selecting the columns by name is the check: a missing one makes the statement fail, even when
  // the view has no rows.
  await ledger.rows(`SELECT ${columns.replaceAll(" ", ", ")} FROM ${view}`);
  // Exactly date is wanted; a timestamp would fail, and so would a column that isn't there, as the
  // list would be empty.
  expect(
    await ledger.rows(
      "SELECT data_type FROM information_schema.columns WHERE table_name = $1 AND column_name = $2",
      [view, day],
    ),
  ).toEqual([{ data_type: "date" }]);
});

test("records of one name can be told apart where one is to be chosen", async () => {
  // "Martin" and "martin" differ only in case and still count as one name. Leroy has a number, but
  // being the only one of that name it is shown without it.
  await ledger.run(
    `INSERT INTO third_party (name, role, registration_number) VALUES
       ('Martin', 'SUPPLIER', '55210055400013'), ('martin', 'SUPPLIER', NULL), ('Leroy', 'CLIENT', '1')`,
    `INSERT INTO bank_account (label, iban) VALUES ('Banque du Port', 'FR7630006000011234567890189'),
       ('Banque du Port', 'FR7630006000011234567891234'), ('Caisse du Lac', NULL)`,
  );
  // Sorted here by character code, where capitals come before small letters, so the result doesn't
  // depend on the order of the SQL and "Martin" precedes "martin".
  const labels = async (sql: string) =>
    (await ledger.rows<{ label: string }>(sql)).map(({ label }) => label).sort();
  expect(await labels(THIRD_PARTIES_SQL)).toEqual([
    "Leroy",
    "Martin — 55210055400013",
    "martin — sans numéro",
  ]);
  // Of the IBAN the first four and last four characters are shown, which is enough to tell 0189
  // from 1234. An account without IBAN keeps its bare label.
  expect(await labels(BANK_ACCOUNTS_SQL)).toEqual([
    "Banque du Port — FR76•••0189",
    "Banque du Port — FR76•••1234",
    "Caisse du Lac",
  ]);
});

test("a list read of accounts holds them all", async () => {
  const [accounts] = await ledger.rows<{ count: number }>("SELECT count(*) FROM ref_account");
  // 999 accounts pass and 1000 fail, so a longer chart is noticed here first.
  expect(accounts?.count).toBeLessThan(1000);
});
