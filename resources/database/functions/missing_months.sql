-- Whole months that the books of an exercise lack, a row each. Somebody else kept them and they weren't brought
-- along; or they lie before the first statement of an account, which opens with money that the books don't know.
-- An exercise whose annual return was filed lacks nothing any more, and a micro business has no balance sheet.
CREATE FUNCTION missing_months()
RETURNS TABLE (exercise_id text, first_day date, last_day date, bank_account_id text)
LANGUAGE sql STABLE AS $$
  WITH begun AS MATERIALIZED (
    SELECT public.work_begins() AS work,
      (date_trunc('month', public.movements_begin() - 1) + interval '1 month')::date AS movements
  ), month AS MATERIALIZED (
    SELECT exercise.id, greatest(day::date, start_date) AS first_day,
      (day + interval '1 month')::date - 1 AS last_day
    FROM begun CROSS JOIN public.period exercise
    CROSS JOIN generate_series(date_trunc('month', start_date), least(end_date, current_date), '1 month') AS day
    WHERE type = 'EXERCICE' AND stage = 'open' AND NOT managed_externally AND end_date >= work
      AND day >= movements AND day + interval '1 month' <= current_date
      AND (SELECT regime_fiscal FROM public.settings_on(end_date)) IS DISTINCT FROM 'MICRO'
      AND NOT EXISTS (
        SELECT FROM public.fiscal_declaration JOIN public.ref_fiscal_form form ON form.code = form_code
        WHERE period_id = exercise.id AND form_type = 'LIASSE' AND submitted_at IS NOT NULL)
  ), unbooked AS MATERIALIZED (
    SELECT id, first_day, last_day FROM month
    WHERE coalesce((
        SELECT managed_externally OR end_date - start_date > 100 AND month.last_day <@ public.kept_elsewhere()
        FROM public.period vat
        WHERE vat.type = 'TVA' AND month.last_day BETWEEN start_date AND end_date
        ORDER BY managed_externally DESC LIMIT 1), month.last_day <@ public.kept_elsewhere())
      AND NOT EXISTS (
        SELECT FROM public.journal_entry_header
        WHERE entry_date BETWEEN month.first_day AND month.last_day
          AND journal_code <> 'AN' AND decision <> 'REJECTED')
  ), told AS MATERIALIZED (
    SELECT min(day) AS first, max(day) AS last
    FROM public.v_printed_balance JOIN public.document statement ON statement.id = document_id
    WHERE public.counts(statement) GROUP BY document_id
  ), opening AS MATERIALIZED (
    -- A savings account may move after months that its first statement tells all the same. Balances are often
    -- those of the last days of the month before.
    SELECT account.id, date_trunc('month', least(first.day,
        (SELECT min(balance.day) + 5 FROM public.v_printed_balance balance WHERE document_id = first.id))) AS month,
      public.opens_unknown(account, first.id, first.day) AS is_unknown
    FROM public.bank_account account
    CROSS JOIN LATERAL (
      SELECT statement.id, value_date AS day
      FROM public.bank_transaction t JOIN public.document statement ON statement.id = t.document_id
      WHERE t.bank_account_id = account.id AND public.counts(statement)
      ORDER BY value_date LIMIT 1) AS first
    -- What the books held on that day is added up only where months lie before it.
    WHERE (is_active OR off_since > first.day) AND date_trunc('month', first.day) > (SELECT min(last_day) FROM month)
  ), elsewhere AS MATERIALIZED (
    -- Nothing moved in a quiet month: the statement that covers it tells so, or the first one after it, which
    -- opens with what the books hold. Few companies have to look for one.
    SELECT id, first_day, last_day FROM unbooked
    WHERE NOT EXISTS (SELECT FROM told WHERE first < first_day + 5 AND last > last_day - 5)
      AND NOT EXISTS (SELECT FROM opening WHERE opening.month > last_day AND NOT is_unknown)
  ), untold AS (
    -- Balances from amid an exercise that hold its result in one sum tell neither its sales nor its costs.
    SELECT exercise.id, greatest(day::date, exercise.start_date) AS first_day,
      (day + interval '1 month')::date - 1 AS last_day
    FROM public.document balances
    JOIN public.journal_entry_header header ON source_doc_id = balances.id AND decision <> 'REJECTED'
    JOIN public.period exercise ON type = 'EXERCICE' AND exercise.stage = 'open' AND NOT managed_externally
      AND doc_date > start_date AND doc_date <= end_date
    CROSS JOIN generate_series(date_trunc('month', start_date), doc_date - 1, '1 month') AS day
    WHERE nature = 'OPENING_BALANCES' AND public.counts(balances)
      AND EXISTS (SELECT FROM public.journal_entry_line WHERE header_id = header.id AND account_code LIKE '12%')
      AND NOT EXISTS (SELECT FROM public.journal_entry_line WHERE header_id = header.id AND account_code ~ '^[67]')
      AND (SELECT regime_fiscal FROM public.settings_on(end_date)) IS DISTINCT FROM 'MICRO'
  )
  SELECT id, first_day, last_day, NULL FROM elsewhere
  UNION ALL
  SELECT id, first_day, last_day, NULL FROM untold WHERE id NOT IN (SELECT id FROM elsewhere)
  UNION ALL
  SELECT month.id, first_day, last_day, opening.id
  FROM opening JOIN month ON month.last_day < opening.month
  WHERE is_unknown AND month.id NOT IN (SELECT id FROM elsewhere)
$$;
