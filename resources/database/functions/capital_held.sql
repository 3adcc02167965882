-- What the books hold of the capital on a day, approved or not: subscribed (101), of that neither called nor paid
-- (109), called and not paid (4562), and what was paid in and isn't passed to it yet (4561).
CREATE FUNCTION capital_held(day date DEFAULT 'infinity')
RETURNS TABLE (subscribed numeric, uncalled numeric, called numeric, waiting numeric) LANGUAGE sql STABLE AS $$
  SELECT coalesce(sum(credit - debit) FILTER (WHERE account_code LIKE '101%'), 0),
    coalesce(sum(debit - credit) FILTER (WHERE account_code LIKE '109%'), 0),
    coalesce(sum(debit - credit) FILTER (WHERE account_code LIKE '4562%'), 0),
    coalesce(sum(credit - debit) FILTER (WHERE account_code LIKE '4561%'), 0)
  FROM public.journal_entry_line JOIN public.journal_entry_header header ON header.id = header_id
  WHERE (account_code LIKE '101%' OR account_code LIKE '109%' OR account_code LIKE '456%')
    AND decision <> 'REJECTED' AND entry_date <= day
    AND header_id NOT IN (SELECT public.repeated_balances())
$$;
