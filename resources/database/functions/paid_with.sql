-- What the books show as paid with versions of a return until a day, less what was given back: payments of
-- what one of them asked for, or asked for beyond the one before it. Where another return asked for the same
-- sum, a payment belongs to the one that was due nearer to its day.
CREATE FUNCTION paid_with(versions text[], until date) RETURNS numeric LANGUAGE sql STABLE AS $$
  WITH asked AS (
    SELECT DISTINCT filed.period_id, filed.form_code, form_type, due_date, sum,
      CASE filed.form_code WHEN '3514' THEN start_date ELSE end_date + least(prep_offset_days, 0) END
        AS first_day
    FROM public.fiscal_declaration filed
    JOIN public.ref_fiscal_form form ON form.code = filed.form_code
    JOIN public.period ON period.id = filed.period_id
    LEFT JOIN public.fiscal_obligation due
      ON due.period_id = filed.period_id AND due.form_code = filed.form_code
    LEFT JOIN public.fiscal_declaration former ON former.id = filed.replaces_id
    CROSS JOIN unnest(ARRAY[
      filed.payment_amount, filed.payable, filed.payable - former.payable]) AS sum
    WHERE filed.id = ANY ($1) AND sum <> 0
  )
  SELECT coalesce(sum(paid), 0)
  FROM public.journal_entry_header h
  JOIN public.journal_entry_line l ON l.header_id = h.id
  CROSS JOIN LATERAL (SELECT l.debit - l.credit AS paid) AS payment
  WHERE (l.account_code LIKE '444%' OR l.account_code LIKE '44551%' OR l.account_code LIKE '44583%')
    AND h.decision <> 'REJECTED' AND journal_code <> 'AN' AND entry_date <= $2
    AND h.reversal_of_header_id IS NULL AND NOT EXISTS (
      SELECT FROM public.journal_entry_header reversal WHERE reversal.reversal_of_header_id = h.id)
    -- Entries that settle a return, or book its tax, move no money.
    AND EXISTS (SELECT FROM public.journal_entry_line money
      WHERE money.header_id = h.id AND money.account_code ~ '^(5|455)')
    AND EXISTS (
      SELECT FROM asked
      WHERE abs(paid - sum) < 1 AND entry_date > first_day
        AND (form_type = 'IS') = (l.account_code LIKE '444%')
        AND NOT EXISTS (
          SELECT FROM public.fiscal_declaration other
          JOIN public.ref_fiscal_form form ON form.code = other.form_code
          JOIN public.fiscal_obligation due
            ON due.period_id = other.period_id AND due.form_code = other.form_code
          WHERE form.form_type = asked.form_type AND abs(paid - other.payable) < 1
            AND (other.period_id, other.form_code) <> (asked.period_id, asked.form_code)
            AND abs(due.due_date - entry_date) < abs(asked.due_date - entry_date)))
$$;
