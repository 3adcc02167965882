-- Whether a receipt tells no VAT, as the slip of a card that paid.
CREATE FUNCTION is_slip(piece document) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT piece.nature = 'FRAIS' AND NOT EXISTS (
    SELECT FROM public.source_file
    WHERE id = piece.source_file_id AND extract_json #>> '{montants,has_taxes}' = 'true')
$$;
