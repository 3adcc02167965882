-- What was paid in a year on its VAT, by account (44551, 44581): also before the books began, when that was within
-- the year. Balances of its first day hold payments and debts of the year before: these debts are paid first.
-- "before" leaves out what was paid from that day on, but for balances that were brought along.
CREATE FUNCTION vat_payments(period_id text, before date DEFAULT 'infinity')
RETURNS TABLE (account text, amount numeric) LANGUAGE sql STABLE AS $$
  WITH line AS (
    SELECT rtrim(l.account_code, '0') AS account, l.balance AS amount, l.account_code ~ '^445(51|81)' AS is_payment,
      l.opening <> 0 AND h.entry_date <= p.start_date AS is_former,
      d.metadata ? 'settles' OR bool_or(l.opening = 0 AND l.account_code !~ '^445(51|81)') OVER (PARTITION BY h.id)
        AS settles
    FROM public.period p CROSS JOIN public.form_lines($1, true) AS l
    JOIN public.journal_entry_header h ON h.id = l.header_id
    LEFT JOIN public.document d ON d.id = h.source_doc_id
    WHERE p.id = $1 AND l.account_code ~ '^445(2|51|6[26]|7|81)'
      AND (l.opening <> 0 OR h.entry_date < $2)
  )
  SELECT account, sum(amount) FROM (
    SELECT account, amount FROM line WHERE is_payment AND NOT is_former AND settles IS NOT TRUE
    UNION ALL SELECT '44551', least(sum(amount), 0) FROM line WHERE is_former
  ) AS paid
  GROUP BY account HAVING sum(amount) > 0
$$;
