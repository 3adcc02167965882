-- What the books say of who sent money: as what his last payment was told, "takings" that a till or a platform counts
-- or "other", what the closing that counts them says of itself, and who bills fees, as card services and platforms do.
-- An invoice that was only written for the money says nothing of him, until somebody has answered that a customer
-- paid it.
-- "kept" is the share of a sale that he usually kept from his last payouts, and "billed" what bills of fees would come
-- to, were they for his payouts of their month: a closing that lacks more isn't paid yet. Who "debits" them keeps none.
-- "delay" is how many days lie at the least between an invoice that was paid by card and its payout, "slowest" how many
-- at the most, but for the few who pay an old one by card.
-- Lists ask about each of their movements: planned for each of them, it took twice as long.
CREATE FUNCTION payer_known(label text, day date, OUT told text, OUT last_closing text, OUT billers text[],
  OUT kept double precision, OUT billed jsonb, OUT debits boolean, OUT delay integer, OUT slowest integer)
LANGUAGE sql STABLE SET plan_cache_mode = force_generic_plan AS $$
  WITH his AS MATERIALIZED (SELECT public.payer_words($1) AS words),
  own AS MATERIALIZED (
    -- Looked for by his bare words first: patterns are slow over years of movements. Subqueries are worked out once.
    SELECT txn.* FROM public.bank_transaction txn
    WHERE txn.amount > 0 AND lower(txn.label) LIKE (SELECT '%' || replace(words, ' ', '%') || '%' FROM his)
      AND public.payer_words(txn.label) = (SELECT words FROM his)
    UNION ALL
    -- Cheques name nobody: of them it is known which till counted the last ones.
    SELECT txn.* FROM public.bank_transaction txn
    WHERE txn.amount > 0 AND $1 ~* '\mch(eque|q)' AND (SELECT words FROM his) IS NULL
      AND txn.label ~* '\mch(eque|q)' AND public.payer_words(txn.label) IS NULL),
  fee AS MATERIALIZED (SELECT * FROM public.fee_bills()),
  payment AS MATERIALIZED (
    SELECT own.id, own.amount, value_date, doc_id, item.amount AS paid,
      item.role = 'FEE' OR doc_id IS NOT NULL AND doc_id IN (SELECT id FROM fee) AS is_fee
    FROM own
    JOIN public.reconciliation_group recon ON txn_id = own.id
    JOIN public.reconciliation_item item ON group_id = recon.id
    WHERE value_date > day - 400),
  part AS MATERIALIZED (
    SELECT payment.* FROM payment
    LEFT JOIN public.document piece ON piece.id = doc_id
    LEFT JOIN public.third_party party ON party.id = third_party_id
    -- Most who pay keep no fees, and their many payments needn't be looked at.
    WHERE (SELECT bool_or(is_fee) FROM payment)
      -- Of what a customer paid of his own invoice, banks kept the rest: he pays none of others.
      AND (party.id IS NULL OR doc_id IN (SELECT id FROM fee)
        OR split_part(public.payer_words(party.name), ' ', 1) <> (SELECT split_part(words, ' ', 1) FROM his))),
  bill AS MATERIALIZED (
    SELECT bill.doc_date, bill.amount, party.name,
      lag(bill.doc_date) OVER (PARTITION BY party.id ORDER BY bill.doc_date) AS last_billed
    FROM fee bill
    JOIN public.third_party party ON party.id = third_party_id),
  wait AS MATERIALIZED (
    SELECT value_date - sale.doc_date AS days, last_paid - sale.doc_date AS missed
    FROM part JOIN (
      SELECT id, max(value_date) OVER (
        ORDER BY value_date RANGE BETWEEN UNBOUNDED PRECEDING AND interval '1 day' PRECEDING) AS last_paid
      FROM own) AS payout USING (id)
    JOIN public.document sale ON sale.id = doc_id JOIN public.third_party buyer ON buyer.id = third_party_id
    WHERE NOT is_fee AND NOT public.is_of_till(buyer.name))
  SELECT last.told, last.last_closing, ARRAY(SELECT DISTINCT name FROM bill),
    -- The last of several payouts for a month's sales tells the fees of them all.
    (SELECT percentile_disc(0.5) WITHIN GROUP (ORDER BY share) FROM (
      SELECT value_date AS until, array_agg(doc_id) FILTER (WHERE NOT is_fee) AS pieces
      FROM part GROUP BY id, value_date HAVING bool_or(is_fee) ORDER BY value_date DESC LIMIT 8
    ) AS last CROSS JOIN LATERAL (
      SELECT sum(fee) / sum(amount + fee) AS share FROM (
        SELECT amount, coalesce(sum(abs(paid)) FILTER (WHERE is_fee), 0) AS fee FROM part
        WHERE value_date <= until AND id IN (SELECT id FROM part WHERE NOT is_fee AND doc_id = ANY (pieces))
        GROUP BY id, amount) AS payout
    ) AS together),
    (SELECT coalesce(jsonb_agg(jsonb_build_object('name', name, 'share', amount / (amount + paid))), '[]')
     FROM bill CROSS JOIN LATERAL (
       SELECT sum(own.amount) AS paid FROM own
       -- Some bill each payout, others those of a week or a month, and pay out some days later.
       WHERE value_date BETWEEN greatest(doc_date - 27, least(last_billed + 5, doc_date)) AND doc_date + 4) AS payouts
     WHERE doc_date BETWEEN day - 100 AND day + 31 AND paid > 0),
    EXISTS (SELECT FROM bill JOIN public.bank_transaction txn ON txn.amount = -bill.amount
        AND value_date BETWEEN doc_date - 5 AND doc_date + 31
      WHERE doc_date BETWEEN day - 100 AND day + 31 AND bill.amount > 0
        AND split_part(public.payer_words(txn.label), ' ', 1) = (SELECT split_part(words, ' ', 1) FROM his)),
    -- What was sold by then and came with the payout after it tells how many days he needs at the least.
    (SELECT least(max(missed) + 1, min(days)) FROM wait HAVING max(missed) >= 0),
    (SELECT percentile_disc(0.9) WITHIN GROUP (ORDER BY days) FROM wait)
  FROM (SELECT) AS always LEFT JOIN LATERAL (
    SELECT told, CASE told WHEN 'takings' THEN public.closing_says(piece) END AS last_closing
    FROM (
      SELECT piece, told, value_date, doc_id IS NULL AND lead(told) OVER latest = 'takings'
        AND lead(told, 2) OVER latest = 'takings' AS is_once
      FROM own
      JOIN public.reconciliation_group recon ON txn_id = own.id
      JOIN public.reconciliation_item item ON group_id = recon.id
      LEFT JOIN public.document piece ON piece.id = doc_id
      LEFT JOIN public.third_party party ON party.id = third_party_id
      -- A customer who pays his own invoice pays nobody's sales out, though a till counts it.
      CROSS JOIN LATERAL (
        SELECT CASE WHEN public.is_of_till(party.name) AND NOT recon.metadata ? 'on_account' THEN 'takings' ELSE 'other' END) AS kind (told)
      WHERE ((SELECT words FROM his) IS NOT NULL OR public.is_of_till(party.name)) AND CASE WHEN doc_id IS NULL THEN item.metadata ?| '{direct_category,paired_txn_id}'
            -- What was sold in former books, or told as other income while its closing was missing, says nothing of what he
            -- pays out next.
            AND NOT coalesce(item.metadata->>'direct_category' IN ('avant_reprise', 'valeurs_encaissement',
              'produit_exceptionnel'), false)
          ELSE public.payment_sign(piece) > 0 AND (public.is_of_till(party.name) OR doc_date < value_date
            OR piece.metadata #>> '{answers,payout_billed,answer}' = 'keep') END
      WINDOW latest AS (ORDER BY value_date DESC, told DESC)
    ) AS payment
    -- Who pays out sales may pay for something else once, as health insurance does for nights on call.
    WHERE NOT coalesce(is_once, false) ORDER BY value_date DESC, told DESC LIMIT 1) AS last ON true
$$;
