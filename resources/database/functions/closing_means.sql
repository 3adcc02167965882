-- What a till's closing tells of how its customers paid, with the payouts that came in of it, and what was taken back. Who
-- paid his own invoice is no card service, whatever the bank writes: as insurers, he pays what the others leave.
CREATE FUNCTION closing_means(piece document) RETURNS jsonb LANGUAGE sql STABLE AS $$
  SELECT jsonb_build_object(
    'card', jsonb_path_query_first(extract_json, '$.paid_by_card ? (@.type() == "number")'),
    'vouchers', jsonb_path_query_first(extract_json, '$.paid_in_vouchers ? (@.type() == "number")'),
    'cheque', jsonb_path_query_first(extract_json, '$.paid_by_cheque ? (@.type() == "number")'),
    'later', jsonb_path_query_first(extract_json, '$.paid_later ? (@.type() == "number")'),
    'payouts', (
      SELECT coalesce(jsonb_agg(jsonb_build_object('label', label, 'amount', sign(txn.amount) * item.amount,
        'means', CASE WHEN recon.metadata ? 'on_account' THEN 'insurer' END)), '[]')
      FROM public.reconciliation_item item
      JOIN public.reconciliation_group recon ON recon.id = group_id
      JOIN public.bank_transaction txn ON txn.id = txn_id WHERE doc_id = piece.id))
  FROM (SELECT) AS always LEFT JOIN public.source_file ON id = piece.source_file_id
$$;
