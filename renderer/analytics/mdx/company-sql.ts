import { sql } from "../../foundation/sql";

/** Whose report it is. */
export const REPORT_COMPANY_SQL = sql<{
  readonly name: string | null;
  readonly siren: string | null;
}>`SELECT name, siren FROM company LIMIT 1`;
