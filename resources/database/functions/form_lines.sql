-- Approved lines that count for the forms of a period, debit positive: what each adds to the
-- movement of the period, to what it began with and to its end. Left out: the entry that closes the
-- result, else every income statement would read zero, and an entry with the one that takes it back,
-- which is no credit note. Of the VAT accounts the movement lacks the entries that settle VAT and
-- what was brought forward, but for balances taken over within a quarter or a year that is declared at
-- once: those of a closing repeat what the books hold. Without balances only the period itself is read, which
-- most forms of VAT need for a month.
CREATE FUNCTION form_lines(period_id text, with_balances boolean, accounts text[] DEFAULT '{%}')
RETURNS TABLE (header_id text, account_code text, third_party_id text, bank_account_id text,
  movement numeric, opening numeric, balance numeric, fiscal_metadata jsonb)
LANGUAGE sql STABLE AS $$
  WITH taken_back AS MATERIALIZED (
    SELECT ARRAY[reversal.id, original.id] AS both_ids
    FROM public.period p
    JOIN public.journal_entry_header reversal ON reversal.reversal_of_header_id IS NOT NULL
      AND reversal.decision = 'APPROVED' AND reversal.entry_date BETWEEN p.start_date AND p.end_date
    JOIN public.journal_entry_header original ON original.id = reversal.reversal_of_header_id
      AND original.entry_date BETWEEN p.start_date AND p.end_date
    WHERE p.id = $1 AND NOT EXISTS (
      SELECT FROM public.journal_entry_header again
      WHERE again.reversal_of_header_id = reversal.id AND again.decision = 'APPROVED')
  )
  SELECT h.id, l.account_code, l.third_party_id, l.bank_account_id,
    CASE
      WHEN h.entry_date < p.start_date THEN 0
      WHEN l.account_code LIKE '445%' AND CASE
        WHEN brought_forward THEN NOT (
          h.entry_date > p.start_date AND l.account_code ~ '^445([27]|6[26])'
          AND h.id NOT IN (SELECT public.repeated_balances()) AND CASE p.type
            WHEN 'TVA' THEN p.end_date > p.start_date + 31
            WHEN 'EXERCICE' THEN EXISTS (SELECT FROM public.period vat
              WHERE vat.type = 'TVA' AND vat.start_date = p.start_date AND vat.end_date = p.end_date)
            ELSE false END)
        ELSE d.metadata ? 'settles' OR EXISTS (
          SELECT FROM public.journal_entry_line settled
          WHERE settled.header_id = h.id
            AND (settled.account_code LIKE '44551%' OR settled.account_code LIKE '44567%'))
        END THEN 0
      ELSE l.debit - l.credit
    END,
    CASE WHEN h.entry_date < p.start_date OR brought_forward THEN l.debit - l.credit ELSE 0 END,
    -- The entry that a return was settled by comes after it, though it has the same day.
    CASE WHEN d.metadata ->> 'settles' = p.id THEN 0 ELSE l.debit - l.credit END, l.fiscal_metadata
  FROM public.period p
  LEFT JOIN public.period exercise ON exercise.type = 'EXERCICE'
    AND p.end_date BETWEEN exercise.start_date AND exercise.end_date
  JOIN public.journal_entry_header h ON h.decision = 'APPROVED'
    AND h.entry_date <= p.end_date
    AND h.entry_date >= CASE WHEN with_balances THEN least(exercise.start_date, p.start_date)
      ELSE p.start_date END
  LEFT JOIN public.document d ON d.id = h.source_doc_id
  CROSS JOIN LATERAL (
    SELECT h.journal_code = 'AN' OR coalesce(d.nature = 'OPENING_BALANCES', false) AS brought_forward
  ) AS place
  JOIN public.journal_entry_line l ON l.header_id = h.id AND l.account_code LIKE ANY (accounts)
  WHERE p.id = $1 AND d.metadata ->> 'type_od' IS DISTINCT FROM 'cloture_resultat'
    AND h.id <> ALL (ARRAY(SELECT unnest(taken_back.both_ids) FROM taken_back))
$$;
