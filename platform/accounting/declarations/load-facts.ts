import type { Reader } from "../core/database";
import type { FormCell } from "./cells";
import type { Filing } from "./filing";
import type { ReturnFacts } from "./remarks";

export async function loadFacts(
  tx: Reader,
  { period_id, code, end_date, members }: Filing,
  cells: readonly FormCell[],
): Promise<ReturnFacts> {
  const known = await tx.first<
    Pick<ReturnFacts, "history_unknown" | "reduced_rate_told" | "foreign_goods" | "vat_in_books">
  >(
    `SELECT
       NOT EXISTS (SELECT 1 FROM fiscal_declaration earlier JOIN period ON period.id = period_id
           WHERE form_code = $2 AND submitted_at IS NOT NULL AND end_date < $3)
         AND coalesce((SELECT creation_date FROM company) <
           (SELECT min(start_date) FROM period WHERE type = 'EXERCICE'), true) AS history_unknown,
       coalesce((SELECT metadata ? 'reduced_rate' FROM fiscal_settings), false)
         AS reduced_rate_told,
       coalesce(bool_or(fiscal_metadata ->> 'type_operation_tva'
         IN ('acquisition_intracom', 'importation')), false) AS foreign_goods,
       coalesce(-sum(movement) FILTER (
         WHERE account_code ~ '^445[267]' AND account_code !~ '^445(67|68|78)'), 0) AS vat_in_books
     FROM form_lines($1, false)`,
    [period_id, code, end_date],
  );
  return {
    form_code: code,
    cells,
    end_date,
    history_unknown: known?.history_unknown ?? true,
    reduced_rate_told: known?.reduced_rate_told ?? false,
    foreign_goods: known?.foreign_goods ?? false,
    vat_in_books: known?.vat_in_books ?? 0,
    unplaced_accounts: code.startsWith("LIASSE")
      ? await unplacedAccounts(tx, period_id, members)
      : [],
  };
}

/** True for an account that no line of the balance sheet or of the result counts, of the forms in $1. */
export const isUnplaced = `NOT EXISTS (
  SELECT 1 FROM ref_fiscal_form_cell cell
  WHERE form_code = ANY ($1) AND form_code ~ '^(2033[AB]|205[0-3])$'
    AND EXISTS (SELECT 1 FROM jsonb_array_elements_text(rule->'prefixes') AS prefix
                WHERE account_code LIKE prefix || '%')
    AND NOT EXISTS (SELECT 1 FROM jsonb_array_elements_text(rule->'except') AS prefix
                    WHERE account_code LIKE prefix || '%'))`;

/** With a balance, they are missing from the return: books of other programs know more accounts. */
async function unplacedAccounts(
  tx: Reader,
  periodId: string,
  forms: readonly string[],
): Promise<string[]> {
  const found = await tx.all<{ account_code: string }>(
    `SELECT account_code FROM form_lines($2, true)
     WHERE account_code ~ '^[1-7]' AND ${isUnplaced}
     GROUP BY account_code HAVING sum(balance) <> 0 ORDER BY account_code`,
    [forms, periodId],
  );
  return found.map(({ account_code }) => account_code);
}
