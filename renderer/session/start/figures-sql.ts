/*
 * Builds the query behind the key figures: the sums of an exercise, the bank balance, the first
 * open VAT declaration and the next due date. The chosen exercise feeds the approved lines, which
 * are summed into its figures, while one list of open declarations feeds both the VAT slot and the
 * due slot. The final SELECT starts from a single empty row and left joins these parts, so a
 * missing exercise or declaration leaves nulls in its own columns and the rest still shows.
 */
import { sql } from "../../foundation/sql";

interface CompanyFigures {
  /** In which the exercise ends. */
  readonly year: string | null;
  /** It is closed. */
  readonly is_final: boolean | null;
  /**
   * Credits less debits of the accounts that is_turnover accepts. An exercise without approved
   * lines gives 0; null means that no exercise was found.
   */
  readonly revenue: number | null;
  /**
   * Debits less credits of the accounts that begin with 6, so a credit note lowers it.
   */
  readonly expenses: number | null;
  /**
   * Credits less debits over all accounts in 6 and 7. It differs from revenue less expenses once
   * an account in 7 is no turnover: 0 of sales, 11 800 of expenses and 3 000 of other income give
   * -8 800.
   */
  readonly result: number | null;
  /** Entries that would change them wait to be approved. */
  readonly is_provisional: boolean;
  /**
   * Taken at the current date, so it stays the same whichever exercise is shown.
   */
  readonly bank_balance: number | null;
  /**
   * What remains after paid_before is taken off: 500 payable with 200 paid before gives 300. Null
   * for a correction, and also where no prepared sum exists and the period has no approved entry
   * outside journal AN or has a pending one on a 445 account.
   */
  readonly tva_payable: number | null;
  /**
   * Null when no VAT declaration is open. With tva_period_id it names one declaration, since the
   * same form comes back in other periods.
   */
  readonly tva_form_code: string | null;
  readonly tva_period_id: string | null;
  /** What is left to do for it. */
  readonly tva_step: "PREPARE" | "FILE" | "CORRECT" | null;
  /**
   * The earliest date among open declarations of all types; on a shared day VAT goes first,
   * because false sorts before true in SQL. It may lie in the past.
   */
  readonly next_due_date: string | null;
  /**
   * Read from the same row as next_due_date, so the two belong together.
   */
  readonly next_due_type: "TVA" | "IS" | "LIASSE" | "FORMALITE" | null;
}

/**
 * The last day of the period decides: one that runs from December into January belongs to the
 * exercise that holds its January end.
 */
const around = (periodId: string) =>
  `(SELECT end_date FROM period WHERE id = '${periodId}') BETWEEN start_date AND end_date`;

/**
 * How an exercise goes by its approved entries, what the bank holds, and the first declarations that wait. Who works
 * on a period sees its exercise.
 */
export const companyFiguresSql = (periodId?: string) => sql<CompanyFigures>`
WITH exercises AS (
  SELECT id, start_date, end_date, stage
  FROM period
  WHERE type = 'EXERCICE' AND ${periodId ? around(periodId) : "id = (SELECT exercise_on_show())"}
),
approved_lines AS (
  SELECT e.id AS exercise_id, l.account_code, l.debit, l.credit
  -- Chosen first: one look at all lines is quicker than one for each entry of a year.
  FROM (SELECT * FROM journal_entry_line WHERE account_code >= '6' AND account_code < '8' OFFSET 0) l
  JOIN journal_entry_header h ON h.id = l.header_id
  JOIN exercises e ON h.entry_date BETWEEN e.start_date AND e.end_date
  WHERE h.decision = 'APPROVED'
    -- The entry that closes an exercise brings all its accounts to zero.
    AND (h.source_doc_id = ANY (ARRAY(
      SELECT id FROM document WHERE metadata->>'type_od' = 'cloture_resultat'))) IS NOT TRUE
),
financial_stats AS (
  SELECT e.*, to_char(e.end_date, 'YYYY') AS year,
    COALESCE(SUM(l.credit - l.debit) FILTER (WHERE is_turnover(l.account_code)), 0) AS revenue,
    COALESCE(SUM(l.debit - l.credit) FILTER (WHERE l.account_code LIKE '6%'), 0) AS expenses,
    COALESCE(SUM(l.credit - l.debit) FILTER (WHERE l.account_code ~ '^[67]'), 0) AS result
  FROM exercises e
  LEFT JOIN approved_lines l ON l.exercise_id = e.id
  GROUP BY e.id, e.start_date, e.end_date, e.stage
),
open_declarations AS (
  SELECT *
  FROM v_declaration_dashboard
  WHERE CASE obligation_status
      WHEN 'EXEMPT' THEN false
      WHEN 'FILED' THEN (period_id, form_code) IN (SELECT period_id, form_code FROM v_return_to_correct)
      ELSE submitted_at IS NULL END
    -- What somebody else may have filed is asked about: nobody is late with it yet. What is still to come is due all the same.
    AND (due_date >= CURRENT_DATE OR period_id IN (SELECT id FROM period
      WHERE stage = 'closed' OR NOT (is_unclaimed(period) OR was_due_before_company(period))))
),
tva_slot AS (
  -- A correction tells the whole sum again; until it is prepared, the filed one is paid and done.
  SELECT period_id, form_code, step, CASE WHEN step <> 'CORRECT' THEN
    COALESCE(CASE WHEN step = 'FILE' THEN payable END,
    -- Before its first paper, and while entries of its days wait to be approved, nobody knows it: 0 would be a promise.
    CASE WHEN EXISTS (
      SELECT FROM period p
      JOIN journal_entry_header h ON h.entry_date BETWEEN p.start_date AND p.end_date
      WHERE p.id = next.period_id AND h.decision = 'APPROVED' AND h.journal_code <> 'AN'
    ) AND NOT EXISTS (
      SELECT FROM period p
      JOIN journal_entry_header h ON h.entry_date BETWEEN p.start_date AND p.end_date
      JOIN journal_entry_line l ON l.header_id = h.id
      WHERE p.id = next.period_id AND h.decision = 'PENDING' AND l.account_code LIKE '445%'
    ) THEN form_payable_amount(period_id, form_code) END) - paid_before(period_id, form_code) END AS payable
  FROM (SELECT *, CASE WHEN declaration_state = 'PREPARED' THEN 'FILE'
          WHEN submitted_at IS NULL THEN 'PREPARE' ELSE 'CORRECT' END AS step
        FROM open_declarations WHERE form_type = 'TVA'
        ORDER BY due_date NULLS LAST LIMIT 1) next
),
due_slot AS (
  SELECT due_date, form_type FROM open_declarations
  WHERE due_date IS NOT NULL ORDER BY due_date, form_type <> 'TVA' LIMIT 1
)
SELECT f.year, f.stage = 'closed' AS is_final, f.revenue, f.expenses, f.result, EXISTS (
    SELECT FROM journal_entry_header h
    JOIN journal_entry_line l ON l.header_id = h.id
    WHERE h.entry_date BETWEEN f.start_date AND f.end_date
      AND h.decision = 'PENDING' AND l.account_code >= '6' AND l.account_code < '8'
  ) AS is_provisional, bank_balance(CURRENT_DATE), t.payable AS tva_payable, t.form_code AS tva_form_code,
  t.period_id AS tva_period_id,
  t.step AS tva_step,
  d.due_date AS next_due_date, d.form_type AS next_due_type
FROM (SELECT) one_row
LEFT JOIN financial_stats f ON true
LEFT JOIN tva_slot t ON true
LEFT JOIN due_slot d ON true
`;
