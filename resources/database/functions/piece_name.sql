-- What people call a piece: whose it is, and its number. A supplier's credit note would read as one more debt.
CREATE FUNCTION piece_name(piece document) RETURNS text LANGUAGE sql STABLE AS $$
  SELECT coalesce(
    nullif(concat_ws(' ',
      coalesce((SELECT name FROM public.third_party WHERE id = piece.third_party_id), piece.label),
      CASE WHEN piece.nature LIKE 'AVOIR_%' THEN 'avoir' END, piece.metadata->>'invoice_number'), ''),
    (SELECT filename FROM public.source_file WHERE id = piece.source_file_id), 'Sans nom')
$$;
