-- All that tells whose sales a closing counts: those of the till, of the own web shop or of a platform. Its file has the
-- name that a telephone or a scanner gave it.
CREATE FUNCTION closing_says(piece document) RETURNS text LANGUAGE sql STABLE AS $$
  SELECT replace(lower(concat_ws(' ', party.name, piece.metadata ->> 'invoice_number',
    file.extract_json ->> 'description')), lower(coalesce(company.name, '')), ' ')
  FROM public.company
  LEFT JOIN public.third_party party ON party.id = piece.third_party_id
  LEFT JOIN public.source_file file ON file.id = piece.source_file_id
$$;
