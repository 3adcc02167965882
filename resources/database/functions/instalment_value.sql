-- A cell about instalments, by the "measure" of its rule:
--   rank, last_tax, former_tax, due   what an instalment of corporate tax rests on, and its amount, see
--             instalment_basis
--   late      the one that was paid after the exercise, see late_instalment
--   excess    what is left of the tax paid too much, see tax_excess
--   ahead     what was paid on the year's VAT, see vat_payments
--   paid      those on the year's VAT, see vat_instalments, else what the cell "ref" tells
--   loans     what those of loans leave to pay more than a year after the period, see loans_beyond;
--             "other_debts": the rest of all debts, in "ref"
--   vat       a part of the yearly VAT in "ref", see vat_instalment_share, nothing when that is small
CREATE FUNCTION instalment_value(
  period_id text, form_code text, rule jsonb, exact jsonb, printed jsonb
) RETURNS numeric LANGUAGE plpgsql STABLE AS $$
DECLARE
  told numeric := (printed ->> ($2 || ':' || (rule ->> 'ref')))::numeric;
  day date := (SELECT end_date FROM public.period WHERE id = $1);
BEGIN
  CASE rule ->> 'measure'
    WHEN 'rank' THEN RETURN (SELECT rank FROM public.instalment_basis($1));
    WHEN 'last_tax' THEN RETURN (SELECT round(last_tax) FROM public.instalment_basis($1));
    WHEN 'former_tax' THEN RETURN (SELECT round(former_tax) FROM public.instalment_basis($1));
    WHEN 'due' THEN RETURN (
      SELECT public.instalment_due(told::integer,
        coalesce((exact ->> ($2 || ':impot_reference'))::numeric, last_tax),
        coalesce((exact ->> ($2 || ':impot_precedent'))::numeric, former_tax), day)
      FROM public.instalment_basis($1));
    WHEN 'late' THEN RETURN round(public.late_instalment($1));
    WHEN 'loans' THEN RETURN public.loans_beyond($1);
    WHEN 'other_debts' THEN RETURN told - public.loans_beyond($1);
    WHEN 'excess' THEN RETURN public.tax_excess($1);
    WHEN 'ahead' THEN RETURN (SELECT round(coalesce(sum(amount), 0)) FROM public.vat_payments($1));
    WHEN 'paid' THEN RETURN coalesce(public.vat_instalments($1), told, 0);
    WHEN 'vat' THEN RETURN CASE WHEN told < public.law('vat_instalments', day) THEN 0
      ELSE round(told * public.vat_instalment_share($1)) END;
  END CASE;
END $$;
