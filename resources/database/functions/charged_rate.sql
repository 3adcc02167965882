-- The rate of a line on collected VAT that doesn't bear one, as in entries of other programs or written
-- by hand: that at which the entry's income, or a line of it, comes to this tax. A claim given up is the
-- income that it was, and a deposit one to come. Null when none does.
-- Taxes that were rounded ticket by ticket miss their rate by a little.
CREATE FUNCTION charged_rate(header_id text, tax numeric) RETURNS numeric LANGUAGE sql STABLE AS $$
  WITH income AS (
    SELECT credit - debit AS net FROM public.journal_entry_line
    WHERE journal_entry_line.header_id = $1 AND account_code ~ '^(7|654|4191)'
  )
  SELECT rate
  FROM (SELECT net FROM income UNION ALL SELECT sum(net) FROM income) AS base,
    (SELECT code::numeric AS rate FROM public.ref_fiscal_category
      WHERE category_type = 'taux_tva') AS known,
    LATERAL (SELECT abs(net * rate / 100 - $2) AS gap) AS missed
  WHERE rate > 0 AND gap <= 0.01 + abs($2) / 200
  ORDER BY gap, rate DESC LIMIT 1
$$;
