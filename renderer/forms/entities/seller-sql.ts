/*
 * Builds one query on the company: a true column is a detail that its invoices lack, except
 * sells_exempt, which reports a setting.
 */
import {
  formsWithoutShares,
  type SellerGaps,
} from "../../../platform/accounting/records/invoice-mentions";
import { sql } from "../../foundation/sql";

const withoutShares = formsWithoutShares.map((form) => `'${form}'`).join(", ");

interface Seller extends SellerGaps {
  /** No customer would know where to pay. */
  readonly iban: boolean;
  /** Sales without VAT say why by themselves. */
  readonly sells_exempt: boolean;
}

/**
 * A null legal_form makes NOT IN null; coalesce turns that into false, so neither capital nor
 * registration counts as missing.
 */
export const SELLER_GAPS_SQL = sql<Seller>`SELECT
  EXISTS (SELECT FROM fiscal_settings WHERE ventes_exonerees) AS sells_exempt,
  printed_account() IS NULL AS iban,
  coalesce(address->>'street', '') = '' AS address,
  has_shares AND share_capital() IS NULL AS capital,
  has_shares AND coalesce(metadata->'company'->>'registered_in', '') = '' AS registered_in
  FROM company, LATERAL (SELECT coalesce(legal_form NOT IN (${withoutShares}), false) AS has_shares) form`;
