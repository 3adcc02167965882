-- What the books hold of each kind of stock when a day ends, whether the years before are closed or not; and what
-- was bought of it in that exercise, but for packaging and the like, which few keep in stock. Its changes stand on the
-- account that holds most of it. A piece that is written anew leaves out what waits of its own entry.
CREATE FUNCTION stock_held(day date, without text DEFAULT NULL)
RETURNS TABLE (kind text, name text, account text, change text, amount numeric, bought numeric)
LANGUAGE sql STABLE AS $$
  SELECT own.kind, label, coalesce(held.account, usual), own.change, coalesce(held.amount, 0),
    (SELECT coalesce(sum(l.debit - l.credit), 0)
     -- Its own lines first: few of a year's entries buy goods, and OFFSET 0 keeps PostgreSQL from reading them all.
     FROM (
       SELECT * FROM public.journal_entry_line
       WHERE account_code ~>=~ own.purchase AND account_code ~<~ (own.purchase || '~') OFFSET 0) l
     JOIN public.journal_entry_header h ON h.id = l.header_id AND h.decision <> 'REJECTED'
     JOIN public.period p ON p.id = h.exercise_id
     WHERE p.type = 'EXERCICE' AND $1 BETWEEN p.start_date AND p.end_date)
  FROM (VALUES ('31', '310', '6031', '601'), ('32', '322', '6032', '-'), ('33', '335', '713', '-'),
    ('34', '345', '713', '-'), ('35', '355', '713', '-'), ('37', '370', '6037', '607'))
    AS own (kind, usual, change, purchase)
  JOIN public.ref_account ON code = own.kind
  CROSS JOIN LATERAL (
    SELECT sum(one.amount) AS amount, (array_agg(one.account ORDER BY abs(one.amount) DESC, one.account))[1] AS account
    FROM (
      SELECT l.account_code AS account, sum(l.debit - l.credit) AS amount
      -- These operators let a search by first digits use its index.
      FROM public.journal_entry_line l JOIN public.journal_entry_header h ON h.id = l.header_id
      WHERE l.account_code ~>=~ own.kind AND l.account_code ~<~ (own.kind || '~')
        AND h.decision <> 'REJECTED' AND h.entry_date <= $1
        AND (h.source_doc_id = $2 AND h.decision = 'PENDING' AND h.reversal_of_header_id IS NULL) IS NOT TRUE
        AND h.id NOT IN (SELECT public.repeated_balances())
      GROUP BY l.account_code) one) held
$$;
