-- The day from which a form can be prepared: after its period, a month before an instalment of VAT is due. Two of
-- these fall into a year, wherever it ends.
CREATE FUNCTION ready_on(form_code text, period_id text) RETURNS date LANGUAGE sql STABLE AS $$
  SELECT prep_offset_days + coalesce(CASE WHEN form.code = '3514' THEN coalesce(
      (SELECT due_date FROM public.fiscal_obligation obligation
       WHERE obligation.period_id = $2 AND obligation.form_code = $1),
      public.compute_due_date($1, $2)) END, end_date)
  FROM public.ref_fiscal_form form, public.period WHERE form.code = $1 AND period.id = $2
$$;
