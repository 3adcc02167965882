-- What the next instalment of the simplified regime takes of the yearly VAT: 55 % in the first of
-- July and December that comes after the yearly return, 40 % in the other. A return is filed within
-- three months: for exercises that close from March to July the first is December.
CREATE FUNCTION vat_instalment_share(period_id text) RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT CASE
    WHEN (extract(month FROM public.compute_due_date('3514', $1)) = 12)
      = (extract(month FROM end_date) BETWEEN 3 AND 7) THEN 0.55
    ELSE 0.40 END
  FROM public.period WHERE id = $1
$$;
