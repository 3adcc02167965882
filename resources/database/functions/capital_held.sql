-- What the books hold of the capital on a day, approved or not: subscribed (101), of that neither called nor paid
-- (109), called and not paid (4562), and what was paid in and isn't passed to it yet (4561). "unpaid" is what partners owe
-- of the whole: while payments wait, the statutes alone tell how much that is.
CREATE FUNCTION capital_held(day date DEFAULT 'infinity')
RETURNS TABLE (subscribed numeric, uncalled numeric, called numeric, waiting numeric, unpaid numeric) LANGUAGE sql STABLE AS $$
  SELECT *, uncalled + called + CASE WHEN waiting > 0 THEN greatest(
    coalesce((SELECT capital FROM public.company), 0) - subscribed - waiting, 0) ELSE 0 END
  FROM (
    SELECT coalesce(sum(credit - debit) FILTER (WHERE account_code LIKE '101%'), 0) AS subscribed,
      coalesce(sum(debit - credit) FILTER (WHERE account_code LIKE '109%'), 0) AS uncalled,
      coalesce(sum(debit - credit) FILTER (WHERE account_code LIKE '4562%'), 0) AS called,
      coalesce(sum(credit - debit) FILTER (WHERE account_code LIKE '4561%'), 0) AS waiting
    FROM public.journal_entry_line JOIN public.journal_entry_header header ON header.id = header_id
    WHERE (account_code LIKE '101%' OR account_code LIKE '109%' OR account_code LIKE '456%')
      AND decision <> 'REJECTED' AND entry_date <= day
      AND header_id NOT IN (SELECT public.repeated_balances())) AS held
$$;
