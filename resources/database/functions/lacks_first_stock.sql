-- Whether an exercise that buys goods lacks those it began with: the micro regime before it counted none, or the
-- balances that the books began with name none. Whoever told that there were none was asked.
CREATE FUNCTION lacks_first_stock(exercise period) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT CASE
    WHEN NOT public.is_taxed_on_accruals((exercise).end_date) OR (exercise).managed_externally THEN false
    WHEN (SELECT regime_fiscal = 'MICRO' FROM public.settings_on((exercise).start_date - 1))
      OR public.books_begin() = (exercise).start_date AND EXISTS (
        SELECT FROM public.journal_entry_header
        WHERE exercise_id = (exercise).id AND journal_code = 'AN' AND decision <> 'REJECTED')
    THEN (SELECT sum(bought) > 0 AND bool_and(amount = 0) FROM public.stock_held((exercise).start_date))
      AND NOT EXISTS (SELECT FROM (
        SELECT sum((one ->> 'montant')::numeric) AS told
        FROM jsonb_array_elements((exercise).metadata #> '{counted,stock_depart}') AS one) AS first
        WHERE told = 0)
    ELSE false END
  -- The company was there before.
  WHERE (SELECT creation_date < (exercise).start_date FROM public.company)
$$;
