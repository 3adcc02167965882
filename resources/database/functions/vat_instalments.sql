-- Instalments that the yearly VAT return takes off, as they were declared: one that is still owed counts
-- too, and one that was due before the books came here, as it was paid then. Null while one of them is not
-- declared here, or its amount is not known.
CREATE FUNCTION vat_instalments(period_id text) RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT CASE WHEN bool_and(amount IS NOT NULL) THEN sum(amount) + CASE count(*) WHEN 1 THEN (
    SELECT coalesce(sum(paid.amount), 0) FROM public.vat_payments($1, public.movements_begin()) AS paid
  ) ELSE 0 END END
  FROM (
    SELECT coalesce(payable, payment_amount) AS amount FROM public.fiscal_declaration d
    WHERE d.period_id = $1 AND d.form_code = '3514' AND submitted_at IS NOT NULL AND state <> 'ARCHIVED'
  ) AS filed
  WHERE EXISTS (SELECT FROM public.fiscal_obligation o
    WHERE o.period_id = $1 AND o.form_code = '3514' AND o.status = 'FILED')
$$;
