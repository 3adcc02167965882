-- The file that stands for another program's books, whose entries have no pieces here.
CREATE FUNCTION former_file() RETURNS text LANGUAGE sql STABLE AS $$
  SELECT id FROM public.document
  WHERE nature IN ('FEC_IMPORT_MANIFEST', 'FEC_IMPORT_UPDATE')
    AND public.counts(document)
  ORDER BY created_at, id LIMIT 1
$$;
