-- Whether what was paid too much of a piece has found its use, on the account of whoever paid or got it:
-- then all lines of its payments are lettered.
CREATE FUNCTION is_credit_cleared(piece document) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT coalesce(bool_and(EXISTS (
    SELECT FROM public.lettering_item i
    JOIN public.lettering_group g ON g.id = i.group_id AND g.is_balanced
    WHERE i.entry_line_id = l.id)), false)
  FROM public.reconciliation_item paid
  JOIN public.reconciliation_group settlement ON settlement.id = paid.group_id
  JOIN public.journal_entry_header h ON h.source_txn_id = settlement.txn_id
  JOIN public.journal_entry_line l ON l.header_id = h.id
  WHERE paid.doc_id = piece.id AND l.third_party_id = piece.third_party_id
    AND l.account_code ~ '^4[01]' AND h.reversal_of_header_id IS NULL AND NOT EXISTS (
      SELECT FROM public.journal_entry_header back
      WHERE back.reversal_of_header_id = h.id AND back.decision = 'APPROVED')
$$;
