-- What the accounts with these first digits held when a period began, debits counting up, whether the
-- years before are closed or not. An entry that settles a return belongs to the period of that return,
-- whenever it is booked and approved.
CREATE FUNCTION balance_before(period_id text, account text) RETURNS numeric
LANGUAGE sql STABLE AS $$
  SELECT coalesce(sum(l.debit - l.credit), 0)
  FROM public.period p
  -- These operators let a search by first digits use its index.
  JOIN public.journal_entry_line l ON l.account_code ~>=~ $2 AND l.account_code ~<~ ($2 || '~')
  JOIN public.journal_entry_header h ON h.id = l.header_id
  LEFT JOIN public.document d ON d.id = h.source_doc_id
  LEFT JOIN public.period settled ON settled.id = d.metadata ->> 'settles'
  WHERE p.id = $1 AND (h.decision = 'APPROVED' OR h.decision = 'PENDING' AND settled.id IS NOT NULL)
    AND (coalesce(settled.end_date, h.entry_date) < p.start_date OR h.entry_date <= p.end_date
      AND (h.journal_code = 'AN' OR d.nature = 'OPENING_BALANCES')
      -- Balances that others replaced: their reversal is no opening entry.
      AND d.stage IS DISTINCT FROM 'reversed')
    AND h.id NOT IN (SELECT public.repeated_balances())
$$;
