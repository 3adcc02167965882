import { globSync } from "tinyglobby";
import { afterAll, beforeAll, expect, test } from "vitest";
import { root } from "../../../scripts/lib/project.mjs";
import { type Ledger, openLedger } from "./testing/ledger";

// The pages and the view files of each company hold SQL of their own, which no type check sees.
let ledger: Ledger;

beforeAll(async () => {
  ledger = await openLedger();
});
afterAll(() => ledger.close());

const quarter = {
  kind: "period",
  periodId: "p1",
  startDate: "2025-01-01",
  endDate: "2025-03-31",
} as const;

/** What the pages' statements are made for, by the name of the function that makes them. */
const samples: Readonly<Record<string, readonly unknown[]>> = {
  buildTolvoPiecesQuery: [quarter],
  buildTolvoPiecesNavigatorQuery: [quarter, { kind: "global" }],
  openQuestionsSql: [["doc_1", "doc_2"]],
  undoObstaclesSql: [["act_1", "act_2"]],
  payablePiecesSql: [{ id: "btx_1", amount: 120.5 }],
  usualCategorySql: ["btx_1"],
  payableSql: ["dec_1"],
  importedPiecesSql: [[{ sha256: "a".repeat(64) }]],
};

const files = globSync("renderer/**/*-sql.ts", { cwd: root, absolute: true });
const exported = await Promise.all(
  files.map(async (path) => Object.entries((await import(path)) as Record<string, unknown>)),
);
const statements = exported.flat().flatMap(([name, made]): [string, string][] => {
  if (typeof made === "string") return [[name, made]];
  if (typeof made !== "function") return [];
  const given = samples[name];
  if (!given) throw new Error(`Say in this test what ${name} is called with.`);
  return given.map((sample) => [name, String(made(sample))]);
});

test.each(statements)("%s", async (_, sql) => {
  await ledger.rows(sql);
});

const businessParty =
  "NOT (COALESCE(metadata->>'fec_generic', 'false') = 'true' OR COALESCE(metadata->>'identity_status', '') = 'generic_fec')";
const pieceLabel =
  "COALESCE(d.doc_date::text, '') || ' — ' || COALESCE(tp.name, 'Sans tiers') || ' — ' || COALESCE(d.amount::text, '?')";

// Those of screens that are still to come.
test.each([
  [
    "third parties to copy",
    `SELECT id, name, role, registration_number, vat_number, address->>'line1' AS "address.line1",
     country_code, email, phone FROM third_party WHERE ${businessParty} ORDER BY name`,
  ],
  [
    "commitments to copy",
    "SELECT id, type, label, third_party_id, start_date::text AS start_date, end_date::text AS end_date, frequency, period_amount FROM commitment ORDER BY label",
  ],
  [
    "pieces behind a commitment",
    `SELECT d.id AS value, ${pieceLabel} || ' € (' || d.nature || ')' AS label FROM document d LEFT JOIN third_party tp ON tp.id = d.third_party_id WHERE d.nature IN ('ENGAGEMENT','FACTURE_FOURNISSEUR','AVOIR_FOURNISSEUR') ORDER BY d.doc_date DESC`,
  ],
  [
    "defaults of fixed assets",
    "SELECT metadata->'fixed_asset_defaults'->>'depreciation_method' AS depreciation_method, metadata->'fixed_asset_defaults'->>'useful_life_months' AS useful_life_months FROM fiscal_settings LIMIT 1",
  ],
  [
    "pieces to reconcile",
    `SELECT v.id, v.nature, v.stage, v.doc_date, ABS(ob.open_balance_eur) AS amount, v.third_party_name,
       v.invoice_number, v.filename
     FROM v_document_list v JOIN v_open_doc_balance ob ON ob.id = v.id
     WHERE v.nature <> 'RELEVE_BANCAIRE' AND ABS(COALESCE(ob.open_balance_eur, 0)) > 0.01
       AND (v.id ILIKE '%a%' OR COALESCE(v.filename, '') ILIKE '%a%')
     ORDER BY v.doc_date DESC NULLS LAST, v.created_at DESC`,
  ],
  [
    "the other side of a transfer",
    `WITH source AS (SELECT id, amount, value_date, bank_account_id, metadata FROM bank_transaction WHERE id = 'x')
     SELECT bt.id AS txn_id, bt.value_date, bt.operation_date, bt.label, bt.reference, bt.amount,
       COALESCE(ba.label, '') AS bank_account_label, COALESCE(bt.metadata->>'poste', '') AS metadata_poste,
       ABS(bt.value_date - source.value_date) AS date_days, ABS(bt.amount + source.amount) AS amount_delta
     FROM source JOIN bank_transaction bt ON bt.id <> source.id LEFT JOIN bank_account ba ON ba.id = bt.bank_account_id
     WHERE bt.value_date BETWEEN source.value_date - INTERVAL '3 days' AND source.value_date + INTERVAL '3 days'
       AND bt.header_id IS NULL AND NOT EXISTS (SELECT 1 FROM reconciliation_group rg WHERE rg.txn_id = bt.id)
     ORDER BY date_days, amount_delta, bt.value_date, bt.id`,
  ],
  [
    "company in a report",
    "SELECT name, siren, legal_form, CONCAT(capital, ' €') AS capital, CONCAT(COALESCE(address->>'street', ''), ', ', COALESCE(address->>'zip', ''), ' ', COALESCE(address->>'city', '')) AS address FROM company LIMIT 1",
  ],
  [
    "transactions with what they settle",
    `SELECT vtl.id, rg.metadata->>'mode' AS mode, rfc.label FROM v_transaction_list vtl
     LEFT JOIN reconciliation_group rg ON rg.id = vtl.group_id
     LEFT JOIN ref_fiscal_category rfc ON rfc.category_type = 'accounting_category'
       AND rfc.code = rg.metadata->>'direct_category' WHERE vtl.value_date >= '2025-01-01'`,
  ],
  [
    "months of the open exercises",
    `SELECT to_char(month, 'YYYY-MM') AS value FROM period p,
       generate_series(date_trunc('month', p.start_date), p.end_date, interval '1 month') AS month
     WHERE p.type = 'EXERCICE' AND p.stage = 'open' ORDER BY month`,
  ],
])("%s", async (_, sql) => {
  await ledger.rows(sql);
});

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
  await ledger.rows(`SELECT ${columns.replaceAll(" ", ", ")} FROM ${view}`);
  expect(
    await ledger.rows(
      "SELECT data_type FROM information_schema.columns WHERE table_name = $1 AND column_name = $2",
      [view, day],
    ),
  ).toEqual([{ data_type: "date" }]);
});

test("a list read of accounts holds them all", async () => {
  const [accounts] = await ledger.rows<{ count: number }>("SELECT count(*) FROM ref_account");
  expect(accounts?.count).toBeLessThan(1000);
});
