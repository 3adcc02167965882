-- Approved lines that count for the forms of a period, with what each adds to the movement of the
-- period and to the balance at its end, debit positive. Left out: the entry that closes the
-- result, else every income statement would read zero, and for the VAT accounts of a period the
-- entries that settle VAT and the balances brought forward. Without balances only the period itself
-- is read, which most forms of VAT need for a month.
CREATE FUNCTION form_lines(period_id text, with_balances boolean)
RETURNS TABLE (account_code text, third_party_id text, movement numeric, balance numeric,
  fiscal_metadata jsonb)
LANGUAGE sql STABLE AS $$
  SELECT l.account_code, l.third_party_id,
    CASE
      WHEN h.entry_date < p.start_date THEN 0
      WHEN l.account_code LIKE '445%' AND (
        h.journal_code = 'AN' OR d.nature = 'OPENING_BALANCES' OR EXISTS (
          SELECT FROM public.journal_entry_line settled
          WHERE settled.header_id = h.id AND settled.account_code ~ '^(44551|44567)')
      ) THEN 0
      ELSE l.debit - l.credit
    END,
    l.debit - l.credit, l.fiscal_metadata
  FROM public.period p
  LEFT JOIN public.period exercise ON exercise.type = 'EXERCICE'
    AND p.end_date BETWEEN exercise.start_date AND exercise.end_date
  JOIN public.journal_entry_header h ON h.decision = 'APPROVED'
    AND h.entry_date <= p.end_date
    AND h.entry_date >= CASE WHEN with_balances THEN least(exercise.start_date, p.start_date)
      ELSE p.start_date END
  JOIN public.journal_entry_line l ON l.header_id = h.id
  LEFT JOIN public.document d ON d.id = h.source_doc_id
  WHERE p.id = $1 AND d.metadata ->> 'type_od' IS DISTINCT FROM 'cloture_resultat'
$$;
