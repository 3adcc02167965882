-- What is still to be booked of this part of an equipment's plan. Balances and entries that were brought along tell
-- on 6811 what it had lost until their day; without 6811 they hold nothing of their year.
CREATE FUNCTION depreciation_left(part depreciation_schedule) RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT CASE
    WHEN part.posted_header_id IS NOT NULL OR part.period_end < public.books_begin() THEN 0
    WHEN told.day IS NULL THEN part.amount
    -- A plan of the 30th alone has no days in months of thirty.
    ELSE coalesce(round(part.amount * (month[3] - month[2]) / nullif(month[3] - month[1], 0), 2), 0) END
  FROM (
    SELECT max(CASE journal_code WHEN 'AN' THEN entry_date ELSE entry_date + 1 END) AS day
    FROM public.journal_entry_line JOIN public.standing_entries() h ON h.id = header_id
    LEFT JOIN public.document d ON d.id = source_doc_id
    WHERE account_code LIKE '6811%' AND entry_date BETWEEN part.period_start AND part.period_end
      AND decision = 'APPROVED' AND source_txn_id IS NULL
      AND (source_doc_id IS NULL OR nature = 'OPENING_BALANCES')
  ) told
  CROSS JOIN LATERAL (
    -- Months of thirty days, as in the plan.
    SELECT array_agg(12 * extract(year FROM day) + extract(month FROM day)
      + (least(extract(day FROM day), 30) - 1) / 30 ORDER BY place) AS month
    FROM unnest(ARRAY[part.period_start, told.day, part.period_end + 1]) WITH ORDINALITY AS one (day, place)
  ) counted
$$;
