import type { Reader } from "../core/database";
import { isReversed } from "../core/reversed";
import { isToldOwedByCustomer, isToldSecondHand } from "../qualification/untaxed-sales";

/** Where a return of VAT tells how much of it is deducted, in percent. */
export const shareCells: Readonly<Record<string, string | undefined>> = { CA3: "22A", CA12: "25A" };

/**
 * In SQL, of the `document` and the `file` of a sale without VAT: its seller deducts all of his, since its customer owes
 * it, or since second-hand goods brought no margin.
 */
const isTaxable = `(extract_json->>'reverse_charge' = 'true' OR extract_json::text ~* 'autoliquid'
  OR extract_json->>'accounting_category' = 'travaux' OR extract_json #>> '{receiver,country_code}' <> 'FR'
  OR ${isToldOwedByCustomer} OR ${isToldSecondHand})`;

/** In SQL, of a line. */
const isUntaxedSale = `account_code ~ '^(70|75[12])'
  AND fiscal_metadata->>'type_operation_tva' = 'autres_non_imposables'`;

/**
 * Whoever sells with VAT and without deducts a part of it, which he tells once a year. Invoices without any VAT
 * count, and a flat's rent beside a shop's on one paper of their manager, but no tourist tax on an invoice that bears
 * some, nor what is still asked about since a franchise.
 */
export async function asksVatShare(tx: Reader, periodId: string, code: string): Promise<boolean> {
  const asked = await tx.first(
    `WITH asked AS (
       SELECT first, end_date AS last
       FROM period CROSS JOIN LATERAL (SELECT date_trunc('year', end_date)::date AS first) AS year
       -- Most companies sell nothing without VAT, and are spared the look at all their sales.
       WHERE id = $1 AND EXISTS (
         SELECT FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
         WHERE entry_date BETWEEN first AND end_date AND ${isUntaxedSale})
     ), sold AS (
       SELECT header_id, account_code, fiscal_metadata->>'type_operation_tva' AS operation,
         ${isUntaxedSale} AS is_untaxed, ${isTaxable} IS TRUE AS is_taxable
       FROM asked JOIN journal_entry_header header ON entry_date BETWEEN first AND last
       JOIN journal_entry_line ON header_id = header.id AND credit > 0
       LEFT JOIN document ON document.id = source_doc_id
       LEFT JOIN source_file file ON file.id = source_file_id
       WHERE decision = 'APPROVED' AND charges_vat(entry_date) AND NOT ${isReversed("header.id")}
         AND (blocking_reasons @> '[{"code": "booked_in_franchise"}]') IS NOT TRUE
     )
     SELECT 1 WHERE EXISTS (
         SELECT FROM sold WHERE account_code ~ '^4457[^8]' AND operation IS NULL)
       AND EXISTS (
         SELECT FROM sold WHERE is_untaxed AND NOT is_taxable AND (account_code LIKE '752%' OR NOT EXISTS (
             SELECT FROM journal_entry_line taxed
             WHERE taxed.header_id = sold.header_id AND taxed.account_code LIKE '445%')))
       AND NOT EXISTS (
         SELECT FROM asked, fiscal_input JOIN period told ON told.id = period_id
         WHERE form_code = $2 AND cell_ref = $3 AND amount IS NOT NULL AND end_date BETWEEN first AND last)`,
    [periodId, code, shareCells[code]],
  );
  return asked !== undefined;
}
