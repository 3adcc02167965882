-- Whether a movement has an approved entry that nobody took back.
CREATE FUNCTION is_booked(movement bank_transaction) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT EXISTS (
    SELECT FROM public.journal_entry_header h
    WHERE source_txn_id = movement.id AND decision = 'APPROVED' AND NOT EXISTS (
      SELECT FROM public.journal_entry_header back
      WHERE back.reversal_of_header_id = h.id AND back.decision = 'APPROVED'))
$$;
