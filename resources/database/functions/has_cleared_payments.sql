-- Whether all that was moved for a piece has found its use on the account of its third party: then all lines
-- of its payments are lettered. Unknown where nothing moved yet.
CREATE FUNCTION has_cleared_payments(piece_id text, third_party_id text) RETURNS boolean
LANGUAGE sql STABLE AS $$
  SELECT bool_and(EXISTS (
    SELECT FROM public.lettering_item i
    JOIN public.lettering_group g ON g.id = i.group_id AND g.is_balanced
    WHERE i.entry_line_id = l.id))
  FROM public.reconciliation_item paid
  JOIN public.reconciliation_group settlement ON settlement.id = paid.group_id
  CROSS JOIN LATERAL (
    SELECT id, reversal_of_header_id FROM public.journal_entry_header WHERE source_txn_id = settlement.txn_id
    UNION ALL
    -- In cash, or from the manager's own pocket.
    SELECT id, reversal_of_header_id FROM public.journal_entry_header
    WHERE id = settlement.metadata ->> 'entry_id' AND source_txn_id IS NULL) h
  JOIN public.journal_entry_line l ON l.header_id = h.id
  WHERE paid.doc_id = $1 AND l.third_party_id = $2
    AND l.account_code ~ '^4[01]' AND h.reversal_of_header_id IS NULL AND NOT EXISTS (
      SELECT FROM public.journal_entry_header back
      WHERE back.reversal_of_header_id = h.id AND back.decision = 'APPROVED')
$$;
