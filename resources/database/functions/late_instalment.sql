-- Instalments of corporate tax that were paid once their exercise was over: one that closes in February, May,
-- August or November has its last one due on the 15th of the month after, and others come late. Whatever is
-- paid before the next exercise's first instalment falls due counts, until the return of the tax is filed:
-- from then on its balance is paid.
CREATE FUNCTION late_instalment(period_id text) RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT coalesce(sum(line.debit), 0)
  FROM public.period p
  JOIN public.journal_entry_header header ON decision = 'APPROVED' AND journal_code <> 'AN'
    AND entry_date > p.end_date
    AND entry_date < date_trunc('month', p.end_date) + interval '1 month'
      * (ARRAY[3, 2, 4])[extract(month FROM p.end_date)::integer % 3 + 1]
  JOIN public.journal_entry_line line ON line.header_id = header.id AND account_code LIKE '444%'
  WHERE p.id = $1
    AND NOT EXISTS (SELECT FROM public.journal_entry_line tax
      WHERE tax.header_id = header.id AND tax.account_code LIKE '69%')
    AND NOT EXISTS (SELECT FROM public.fiscal_declaration filed
      JOIN public.period taxed ON taxed.id = filed.period_id
      WHERE filed.form_code = '2572' AND taxed.end_date = p.end_date
        -- Its filing may be noted later than it was paid.
        AND (filed.submitted_at::date <= header.entry_date
          OR filed.submitted_at IS NOT NULL AND filed.payable = line.debit))
$$;
