-- VAT to pay that returns of these days tell and no approved entry has brought to 44551 yet.
CREATE FUNCTION declared_vat(first date, last date) RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT coalesce(sum(payable), 0)
  FROM public.fiscal_declaration told
  JOIN public.period ON period.id = told.period_id AND end_date BETWEEN $1 AND $2
  WHERE form_code LIKE 'CA%' AND state IN ('PREPARED', 'SUBMITTED') AND payable > 0 AND NOT EXISTS (
    SELECT FROM public.document settled
    JOIN public.journal_entry_header h ON h.source_doc_id = settled.id AND decision = 'APPROVED'
    WHERE settled.metadata ->> 'type_od' = 'tva_liquidation' AND settled.metadata ->> 'settles' = period.id)
$$;
