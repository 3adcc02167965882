-- Whether a bill is for fees or commissions, as card services and platforms write them.
CREATE FUNCTION bills_fees(piece document) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT piece.nature = 'FACTURE_FOURNISSEUR' AND public.counts(piece)
    AND (coalesce(piece.metadata ->> 'accounting_category' = 'services_bancaires', false) OR EXISTS (
      SELECT FROM public.source_file
      WHERE id = piece.source_file_id AND public.says_fees(extract_json ->> 'description')))
$$;
