/*
 * Holds the queries of the company's settings with the shape of their rows. The type given to
 * `sql` isn't checked against the text of the query, so a column and its field must be changed
 * together. Fragments that several queries need, such as the start of the present exercise or the
 * former value of a setting, are put in as text.
 */
import type { BankAccountRecord } from "../../platform/accounting/records/bank";
import type { FiscalSettingsRecord } from "../../platform/accounting/records/company";
import type { FixedAssetDefaults } from "../../platform/accounting/records/fixed-assets";
import type { PeriodType } from "../../platform/accounting/records/periods";
import type { SourceAnswer, SourceKind } from "../../platform/accounting/records/sales-sources";
import { sql } from "../foundation/sql";

/** A company's identity as its books hold it. */
export interface CompanyRow {
  readonly name: string;
  readonly legal_form: string | null;
  readonly address_street: string | null;
  /**
   * Full name of the first representative only; null when none is recorded.
   */
  readonly dirigeant: string | null;
  readonly capital: number | null;
  readonly registered_in: string | null;
  readonly tax_id_secondary: string | null;
  readonly vat_number: string | null;
  readonly naf_code: string | null;
  readonly creation_date: string | null;
  /** The legal form that the present one replaced, and when. */
  readonly legal_form_avant: string | null;
  /**
   * Comes from the key `until`: the day the former form ended is the day since when the present
   * one holds.
   */
  readonly legal_form_depuis: string | null;
  /**
   * First day of the exercise that today lies in, or null when there is none. The subquery must
   * find one exercise at most, as PostgreSQL fails on a second row.
   */
  readonly exercice_depuis: string | null;
}

/** Of today, to be proposed as the day since when a choice counts. */
const exerciseStart = `(SELECT start_date FROM period
  WHERE type = 'EXERCICE' AND current_date BETWEEN start_date AND end_date)::text`;

/** "tax_avant" and "tax_depuis": what another choice replaced, and when. */
const formerOf = (setting: string) =>
  `metadata#>>'{former,${setting},was}' AS ${setting}_avant,
  metadata#>>'{former,${setting},until}' AS ${setting}_depuis`;

/**
 * The former legal form is kept with the fiscal settings, not with the company, hence the two
 * subqueries at the end.
 */
export const COMPANY_SQL = sql<CompanyRow>`SELECT name, legal_form,
  address->>'street' AS address_street,
  metadata->'company'->'representatives'->0->>'full_name' AS dirigeant,
  share_capital() AS capital, metadata->'company'->>'registered_in' AS registered_in,
  tax_id_secondary, vat_number, naf_code, creation_date::text,
  ${exerciseStart} AS exercice_depuis,
  (SELECT metadata#>>'{former,legal_form,was}' FROM fiscal_settings) AS legal_form_avant,
  (SELECT metadata#>>'{former,legal_form,until}' FROM fiscal_settings) AS legal_form_depuis
  FROM company LIMIT 1`;

/**
 * `fin_franchise` is the earliest end of a franchise in exercises that ended no more than a year
 * ago or later, and null without one. If `tva_depuis` is null, the sales aren't looked at. With
 * `tva_depuis` 2026-01-01 and an end on 2026-05-01, one approved VAT line in journal VE from 1
 * January to 30 April drops that end. `formerOf("regime_fiscal")` gives the columns
 * `regime_fiscal_avant` and `regime_fiscal_depuis`. For the former closing month the first two
 * characters count: a value that begins with "06" gives 6.
 */
export const FISCAL_SQL = sql<FiscalSettingsRecord>`SELECT regime_imposition, regime_fiscal,
  categorie_activite, caisse_retraite, assujetti_tva, regime_tva, tva_depuis, closing_month, zone_geo, ventes_exonerees,
  salaries_jusqu_au, EXISTS (SELECT FROM document
    WHERE nature = 'BULLETIN_PAIE' AND (counts(document) OR stage = 'reversed')) AS a_employe,
  ${exerciseStart} AS exercice_depuis,
  (SELECT min(franchise_ended) FROM sold_by_year() JOIN period ON period.id = exercise_id
   WHERE end_date >= current_date - interval '1 year' AND (tva_depuis IS NULL OR franchise_ended > tva_depuis
     -- Sales that bear VAT tell of a franchise that was chosen by mistake.
     AND NOT EXISTS (SELECT FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
       WHERE journal_code = 'VE' AND decision = 'APPROVED' AND account_code ~ '^445[78]'
         AND entry_date >= tva_depuis AND entry_date < franchise_ended)))::text AS fin_franchise,
  ${formerOf("regime_imposition")}, ${formerOf("regime_fiscal")}, ${formerOf("categorie_activite")},
  metadata#>>'{former,regime_tva,was}' AS regime_tva_avant,
  metadata#>>'{former,regime_tva,until}' AS regime_tva_depuis,
  simplified_vat_ends()::text AS fin_tva_simplifiee,
  left(metadata#>>'{former,closing,was}', 2)::int AS closing_month_avant,
  metadata#>>'{former,closing,until}' AS closing_depuis
  FROM fiscal_settings LIMIT 1`;

/** A till, a card service or a shop on the net, with what its owner said of it and its last paper. */
export interface SalesSourceRow {
  readonly id: string;
  readonly kind: SourceKind;
  readonly name: string;
  readonly answers: readonly SourceAnswer[];
  /**
   * Null when no document belongs to the source; its name is the invoice number, or else the file
   * name.
   */
  readonly paper: { readonly id: string; readonly name: string } | null;
}

/**
 * The lateral join picks one document for each source, the one with the latest `sold_until` and,
 * among equals, the lowest id. Being a left join it keeps sources without a document, and the last
 * condition then drops those that have no answers either.
 */
export const SALES_SOURCES_SQL = sql<SalesSourceRow>`SELECT source.id, kind, name, answers, paper
  FROM sales_source source LEFT JOIN LATERAL (
    SELECT json_build_object('id', piece.id, 'name', coalesce(piece.metadata->>'invoice_number', filename)) AS paper
    FROM document piece LEFT JOIN source_file file ON file.id = source_file_id
    WHERE sales_source_id = source.id ORDER BY sold_until DESC, piece.id LIMIT 1) AS last ON true
  -- Undone imports leave theirs behind.
  WHERE paper IS NOT NULL OR answers <> '[]' ORDER BY source.created_at, source.id`;

interface AssetsRow {
  /**
   * Null as long as nothing was set; single defaults may be absent too.
   */
  readonly defaults: Partial<FixedAssetDefaults> | null;
  /** What the law lets pass as a charge. */
  readonly usual_threshold: number;
}

/**
 * Has no FROM of its own, so it gives one row even without fiscal settings, with the threshold
 * that holds today.
 */
export const ASSETS_SQL = sql<AssetsRow>`SELECT law('small_equipment', current_date) AS usual_threshold,
  (SELECT metadata->'fixed_asset_defaults' FROM fiscal_settings) AS defaults`;

interface PeriodRow {
  readonly id: string;
  readonly type: PeriodType;
  /** "Exercice 2025", "TVA mars 2025": its name in all screens. */
  readonly label: string;
  readonly start_date: string;
  readonly end_date: string;
  readonly stage: "open" | "closed";
}

/**
 * Without `type`, as all rows are exercises; the latest comes first.
 */
export const EXERCISES_SQL = sql<Omit<PeriodRow, "type">>`SELECT id, metadata->>'label' AS label,
  start_date, end_date, stage FROM period WHERE type = 'EXERCICE' ORDER BY start_date DESC`;

/**
 * Descending order puts true before false, so active accounts come first, each part sorted by
 * label.
 */
export const BANKS_SQL = sql<BankAccountRecord>`SELECT id, label, bank_name, iban, bic,
  fec_account, is_active, open_since, off_since, id = printed_account() AS is_printed
  FROM bank_account ORDER BY is_active DESC, label`;

/** A period that Tolvo looks after, or that somebody else does. */
export interface OnboardingPeriod extends PeriodRow {
  readonly managed_externally: boolean;
  /** Its owner hasn't said yet whether somebody else declared it. */
  readonly is_undecided: boolean;
}

/**
 * Works only in a query on `period` without an alias, as both functions get the whole row. The
 * alias at the end names the result of the entire OR.
 */
const isUndecided = "is_unclaimed(period) OR was_due_before_company(period) AS is_undecided";

/** A period with how much there is to say of it. */
export interface CountedPeriodRow extends OnboardingPeriod {
  /**
   * The earliest due date among the obligations of the period, or null if it has none.
   */
  readonly due_date: string | null;
  readonly blocking_count: number;
  readonly reopen_count: number;
}

/**
 * A missing list of reasons or reopenings has a null length, which `COALESCE` turns into 0, so
 * both counts are always numbers. Within a type the latest period comes first.
 */
export const PERIODS_SETTINGS_SQL = sql<CountedPeriodRow>`SELECT id, type, metadata->>'label' AS label,
  start_date, end_date,
  (SELECT MIN(fo.due_date) FROM fiscal_obligation fo WHERE fo.period_id = period.id) AS due_date,
  stage, managed_externally, ${isUndecided},
  COALESCE(jsonb_array_length(blocking_reasons), 0) AS blocking_count,
  COALESCE(jsonb_array_length(metadata->'reopens'), 0) AS reopen_count
FROM period ORDER BY type, start_date DESC`;

/**
 * Oldest first within a type, unlike the settings.
 */
export const ONBOARDING_PERIODS_SQL = sql<OnboardingPeriod>`SELECT id, type, metadata->>'label' AS label,
  start_date, end_date, stage, managed_externally, ${isUndecided}
FROM period ORDER BY type, start_date`;
