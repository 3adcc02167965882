import { sql } from "../foundation/sql";

/** Where equipment belongs by the category of its bill. */
export const assetAccountSql = (id: string) => sql<{
  readonly account_code: string;
}>`SELECT account_code
  FROM document JOIN ref_fiscal_category ON code = document.metadata->>'accounting_category'
  WHERE document.id = '${id}' AND category_type = 'accounting_category' AND account_code ~ '^2'`;
