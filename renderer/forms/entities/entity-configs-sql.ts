/*
 * Holds the queries behind the entity forms: options for selects, defaults for a new asset,
 * records to copy from, and the closing date. Option queries return `value` and `label`, while the
 * others name their columns after what reads them, such as field keys. The fragments at the top
 * are pasted into several statements, so a change there reaches each of them.
 */
import { usualTerms } from "../../../platform/accounting/records/fixed-assets";
import { type Nature, natureLabels } from "../../../platform/accounting/records/labels";
import { sql } from "../../foundation/sql";
import type { SelectOption } from "./entity-config";

/**
 * Expects the aliases `d` for the document and `tp` for its third party. Each part has its own
 * COALESCE, since in SQL joining NULL to a text makes the whole label NULL.
 */
const pieceLabel = `COALESCE(to_char(d.doc_date, 'DD/MM/YYYY'), '') || ' — ' || COALESCE(tp.name, 'Sans tiers')
  || COALESCE(' — ' || euros(d.amount), '')`;

const invoices = [
  "FACTURE_FOURNISSEUR",
  "AVOIR_FOURNISSEUR",
  "ACOMPTE_FOURNISSEUR",
  "FACTURE_CLIENT",
  "AVOIR_CLIENT",
  "ACOMPTE_CLIENT",
] as const;
const listed = (...natures: readonly Nature[]) => natures.map((one) => `'${one}'`).join(", ");
/**
 * Arms of a CASE without ELSE. They must cover each nature that the query below lets through, or
 * the label of such a piece becomes NULL.
 */
const natureName = ["ENGAGEMENT" as const, ...invoices]
  .map((nature) => `WHEN '${nature}' THEN '${natureLabels[nature]}'`)
  .join(" ");

export const COMMITMENT_SOURCES_SQL = sql<SelectOption>`SELECT d.id AS value,
  ${pieceLabel} || ' (' || CASE d.nature ${natureName} END || ')' AS label
  FROM document d LEFT JOIN third_party tp ON tp.id = d.third_party_id
  WHERE d.nature IN (${listed("ENGAGEMENT", ...invoices)})
  ORDER BY d.doc_date DESC NULLS LAST`;

/**
 * Also takes FRAIS, which has no arm in `natureName`; the label here leaves the nature out.
 */
export const FIXED_ASSET_SOURCES_SQL = sql<SelectOption>`SELECT d.id AS value,
  ${pieceLabel} AS label
  FROM document d LEFT JOIN third_party tp ON tp.id = d.third_party_id
  WHERE d.nature IN (${listed("ENGAGEMENT", "FRAIS", ...invoices)})
  ORDER BY d.doc_date DESC NULLS LAST`;

/** Those that equipment can be recorded on. */
export const FIXED_ASSET_ACCOUNTS_SQL = sql<SelectOption>`SELECT code AS value,
  code || ' — ' || label AS label
  FROM ref_account WHERE code ~ '^2[0-7]' AND length(code) >= 3 ORDER BY code`;

/** As the settings show them, also while nobody has changed them. */
export const FIXED_ASSET_DEFAULTS_SQL = sql`SELECT
  COALESCE(metadata->'fixed_asset_defaults'->>'depreciation_method',
    '${usualTerms.depreciation_method}') AS depreciation_method,
  COALESCE(metadata->'fixed_asset_defaults'->>'useful_life_months',
    '${usualTerms.useful_life_months}') AS useful_life_months,
  -- Who took balances over has it in them.
  CASE WHEN founding_day() IS NULL THEN 'false' END AS brought_along
  FROM fiscal_settings LIMIT 1`;

/**
 * Columns bear the keys of the form's fields, and dates are cast to text.
 */
export const EXISTING_COMMITMENTS_SQL = sql`SELECT id, type, label, third_party_id,
  start_date::text AS start_date, end_date::text AS end_date, frequency, period_amount
  FROM commitment ORDER BY label`;

/**
 * The quoted aliases match the dotted field keys of the form. COALESCE keeps third parties whose
 * metadata lacks these marks: without it the condition would be NULL and the row would drop out.
 */
export const EXISTING_THIRD_PARTIES_SQL = sql`SELECT id, name, role, registration_number,
  vat_number, address->>'line1' AS "address.line1", address->>'line2' AS "address.line2",
  address->>'postal_code' AS "address.postal_code", address->>'city' AS "address.city",
  country_code, email, phone
  FROM third_party WHERE NOT (COALESCE(metadata->>'fec_generic', 'false') = 'true'
    OR COALESCE(metadata->>'identity_status', '') = 'generic_fec') ORDER BY name`;

/**
 * `creation_date` is null when the company has none, or when there is no company row, as the LEFT
 * JOIN keeps the settings even then.
 */
interface ClosingRow {
  readonly closing_month: number;
  readonly closing_day: number;
  readonly creation_date: string | null;
}

/** What decides when the company's exercises end, and when its equipment begins to lose value. */
export const CLOSING_SQL = sql<ClosingRow>`SELECT settings.closing_month, settings.closing_day,
  company.creation_date::text AS creation_date
  FROM fiscal_settings settings LEFT JOIN company ON true LIMIT 1`;
