-- The last return before a period, in whichever of these forms it was or has to be filed. "is_filed":
-- nothing of it is missing or to be corrected. None when neither a return nor the books tell of it. An
-- instalment of VAT rests on the last one that is due two months before it.
CREATE FUNCTION last_return(period_id text, form_codes text[], for_instalment boolean DEFAULT false)
RETURNS TABLE (period_id text, form_code text, is_filed boolean)
LANGUAGE sql STABLE AS $$
  WITH last AS (
    SELECT former.*, form.code AS form_code,
      coalesce(newest.state IN ('SUBMITTED', 'RECTIFIED'), false) AS is_filed
    FROM public.period target
    JOIN public.period former ON former.end_date < CASE WHEN for_instalment THEN (
      SELECT date_trunc('month', public.compute_due_date('3514', $1)) - interval '4 months')
      ELSE target.end_date END
    CROSS JOIN unnest($2) AS form (code)
    LEFT JOIN LATERAL (
      SELECT state FROM public.fiscal_declaration d
      WHERE d.period_id = former.id AND payload_json ? form.code AND state <> 'ARCHIVED'
      ORDER BY created_at DESC, id DESC LIMIT 1) AS newest ON true
    WHERE target.id = $1 AND (newest.state IS NOT NULL OR EXISTS (
      SELECT FROM public.fiscal_obligation o JOIN public.ref_fiscal_form asked ON asked.code = o.form_code
      WHERE o.period_id = former.id
        AND (asked.code = form.code OR asked.metadata -> 'members' ? form.code)))
    ORDER BY former.end_date DESC, is_filed DESC, form.code LIMIT 1
  )
  SELECT id, form_code, is_filed FROM last
  WHERE is_filed OR end_date > public.books_begin() AND NOT managed_externally AND EXISTS (
    SELECT FROM public.period exercise JOIN public.journal_entry_header h ON h.exercise_id = exercise.id
    WHERE exercise.type = 'EXERCICE' AND NOT exercise.managed_externally AND h.decision = 'APPROVED'
      AND last.end_date BETWEEN exercise.start_date AND exercise.end_date
  ) AND NOT (type = 'TVA' AND EXISTS (
    -- Another program settled this VAT: its return was made there, and the accounts hold what is left.
    SELECT FROM public.journal_entry_line settled
    JOIN public.journal_entry_header h ON h.id = settled.header_id
    WHERE (settled.account_code LIKE '44551%' OR settled.account_code LIKE '44567%')
      AND h.source_doc_id IS NULL AND h.journal_code <> 'AN' AND h.entry_date >= start_date
      AND EXISTS (SELECT FROM public.journal_entry_line declared
        WHERE declared.header_id = h.id AND declared.account_code ~ '^445(2|6[26]|7)')
  ))
$$;
