-- Entries that nobody refused or took back, without those that took others back. PostgreSQL reads them as if this
-- stood in the query itself.
CREATE FUNCTION standing_entries() RETURNS SETOF journal_entry_header LANGUAGE sql STABLE AS $$
  SELECT * FROM public.journal_entry_header entry
  WHERE decision <> 'REJECTED' AND reversal_of_header_id IS NULL AND NOT EXISTS (
    SELECT FROM public.journal_entry_header back
    -- The last condition follows from the first: it spares all entries but these few.
    WHERE back.reversal_of_header_id = entry.id AND back.decision = 'APPROVED'
      AND back.reversal_of_header_id IS NOT NULL)
$$;
