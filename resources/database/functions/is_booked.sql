-- Whether a movement has an approved entry that nobody took back.
CREATE FUNCTION is_booked(movement bank_transaction) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT EXISTS (
    SELECT FROM public.standing_entries() WHERE source_txn_id = movement.id AND decision = 'APPROVED')
$$;
