import { isRecord } from "../../../foundation/values";

/** A period whose books somebody else keeps: what falls into it is not the company's to file here. */
interface ManagedExternalPeriod {
  /** "EXERCICE", or the kind of declaration that it is for. */
  readonly type: string;
  readonly startDate: string;
  readonly endDate: string;
}

/** What decides which declarations a company files, and when. */
export interface FiscalYear {
  readonly regimeTva: string;
  readonly regimeImposition: string;
  /** 1 to 12. */
  readonly closingMonth: number;
  readonly managedExternalPeriods: readonly ManagedExternalPeriod[];
}

export const FISCAL_YEAR_SQL = `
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
SELECT regime_tva, regime_imposition, closing_month, items AS managed_external_periods
FROM fiscal_settings
CROSS JOIN managed_external_periods
LIMIT 1
`;

function readPeriod(value: unknown): ManagedExternalPeriod[] {
  if (!isRecord(value)) return [];
  const { type, startDate, endDate } = value;
  const isWhole = [type, startDate, endDate].every((text) => typeof text === "string" && text);
  return isWhole
    ? [{ type: String(type), startDate: String(startDate), endDate: String(endDate) }]
    : [];
}

export function readFiscalYear(row: unknown): FiscalYear | undefined {
  if (!isRecord(row)) return undefined;
  const periods = row.managed_external_periods;
  return {
    regimeTva: String(row.regime_tva ?? "MENSUEL"),
    regimeImposition: String(row.regime_imposition ?? "IS"),
    closingMonth: Number(row.closing_month) || 12,
    managedExternalPeriods: Array.isArray(periods) ? periods.flatMap(readPeriod) : [],
  };
}
