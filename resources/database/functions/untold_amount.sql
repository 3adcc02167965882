-- What a movement moved beyond all that was told of it. Its entry leaves this open with whoever its first
-- piece names.
CREATE FUNCTION untold_amount(group_id text) RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT abs(moved) - along + CASE WHEN has_purpose THEN against ELSE -against END
  FROM (
    SELECT txn.amount AS moved,
      coalesce(sum(item.amount) FILTER (WHERE is_against), 0) AS against,
      -- A fee is a cost, whichever way the money went.
      coalesce(sum(CASE role WHEN 'FEE' THEN -sign(txn.amount) * abs(item.amount) ELSE item.amount END)
        FILTER (WHERE NOT is_against), 0) AS along,
      bool_or(NOT is_against AND (role = 'DIRECT' OR doc_id IS NOT NULL)) AS has_purpose
    FROM public.reconciliation_group settlement
    JOIN public.bank_transaction txn ON txn.id = txn_id
    JOIN public.reconciliation_item item ON item.group_id = settlement.id
    LEFT JOIN public.document piece ON piece.id = doc_id
    CROSS JOIN LATERAL (
      SELECT coalesce(txn.amount * public.payment_sign(piece) < 0, false) AS is_against) AS direction
    WHERE settlement.id = $1
    GROUP BY txn.amount) AS told
$$;
