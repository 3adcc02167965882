-- The last instalment of corporate tax on an exercise that closes in February, May, August or
-- November: it is due on the 15th of the month after, and counts for the tax all the same.
CREATE FUNCTION late_instalment(period_id text) RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT coalesce(sum(line.debit), 0)
  FROM public.period p
  JOIN public.journal_entry_header header ON decision = 'APPROVED' AND journal_code <> 'AN'
    AND entry_date > p.end_date
    AND entry_date < date_trunc('month', p.end_date) + interval '2 months'
  JOIN public.journal_entry_line line ON line.header_id = header.id AND account_code LIKE '444%'
  WHERE p.id = $1 AND extract(month FROM p.end_date)::integer % 3 = 2
$$;
