-- Entries that hand balances on to the next exercise: they repeat what stands in the books already.
-- Those that the books began with count.
CREATE FUNCTION repeated_balances() RETURNS SETOF text LANGUAGE sql STABLE AS $$
  SELECT id FROM public.journal_entry_header
  WHERE journal_code = 'AN' AND source_doc_id IS NULL AND entry_date IS DISTINCT FROM (
    SELECT min(entry_date) FROM public.journal_entry_header WHERE decision = 'APPROVED')
$$;
