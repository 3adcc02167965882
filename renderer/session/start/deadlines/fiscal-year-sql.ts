import type { FiscalSettingsRecord } from "../../../../platform/accounting/records/company";
import { sql } from "../../../foundation/sql";

/** A period whose books somebody else keeps: what falls into it is not the company's to file here. */
interface ManagedExternalPeriod {
  /** "EXERCICE", or the kind of declaration that it is for. */
  readonly type: string;
  readonly startDate: string;
  readonly endDate: string;
}

/** What decides which declarations a company files, and when. */
export interface FiscalYear {
  readonly regimeTva: FiscalSettingsRecord["regime_tva"];
  /** Codes of what its taxes and its legal form ask for. */
  readonly forms: readonly string[];
  /** 1 to 12. */
  readonly closingMonth: number;
  /** First day without the simplified regime of VAT. */
  readonly simplifiedVatEnds: string;
  /** Of the running exercise, or of the work here: what ended before is due only by a deadline of the books. */
  readonly firstDay: string | null;
  readonly managedExternalPeriods: readonly ManagedExternalPeriod[];
  /** "CA3 2026-12-31": the last day to file a form for the period that ends then. */
  readonly dueDates: Readonly<Record<string, string>>;
}

/** What is planned before its period stands in the books. */
const planned = "'{CA3,CA12,2571,2572,LIASSE_RSI,DEPOT_COMPTES}'::text[]";

export const FISCAL_YEAR_SQL = sql<FiscalYear>`
WITH managed_external_periods AS (
  SELECT COALESCE(
    jsonb_agg(
      jsonb_build_object('type', type, 'startDate', start_date::text, 'endDate', end_date::text)
      ORDER BY start_date, end_date
    ),
    '[]'::jsonb
  ) AS items
  FROM period
  WHERE managed_externally
)
SELECT regime_tva AS "regimeTva",
  ARRAY(SELECT DISTINCT form_code FROM rules_on(current_date)) AS forms,
  closing_month AS "closingMonth",
  simplified_vat_ends()::text AS "simplifiedVatEnds",
  (SELECT greatest(work_begins(), min(start_date),
     max(start_date) FILTER (WHERE type = 'EXERCICE' AND start_date <= current_date))::text
   FROM period) AS "firstDay",
  items AS "managedExternalPeriods",
  (SELECT jsonb_object_agg(form || ' ' || last_day, due_date(form, last_day))
   FROM generate_series(0, 35) AS month, unnest(${planned}) AS form,
     LATERAL (SELECT (date_trunc('year', current_date) + make_interval(years => -1, months => month + 1)
       - interval '1 day')::date AS last_day) AS period
   WHERE form IN ('CA3', '2571') OR extract(month FROM last_day) = closing_month) AS "dueDates"
FROM fiscal_settings
CROSS JOIN managed_external_periods
LIMIT 1
`;
