-- What the books say of who sent money: as what his last payment was told, "takings" that a till or a platform counts
-- or "other", what the closing that counts them says of itself, who bills fees, as card services and platforms do, and
-- who else sent money around this day: a closing may bear his name.
-- An invoice that was only written for the money says nothing of him, until somebody has answered that a customer
-- paid it.
CREATE FUNCTION payer_known(label text, day date, OUT told text, OUT last_closing text, OUT billers text[],
  OUT others text[])
LANGUAGE sql STABLE AS $$
  SELECT last.told, last.last_closing, ARRAY(
    SELECT DISTINCT party.name FROM public.document bill
    JOIN public.third_party party ON party.id = third_party_id AND public.bills_fees(bill)), ARRAY(
    SELECT DISTINCT public.payer_words(txn.label) FROM public.bank_transaction txn
    WHERE txn.amount > 0 AND value_date BETWEEN day - 62 AND day + 62
      AND public.payer_words(txn.label) <> public.payer_words($1))
  FROM (SELECT) AS always LEFT JOIN LATERAL (
    SELECT CASE WHEN public.is_of_till(party.name) THEN 'takings' ELSE 'other' END AS told,
      CASE WHEN public.is_of_till(party.name) THEN public.closing_says(piece) END AS last_closing
    FROM public.bank_transaction txn
    JOIN public.reconciliation_group recon ON txn_id = txn.id
    JOIN public.reconciliation_item item ON group_id = recon.id
    LEFT JOIN public.document piece ON piece.id = doc_id
    LEFT JOIN public.third_party party ON party.id = third_party_id
    -- Looked for by one word first: patterns are slow over years of movements.
    WHERE txn.amount > 0 AND strpos(lower(txn.label), split_part(public.payer_words($1), ' ', 1)) > 0
      AND public.payer_words(txn.label) = public.payer_words($1)
      AND CASE WHEN doc_id IS NULL THEN item.metadata ?| '{direct_category,paired_txn_id}'
        ELSE public.payment_sign(piece) > 0 AND (public.is_of_till(party.name) OR doc_date < value_date
          OR piece.metadata #>> '{answers,payout_billed,answer}' = 'keep') END
    ORDER BY value_date DESC, 1 DESC LIMIT 1) AS last ON true
$$;
