-- The day of the opening balances that somebody brought along, as soon as they hold an entry: a paper that is
-- only called so moves nothing.
CREATE FUNCTION balances_begin() RETURNS date LANGUAGE sql STABLE AS $$
  SELECT max(doc_date) FROM public.document opening
  WHERE nature = 'OPENING_BALANCES' AND public.counts(opening)
    AND EXISTS (SELECT FROM public.journal_entry_header
      WHERE source_doc_id = opening.id AND decision <> 'REJECTED')
$$;
