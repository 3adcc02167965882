-- Instalments that the yearly VAT return takes off, as they were declared: one that is still owed counts
-- too. Null while one of them is not declared here.
CREATE FUNCTION vat_instalments(period_id text) RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT sum(payable) FROM public.fiscal_declaration d
  WHERE d.period_id = $1 AND d.form_code = '3514' AND submitted_at IS NOT NULL AND state <> 'ARCHIVED'
    AND EXISTS (SELECT FROM public.fiscal_obligation o
      WHERE o.period_id = $1 AND o.form_code = '3514' AND o.status = 'FILED')
$$;
