-- Papers of before this day count in the books that were brought along. Another program's entries go on until the end of
-- its last month, also where the bank was quiet in its last days.
CREATE FUNCTION papers_begin() RETURNS date LANGUAGE sql STABLE AS $$
  SELECT greatest(begun, (
    SELECT max(entry_date) + 1 FROM public.journal_entry_header
    WHERE entry_date BETWEEN begun AND (date_trunc('month', begun - 1) + interval '1 month')::date - 1
      AND source_doc_id IS NULL AND source_txn_id IS NULL AND journal_code <> 'AN'
      AND created_at <= (SELECT max(created_at) FROM public.document
        WHERE nature IN ('FEC_IMPORT_MANIFEST', 'FEC_IMPORT_UPDATE') AND public.counts(document))))
  FROM public.movements_begin() AS begun
$$;
