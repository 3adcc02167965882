-- What was paid with the versions of a return that a correction replaces, less what was given back.
CREATE FUNCTION paid_before(period_id text, form_code text) RETURNS numeric
LANGUAGE sql STABLE AS $$
  SELECT coalesce(sum(coalesce(payment_amount, payable)), 0)
  FROM public.fiscal_declaration filed
  WHERE filed.period_id = $1 AND filed.form_code = $2 AND submitted_at IS NOT NULL
    AND (state IN ('ARCHIVED', 'NEEDS_REVISION') OR EXISTS (
      SELECT FROM public.fiscal_declaration correction WHERE correction.replaces_id = filed.id))
$$;
