-- All bills of fees, found by their indexes: to judge each bill of large books takes a tenth of a second.
CREATE FUNCTION fee_bills() RETURNS SETOF document LANGUAGE sql STABLE AS $$
  SELECT * FROM public.document bill WHERE public.bills_fees(bill) AND id IN (
    SELECT id FROM public.document WHERE metadata ->> 'accounting_category' = 'services_bancaires'
    UNION ALL
    SELECT piece.id FROM public.source_file file JOIN public.document piece ON source_file_id = file.id
    WHERE public.says_fees(extract_json ->> 'description'))
$$;
