-- The VAT rate at which the company mostly sold of late; the normal one until its books tell.
CREATE FUNCTION usual_vat_rate() RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT coalesce((
    SELECT rate FROM (
      SELECT coalesce((fiscal_metadata ->> 'taux_tva')::numeric,
        public.charged_rate(entry.id, credit)) AS rate
      FROM public.journal_entry_header entry
      JOIN public.journal_entry_line tax ON tax.header_id = entry.id
      WHERE decision <> 'REJECTED' AND account_code ~ '^445[78]' AND credit > 0 AND EXISTS (
        SELECT FROM public.journal_entry_line sold
        WHERE sold.header_id = entry.id AND sold.account_code LIKE '70%' AND sold.credit > 0)
      ORDER BY entry_date DESC, entry.id LIMIT 100
    ) AS sale
    WHERE rate > 0 GROUP BY rate ORDER BY count(*) DESC, rate DESC LIMIT 1
  ), 20)
$$;
