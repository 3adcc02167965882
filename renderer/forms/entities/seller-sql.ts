import { sql } from "../../foundation/sql";
import { FORMS_WITHOUT_SHARES } from "../company-search/identity";

/** What the law wants on an invoice of a company, and its record lacks. */
export interface SellerGaps {
  readonly address: boolean;
  readonly capital: boolean;
  readonly registered_in: boolean;
}

const withoutShares = FORMS_WITHOUT_SHARES.map((form) => `'${form}'`).join(", ");

export const SELLER_GAPS_SQL = sql<SellerGaps>`SELECT
  coalesce(address->>'street', '') = '' AS address,
  has_shares AND share_capital() IS NULL AS capital,
  has_shares AND coalesce(metadata->'company'->>'registered_in', '') = '' AS registered_in
  FROM company, LATERAL (SELECT coalesce(legal_form NOT IN (${withoutShares}), false) AS has_shares) form`;
