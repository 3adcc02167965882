-- VAT that is left to pay when a day ends: what stands on 44551, and what returns tell that isn't there yet.
CREATE FUNCTION vat_to_pay(day date) RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT coalesce(sum(credit - debit), 0) + public.declared_vat('-infinity', $1)
  FROM public.journal_entry_line JOIN public.journal_entry_header h ON h.id = header_id
  WHERE account_code LIKE '44551%' AND decision = 'APPROVED' AND entry_date <= $1
    AND h.id NOT IN (SELECT public.repeated_balances())
$$;
