-- entry_balances: An entry has two lines or more, and its debits come to its credits and to the total that it tells.
SELECT h.id, h.label, total_debit, count(l.id) AS lines, sum(debit) AS debit, sum(credit) AS credit
FROM journal_entry_header h LEFT JOIN journal_entry_line l ON header_id = h.id
GROUP BY h.id
HAVING count(l.id) < 2 OR sum(debit) <> sum(credit) OR sum(debit) <> total_debit;

-- deposit_once: The invoices of a party take no more off than its deposits brought. What a paper takes off by
-- itself names no deposit, and may have been paid before the books began. One that is still asked about comes later, and an
-- invoice asks about one that was taken back or put right.
SELECT party.name, account_code, sum(held) AS held
FROM (
  SELECT coalesce(reversed.third_party_id, piece.third_party_id) AS party, account_code, debit - credit AS held,
    piece.nature LIKE 'FACTURE_%' AND piece.metadata #> '{answers,advance_to_deduct}' IS NULL AS is_by_itself
  FROM journal_entry_line JOIN journal_entry_header h ON h.id = header_id
  JOIN document piece ON piece.id = source_doc_id
  LEFT JOIN journal_entry_header back ON back.id = h.reversal_of_header_id
  LEFT JOIN document reversed ON reversed.id = back.source_doc_id
  WHERE account_code ~ '^(4191|4091|23[78])' AND h.decision <> 'REJECTED'
) AS moved JOIN third_party party ON party.id = moved.party
GROUP BY party.id, account_code
HAVING sum(held) * CASE account_code WHEN '4191' THEN 1 ELSE -1 END > 0 AND NOT coalesce(bool_or(is_by_itself), false)
  AND NOT EXISTS (SELECT FROM document WHERE third_party_id = party.id AND nature LIKE 'ACOMPTE_%'
    AND counts(document) AND NOT is_ready(document))
  AND NOT EXISTS (SELECT FROM document WHERE third_party_id = party.id
    AND (blocking_reasons @? '$[*].code ? (@ starts with "deposit_c")' OR metadata->'answers' ?| '{deposit_changed,deposit_credited}'));

-- deposit_named_once: A deposit is taken off by one invoice that counts.
SELECT deposit, string_agg(invoice, ', ') AS invoices
FROM (
  SELECT document.id AS invoice, jsonb_array_elements_text(CASE WHEN told->'about' ? (told->>'answer')
    THEN jsonb_build_array(told->'answer') ELSE told->'about' END) AS deposit
  FROM document CROSS JOIN LATERAL (SELECT metadata #> '{answers,advance_to_deduct}' AS told) AS answer
  WHERE document.nature LIKE 'FACTURE_%' AND told->>'answer' <> 'keep' AND counts(document)
) AS named JOIN document ON document.id = deposit AND nature LIKE 'ACOMPTE_%'
GROUP BY deposit HAVING count(*) > 1;

-- movement_parts: The parts of a movement come to no more than its amount, and to all of it where no piece is among
-- them.
SELECT txn.id, txn.label, txn.amount, told
FROM (
  SELECT txn_id, bool_or(has_piece) AS has_piece,
    sum(CASE WHEN is_against AND has_purpose THEN -part ELSE part END) AS told
  FROM (
    SELECT txn_id, doc_id IS NOT NULL AS has_piece, coalesce(txn.amount * payment_sign(piece) < 0, false) AS is_against,
      bool_or((role = 'DIRECT' OR doc_id IS NOT NULL) AND coalesce(txn.amount * payment_sign(piece) >= 0, true))
        OVER (PARTITION BY txn_id) AS has_purpose,
      CASE role WHEN 'FEE' THEN -sign(txn.amount) * abs(item.amount) ELSE item.amount END AS part
    FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
    JOIN bank_transaction txn ON txn.id = txn_id LEFT JOIN document piece ON piece.id = doc_id
  ) AS parts GROUP BY txn_id
) AS parted JOIN bank_transaction txn ON txn.id = txn_id
WHERE told > abs(txn.amount) OR told <> abs(txn.amount) AND NOT has_piece;

-- bank_line_is_movement: The entries of a movement bring its amount to 512, once.
SELECT txn.id, txn.label, txn.amount, sum(debit - credit) AS booked
FROM bank_transaction txn JOIN journal_entry_header h ON source_txn_id = txn.id
JOIN journal_entry_line l ON l.header_id = h.id AND account_code LIKE '512%'
WHERE h.reversal_of_header_id IS NULL AND h.decision <> 'REJECTED' AND NOT EXISTS (
  SELECT FROM journal_entry_header back WHERE back.reversal_of_header_id = h.id AND back.decision = 'APPROVED')
GROUP BY txn.id HAVING sum(debit - credit) <> txn.amount;

-- explained_is_booked: A movement that is explained has an entry, once its statement and its pieces are ready. What lies
-- before the books is in their opening balances, and a statement says why an entry can't be written.
SELECT txn.id, txn.label, txn.amount
FROM bank_transaction txn JOIN reconciliation_group recon ON txn_id = txn.id
JOIN document statement ON statement.id = txn.document_id
WHERE txn.header_id IS NULL AND is_ready(statement)
  AND value_date >= (SELECT movements_begin())
  AND NOT coalesce(statement.blocking_reasons @> '[{"code": "posting_error"}]', false)
  AND NOT EXISTS (SELECT FROM reconciliation_item JOIN document piece ON piece.id = doc_id
    WHERE group_id = recon.id AND NOT is_ready(piece) AND piece.stage <> 'reversed');

-- lettering_is_zero: Lines that are lettered together come to nothing, stand on the account of their group, and none is
-- lettered beyond its amount.
SELECT lettered.id, lettered.account_code, code, sum(sign(debit - credit) * amount) AS rest
FROM lettering_group lettered JOIN lettering_item ON group_id = lettered.id
JOIN journal_entry_line l ON l.id = entry_line_id
GROUP BY lettered.id
HAVING sum(sign(debit - credit) * amount) <> 0 OR bool_or(l.account_code <> lettered.account_code)
  OR bool_or(amount > debit + credit)
UNION ALL
SELECT l.id, account_code, 'more than the line', sum(amount) - debit - credit
FROM lettering_item JOIN journal_entry_line l ON l.id = entry_line_id
GROUP BY l.id HAVING sum(amount) > debit + credit;

-- put_aside_has_none: A piece that was put aside has no entry that counts, and each of one that was taken back has its
-- reversal.
SELECT piece.id, piece.label, stage, h.label AS entry
FROM document piece JOIN journal_entry_header h ON source_doc_id = piece.id
WHERE stage IN ('rejected', 'cancelled', 'reversed') AND h.decision <> 'REJECTED' AND h.reversal_of_header_id IS NULL
  AND NOT EXISTS (
    SELECT FROM journal_entry_header back WHERE back.reversal_of_header_id = h.id AND back.decision = 'APPROVED');

-- piece_is_booked_once: The entries of an invoice bring its amount to the account of its party, once.
SELECT piece.id, piece.label, nature, piece.amount, sum(credit - debit) AS booked
FROM document piece JOIN journal_entry_header h ON source_doc_id = piece.id
JOIN journal_entry_line l ON header_id = h.id AND account_code ~ '^4(01|04|11)'
WHERE (nature ~ '^(FACTURE|AVOIR|ACOMPTE)_' OR nature = 'FRAIS') AND source_txn_id IS NULL
  AND h.decision <> 'REJECTED' AND reversal_of_header_id IS NULL
  AND NOT EXISTS (SELECT FROM reconciliation_group
    WHERE metadata->>'entry_id' = h.id OR metadata->>'replaced_entry_id' = h.id)
  AND NOT EXISTS (
    SELECT FROM journal_entry_header back WHERE back.reversal_of_header_id = h.id AND back.decision = 'APPROVED')
GROUP BY piece.id
HAVING sum(credit - debit) <> -payment_sign(piece) * piece.amount;

-- party_owes: What a party owes by its pieces it owes by accounts 411, 401 and 404, once all of them are booked. Entries
-- that somebody wrote there without naming a piece that counts are in no list.
WITH final AS MATERIALIZED (
  SELECT l.third_party_id AS party, debit - credit AS amount,
    source_txn_id IS NULL AND piece.nature = 'OD' AND reversal_of_header_id IS NULL
      AND piece.metadata->>'type_od' <> 'ik_bareme' AND NOT EXISTS (
        SELECT FROM document WHERE document.id = settled_doc_id AND stage <> 'reversed') AS is_written
  FROM journal_entry_line l JOIN journal_entry_header h ON h.id = header_id
  LEFT JOIN document piece ON piece.id = source_doc_id
  WHERE account_code ~ '^4(01|04|11)' AND l.third_party_id IS NOT NULL
    -- Cash that turned out to pay another piece has left the first one, once its entry leaves too.
    AND (decision = 'APPROVED' OR decision = 'PENDING' AND (reversal_of_header_id IS NULL OR EXISTS (
      SELECT FROM reconciliation_group WHERE metadata->>'replaced_entry_id' = reversal_of_header_id)))
    AND h.id NOT IN (SELECT repeated_balances())
), piece AS MATERIALIZED (
  SELECT third_party_id AS party, CASE WHEN nature LIKE '%_CLIENT' THEN 1 ELSE -1 END * party_balance_eur AS owed,
    stage <> 'reversed' AND NOT EXISTS (SELECT FROM journal_entry_header h WHERE source_doc_id = document.id
        AND reversal_of_header_id IS NULL AND source_txn_id IS NULL AND NOT EXISTS (
          SELECT FROM journal_entry_header back WHERE back.reversal_of_header_id = h.id AND back.decision = 'APPROVED'))
      OR EXISTS (SELECT FROM reconciliation_item JOIN reconciliation_group recon ON recon.id = group_id
        LEFT JOIN bank_transaction txn ON txn.id = txn_id
        WHERE doc_id = document.id AND coalesce(txn.header_id, recon.metadata->>'entry_id') IS NULL)
      -- Who pays what a credit note had ended is owed it back once that payment is approved.
      OR EXISTS (SELECT FROM reconciliation_item JOIN reconciliation_group recon ON recon.id = group_id
        JOIN journal_entry_header payment ON payment.source_txn_id = txn_id AND payment.decision = 'PENDING'
        JOIN journal_entry_header own ON own.source_doc_id = document.id JOIN journal_entry_line line ON line.header_id = own.id
        JOIN lettering_item ON entry_line_id = line.id JOIN lettering_group lettered ON lettered.id = lettering_item.group_id
        WHERE doc_id = document.id AND is_balanced) AS waits
  FROM v_open_doc_balance JOIN document USING (id)
  WHERE (nature ~ '^(FACTURE|AVOIR|ACOMPTE)_' OR nature = 'FRAIS') AND third_party_id IS NOT NULL
  UNION ALL
  SELECT third_party_id, CASE direction WHEN 'CLIENT' THEN open_balance ELSE -open_balance END, false
  FROM v_former_invoices
  UNION ALL
  -- What was approved for an invoice that a till counts goes over to the till's paper, once nothing is asked about that.
  SELECT invoice.third_party_id, 0, true
  FROM document invoice JOIN reconciliation_group recon ON recon.metadata->'on_account' ? invoice.id
  JOIN reconciliation_item ON group_id = recon.id JOIN document paper ON paper.id = doc_id AND NOT is_ready(paper)
)
SELECT name, owed, held
FROM third_party
LEFT JOIN (SELECT party, sum(amount) AS held, bool_or(is_written) AS is_written FROM final GROUP BY party) AS books
  ON books.party = third_party.id
LEFT JOIN (SELECT party, sum(owed) AS owed, bool_or(waits) AS waits FROM piece GROUP BY party) AS pieces
  ON pieces.party = third_party.id
WHERE coalesce(owed, 0) <> coalesce(held, 0) AND waits IS NOT TRUE AND is_written IS NOT TRUE;

-- waiting_is_471: 471 holds the movements that wait there, and nothing else.
SELECT txn.id, txn.label, txn.amount, sum(debit - credit) AS held
FROM journal_entry_line l JOIN journal_entry_header h ON h.id = l.header_id
JOIN bank_transaction txn ON txn.id = source_txn_id
LEFT JOIN reconciliation_group recon ON txn_id = txn.id
WHERE account_code LIKE '471%' AND h.decision <> 'REJECTED' AND h.reversal_of_header_id IS NULL AND NOT EXISTS (
  SELECT FROM journal_entry_header back WHERE back.reversal_of_header_id = h.id AND back.decision = 'APPROVED')
GROUP BY txn.id, recon.id
HAVING sum(debit - credit) <> CASE recon.metadata->>'mode' WHEN 'WAITING_471' THEN -txn.amount ELSE 0 END;

-- transfers_meet: 580 holds only transfers of which the other account's side isn't booked.
SELECT string_agg(txn.label, ', ') AS movements, sum(debit - credit) AS held
FROM journal_entry_line l JOIN journal_entry_header h ON h.id = l.header_id
JOIN bank_transaction txn ON txn.id = source_txn_id
LEFT JOIN reconciliation_group recon ON txn_id = txn.id
LEFT JOIN bank_transaction other ON other.id = recon.metadata->>'paired_txn_id'
WHERE account_code LIKE '580%' AND h.decision <> 'REJECTED' AND h.reversal_of_header_id IS NULL AND NOT EXISTS (
  SELECT FROM journal_entry_header back WHERE back.reversal_of_header_id = h.id AND back.decision = 'APPROVED')
GROUP BY least(txn.id, other.id), greatest(txn.id, other.id)
HAVING sum(debit - credit) <> 0 AND bool_and(other.header_id IS NOT NULL);

-- register_is_accounts: Accounts 20 and 21 hold what the register does, at its price. Equipment without a bill, or that
-- of which its owner told otherwise than its bill, may be missing there; balances bring what the register doesn't know.
-- While equipment is still asked about, nobody can tell, and what went back as a whole leaves once that is approved.
-- Of a credit note for more than any single equipment that is still there, or than its own, the year's end tells. A
-- lease right, a business or a licence (206, 207) is recorded only by who writes it off.
WITH line AS MATERIALIZED (
  SELECT account_code, debit - credit AS amount, source_doc_id, piece.metadata->>'removes' AS removes,
    nature LIKE '%_FOURNISSEUR' AND sum(debit - credit) OVER (PARTITION BY piece.third_party_id, account_code) <= 0
      OR nature = 'AVOIR_FOURNISSEUR' AND NOT EXISTS (
        SELECT FROM fixed_asset asset JOIN document bill ON bill.id = asset.source_doc_id
        WHERE bill.third_party_id = piece.third_party_id AND asset.account_code = journal_entry_line.account_code
          AND acquisition_amount >= credit - debit AND acquisition_date <= piece.doc_date
          AND (disposal_date IS NULL OR asset.metadata->>'sold_by' = piece.id)
          AND coalesce(piece.metadata #>> '{answers,asset_credited,answer}', asset.id) = asset.id) AS is_back,
    source_doc_id IS NULL OR nature = 'OPENING_BALANCES' OR nature = 'OD' AND NOT piece.metadata ? 'removes'
      OR coalesce(piece.metadata->'answers' ?| '{equipment_added,asset_outdated}', false) AS is_brought
  FROM journal_entry_line JOIN journal_entry_header h ON h.id = header_id
  LEFT JOIN document piece ON piece.id = source_doc_id
  WHERE account_code ~ '^2[01]' AND decision <> 'REJECTED' AND reversal_of_header_id IS NULL
    AND h.id NOT IN (SELECT repeated_balances()) AND NOT EXISTS (
      SELECT FROM journal_entry_header back WHERE back.reversal_of_header_id = h.id AND back.decision = 'APPROVED')
), part AS (
  SELECT account_code, amount AS held, 0 AS registered, CASE WHEN is_brought OR is_back THEN amount ELSE 0 END AS loose FROM line
  UNION ALL
  SELECT account_code, 0, CASE WHEN is_loose OR is_out THEN 0 ELSE price END,
    CASE WHEN NOT is_loose THEN 0 WHEN is_out THEN -price ELSE price END
  FROM (
    SELECT account_code, acquisition_amount AS price,
      EXISTS (SELECT FROM line WHERE removes = fixed_asset.id) AS is_out,
      NOT EXISTS (SELECT FROM line WHERE source_doc_id = fixed_asset.source_doc_id
        AND account_code = fixed_asset.account_code AND NOT is_brought AND NOT is_back) AS is_loose
    FROM fixed_asset
    -- A credit note took its price off already.
    WHERE NOT EXISTS (SELECT FROM document WHERE id = fixed_asset.metadata->>'sold_by' AND nature = 'AVOIR_FOURNISSEUR')
  ) AS asset
)
SELECT account_code, sum(held) AS held, sum(registered) AS registered, sum(loose) AS loose
FROM part
WHERE account_code !~ '^20[67]' AND NOT EXISTS (SELECT FROM document WHERE blocking_reasons @?
  '$[*].code ? (@ == "immobilisation_pending" || @ == "asset_outdated" || @ == "posting_error")')
GROUP BY account_code
HAVING sum(held) NOT BETWEEN sum(registered) + sum(least(loose, 0)) AND sum(registered) + sum(greatest(loose, 0));

-- depreciation_is_plan: An entry of depreciation holds what the parts of the plans say that name it, less what balances
-- brought along of it; and 28 never holds more than 2 cost, but for equipment without its bill and entries by hand.
-- Credit notes don't count there, as one may lack the bill that it belongs to.
SELECT h.id, h.label, total_debit AS held, sum(amount) AS planned
FROM depreciation_schedule JOIN journal_entry_header h ON h.id = posted_header_id
GROUP BY h.id HAVING total_debit > sum(amount) OR total_debit < sum(amount) AND NOT EXISTS (
  SELECT FROM journal_entry_line JOIN journal_entry_header told ON told.id = header_id
  LEFT JOIN document ON document.id = source_doc_id
  WHERE account_code LIKE '6811%' AND (source_doc_id IS NULL OR nature = 'OPENING_BALANCES'))
UNION ALL
SELECT kind, 'more than it cost', sum(lost), sum(cost)
FROM (
  SELECT substr(account_code, CASE WHEN account_code LIKE '28%' THEN 3 ELSE 2 END, 2) AS kind,
    CASE WHEN account_code LIKE '28%' THEN credit - debit ELSE 0 END AS lost,
    CASE WHEN account_code LIKE '28%' OR nature = 'AVOIR_FOURNISSEUR' THEN 0 ELSE debit - credit END AS cost
  FROM journal_entry_line JOIN journal_entry_header h ON h.id = header_id
  LEFT JOIN document piece ON piece.id = source_doc_id
  WHERE account_code ~ '^2(0|1|8)' AND decision <> 'REJECTED' AND h.id NOT IN (SELECT repeated_balances())
    AND (nature = 'OD' AND NOT piece.metadata ?| '{removes,reverses}'
      AND h.id NOT IN (SELECT posted_header_id FROM depreciation_schedule WHERE posted_header_id IS NOT NULL)) IS NOT TRUE
  UNION ALL
  SELECT substr(account_code, 2, 2), 0, acquisition_amount FROM fixed_asset asset WHERE NOT EXISTS (
    SELECT FROM journal_entry_header h JOIN journal_entry_line l ON header_id = h.id
    WHERE h.source_doc_id = asset.source_doc_id AND l.account_code = asset.account_code AND NOT EXISTS (
      SELECT FROM journal_entry_header back WHERE back.reversal_of_header_id = h.id AND back.decision = 'APPROVED'))
) AS moved GROUP BY kind HAVING sum(lost) > greatest(sum(cost), 0);

-- sale_takes_one_out: Each piece that sells equipment took at least one out of the register, unless its owner said that
-- it was none of those there, or none is there that it could have sold.
SELECT piece.id, piece.label, piece.doc_date
FROM document piece
WHERE nature = 'FACTURE_CLIENT' AND is_ready(piece) AND EXISTS (
    SELECT FROM journal_entry_header h JOIN journal_entry_line ON header_id = h.id
    WHERE source_doc_id = piece.id AND account_code LIKE '757%' AND credit > 0 AND h.decision <> 'REJECTED'
      AND NOT EXISTS (SELECT FROM journal_entry_header back
        WHERE back.reversal_of_header_id = h.id AND back.decision = 'APPROVED'))
  AND NOT EXISTS (SELECT FROM fixed_asset WHERE metadata->>'sold_by' = piece.id)
  AND metadata #> '{answers,asset_sold_pending}' IS NULL
  AND NOT coalesce(blocking_reasons @> '[{"code": "asset_sold_pending"}]', false)
  AND EXISTS (SELECT FROM fixed_asset WHERE acquisition_date <= piece.doc_date AND NOT metadata ? 'sold_by'
    AND (disposal_date IS NULL OR abs(disposal_date - piece.doc_date) < 366));

-- deposits_open: With each party the deposit accounts hold the deposits that no booked invoice took off.
WITH named AS MATERIALIZED (
  -- One that turned out to be somebody else's isn't taken off, though the answer names it.
  SELECT third_party_id, jsonb_array_elements_text(CASE WHEN told->'about' ? (told->>'answer')
    THEN jsonb_build_array(told->'answer') ELSE told->'about' END) AS deposit
  FROM document CROSS JOIN LATERAL (SELECT metadata #> '{answers,advance_to_deduct}' AS told) AS answer
  WHERE document.nature LIKE 'FACTURE_%' AND told->>'answer' <> 'keep'
    AND EXISTS (SELECT FROM journal_entry_header h WHERE source_doc_id = document.id AND NOT EXISTS (
      SELECT FROM journal_entry_header back WHERE back.reversal_of_header_id = h.id AND back.decision = 'APPROVED'))
    AND counts(document)
), moved AS (
  SELECT piece.third_party_id, account_code, nature, piece.metadata, sum(debit - credit) AS held,
    nature LIKE 'ACOMPTE_%' AND NOT EXISTS (
      SELECT FROM named WHERE deposit = piece.id AND named.third_party_id = piece.third_party_id) AS is_open
  FROM document piece JOIN journal_entry_header h ON source_doc_id = piece.id
  JOIN journal_entry_line ON header_id = h.id
  WHERE account_code ~ '^(4191|4091|23[78])' AND decision <> 'REJECTED' AND stage <> 'reversed'
    AND h.reversal_of_header_id IS NULL AND piece.third_party_id IS NOT NULL AND NOT EXISTS (
      SELECT FROM journal_entry_header back WHERE back.reversal_of_header_id = h.id AND back.decision = 'APPROVED')
  GROUP BY piece.id, account_code
)
SELECT party.name, account_code, sum(held) AS held,
  coalesce(sum(held) FILTER (WHERE is_open), 0) AS open
FROM moved JOIN third_party party ON party.id = third_party_id
GROUP BY party.id, account_code
HAVING sum(held) <> coalesce(sum(held) FILTER (WHERE is_open), 0)
  AND bool_and(nature LIKE 'ACOMPTE_%' OR coalesce(moved.metadata->'answers' ? 'advance_to_deduct', false))
  AND NOT EXISTS (SELECT FROM document WHERE third_party_id = party.id AND (nature LIKE 'ACOMPTE_%'
      AND counts(document) AND NOT is_ready(document)
    OR blocking_reasons @? '$[*].code ? (@ starts with "deposit_c")' OR metadata->'answers' ?| '{deposit_changed,deposit_credited}'));

-- waiting_vat: VAT waits on 4458 in the share in which pieces are unpaid. Left out are parties of whom a piece was taken
-- back or is kept elsewhere, or a payment isn't booked yet, or its piece, about which something is asked; one on a day
-- whose VAT was declared brings its VAT along once it is approved.
WITH live AS MATERIALIZED (
  SELECT h.id, source_doc_id, source_txn_id, decision, entry_date, coalesce((
    SELECT sum(debit - credit) FROM journal_entry_line WHERE header_id = h.id AND account_code = '4458'), 0) AS amount,
    source_txn_id IS NOT NULL AND decision = 'PENDING' AND basis IS NULL AS lacks_vat
  FROM journal_entry_header h
  WHERE decision <> 'REJECTED' AND reversal_of_header_id IS NULL AND NOT EXISTS (
    SELECT FROM journal_entry_header back WHERE back.reversal_of_header_id = h.id AND back.decision = 'APPROVED')
), payment AS MATERIALIZED (
  SELECT recon.id, metadata->>'entry_id' AS entry_id, held.amount, is_pending, held.amount IS NULL OR lacks_vat OR (
      SELECT bool_or(nature IN ('OPENING_BALANCES', 'FEC_IMPORT_MANIFEST', 'FEC_IMPORT_UPDATE') OR stage = 'reversed'
        OR doc_date < books_begin() OR NOT is_ready(document))
      FROM reconciliation_item JOIN document ON document.id = doc_id WHERE group_id = recon.id) AS is_unclear,
    ARRAY(SELECT DISTINCT third_party_id FROM reconciliation_item JOIN document ON document.id = doc_id
      WHERE group_id = recon.id AND third_party_id IS NOT NULL) AS parties
  FROM reconciliation_group recon CROSS JOIN LATERAL (
    SELECT sum(amount) AS amount, bool_or(lacks_vat) AS lacks_vat, bool_or(decision = 'PENDING') AS is_pending FROM live
    WHERE source_txn_id = txn_id OR id = metadata->>'entry_id') AS held
  WHERE EXISTS (SELECT FROM reconciliation_item WHERE group_id = recon.id AND doc_id IS NOT NULL)
), part AS (
  SELECT third_party_id AS party, live.amount AS held, live.amount * CASE WHEN is_goods THEN 0
    ELSE least(greatest(left_to_pay / piece.amount, 0), 1) END AS due,
    has_goods AND NOT is_goods AND left_to_pay > 0 OR (has_goods OR is_goods) AND EXISTS (
      SELECT FROM payment back JOIN reconciliation_item ON group_id = back.id
      WHERE doc_id = piece.id AND is_pending AND (back.amount < 0 OR role = 'REFUND' OR EXISTS (
        SELECT FROM document WHERE metadata->>'brings_due' = piece.id))) AS is_unclear
  FROM live JOIN document piece ON piece.id = source_doc_id JOIN v_open_doc_balance balance ON balance.id = piece.id
  -- VAT on goods only waits where they were paid ahead, and no longer than for their delivery. How much of it is on
  -- services beside them, only the paper tells. Where that money goes back, its approval makes the VAT due again,
  -- and that of a later payment takes off what was due already.
  CROSS JOIN LATERAL (
    SELECT nature = 'FACTURE_CLIENT' AND coalesce(bool_and(sells_goods) FILTER (WHERE account_code LIKE '7%'), false) AS is_goods,
      nature = 'FACTURE_CLIENT' AND bool_or(sells_goods AND fiscal_metadata->>'taux_tva' IS DISTINCT FROM '0.00')
        AND bool_and(account_code NOT LIKE '4457%') AS has_goods
    FROM journal_entry_line CROSS JOIN LATERAL (SELECT account_code ~ '^(70([1237]|9[127])|757)' AS sells_goods) AS line
    WHERE header_id = live.id) AS sold
  WHERE live.amount <> 0 AND source_txn_id IS NULL AND piece.amount > 0 AND nature ~ '^(FACTURE|AVOIR|ACOMPTE)_'
    AND live.id NOT IN (SELECT entry_id FROM payment WHERE entry_id IS NOT NULL)
  UNION ALL
  SELECT piece.third_party_id, live.amount, 0, false
  FROM live JOIN document own ON own.id = source_doc_id
  JOIN document piece ON piece.id = own.metadata->>'brings_due'
  UNION ALL
  SELECT parties[1], amount, 0, is_unclear OR cardinality(parties) <> 1 FROM payment
  UNION ALL
  SELECT party, 0, 0, true FROM payment, unnest(parties) AS party WHERE cardinality(parties) > 1
  UNION ALL
  -- Who gives up an invoice gives up its VAT, maybe by a second entry of the same piece.
  SELECT third_party_id, live.amount, 0, false FROM live JOIN (
    SELECT DISTINCT CASE WHEN source_txn_id IS NULL THEN source_doc_id ELSE h.id END AS place, third_party_id
    FROM journal_entry_line JOIN journal_entry_header h ON h.id = header_id WHERE settled_doc_id IS NOT NULL) AS ended
    ON place = CASE WHEN source_txn_id IS NULL THEN source_doc_id ELSE live.id END
)
SELECT name, sum(held) AS held, round(sum(due), 2) AS due
FROM part JOIN third_party ON third_party.id = party
GROUP BY third_party.id HAVING abs(sum(held) - sum(due)) > 0.05 AND NOT bool_or(coalesce(is_unclear, false));

-- declared_vat_gone: After a filed return its VAT accounts hold nothing of its days, unless it is to be corrected.
WITH filed AS (
  SELECT DISTINCT ON (period_id) period_id, form_code, state FROM fiscal_declaration
  WHERE form_code IN ('CA3', 'CA12') AND state <> 'ARCHIVED' ORDER BY period_id, created_at DESC, id DESC
)
SELECT period_id, account_code, sum(amount) AS held
FROM filed CROSS JOIN LATERAL (
  SELECT account_code, movement AS amount FROM form_lines(period_id, false)
  UNION ALL
  SELECT account_code, debit - credit FROM journal_entry_line JOIN journal_entry_header h ON h.id = header_id
  JOIN document ON document.id = source_doc_id
  WHERE metadata->>'settles' = period_id AND decision <> 'REJECTED'
) AS line
WHERE state IN ('SUBMITTED', 'RECTIFIED') AND account_code ~ '^445[267]' AND account_code !~ '^445(67|68|78)'
  AND EXISTS (SELECT FROM document WHERE metadata->>'settles' = period_id)
GROUP BY period_id, account_code HAVING sum(amount) <> 0;

-- filed_is_settled: What a filed VAT return asks for went to 44551, once.
WITH filed AS (
  SELECT DISTINCT ON (period_id) period_id, state, payload_json #>> '{CA3,28_TAXE,amount}' AS due
  FROM fiscal_declaration
  WHERE form_code = 'CA3' AND state <> 'ARCHIVED' ORDER BY period_id, created_at DESC, id DESC
)
SELECT period_id, due, coalesce(sum(credit - debit) FILTER (WHERE account_code LIKE '44551%'), 0) AS settled
FROM filed JOIN document ON metadata->>'settles' = period_id
JOIN journal_entry_header h ON source_doc_id = document.id AND decision <> 'REJECTED'
JOIN journal_entry_line ON header_id = h.id
WHERE state IN ('SUBMITTED', 'RECTIFIED')
GROUP BY period_id, due
HAVING coalesce(sum(credit - debit) FILTER (WHERE account_code LIKE '44551%'), 0) <> coalesce(due::numeric, 0);

-- period_fits: A closed period waits for no approval, and each tax form that counts as filed has its return.
SELECT period.id, h.label AS what
FROM period JOIN journal_entry_header h ON entry_date BETWEEN start_date AND end_date AND decision = 'PENDING'
WHERE stage = 'closed' AND (type = 'EXERCICE' OR type = 'TVA' AND EXISTS (
  SELECT FROM journal_entry_line WHERE header_id = h.id AND account_code ~ '^445[267]'))
UNION ALL
SELECT period_id, form_code FROM fiscal_obligation obligation JOIN ref_fiscal_form ON code = form_code
WHERE status = 'FILED' AND form_type <> 'FORMALITE' AND NOT EXISTS (SELECT FROM fiscal_declaration told
  WHERE told.period_id = obligation.period_id AND told.form_code = obligation.form_code AND submitted_at IS NOT NULL);

-- named_exists: What a record names is there.
SELECT * FROM (
  SELECT id, 'entry' AS what, metadata->>'entry_id' AS name,
    EXISTS (SELECT FROM journal_entry_header h WHERE h.id = recon.metadata->>'entry_id') AS is_there
  FROM reconciliation_group recon WHERE metadata ? 'entry_id'
  UNION ALL
  SELECT id, 'other half', metadata->>'paired_txn_id', EXISTS (SELECT FROM reconciliation_group other
    WHERE other.txn_id = recon.metadata->>'paired_txn_id' AND other.metadata->>'paired_txn_id' = recon.txn_id)
  FROM reconciliation_group recon WHERE metadata ? 'paired_txn_id'
  UNION ALL
  SELECT id, 'sale', metadata->>'sold_by', EXISTS (SELECT FROM document WHERE document.id = asset.metadata->>'sold_by')
  FROM fixed_asset asset WHERE metadata ? 'sold_by'
  UNION ALL
  SELECT asset.id, 'credit note', note, EXISTS (SELECT FROM document WHERE document.id = note)
  FROM fixed_asset asset, jsonb_object_keys(metadata->'credits') AS note
  UNION ALL
  SELECT id, 'equipment', metadata->>'removes', EXISTS (SELECT FROM fixed_asset WHERE fixed_asset.id = d.metadata->>'removes')
  FROM document d WHERE metadata ? 'removes' AND stage <> 'cancelled'
  UNION ALL
  SELECT id, 'period', metadata->>'settles', EXISTS (SELECT FROM period WHERE period.id = d.metadata->>'settles')
  FROM document d WHERE metadata ? 'settles'
  UNION ALL
  SELECT id, 'piece', name, EXISTS (SELECT FROM document WHERE document.id = name)
  FROM document d, LATERAL (SELECT coalesce(metadata->>'reverses', metadata->>'mirrors') AS name) AS told WHERE name IS NOT NULL
  UNION ALL
  SELECT txn.id, 'its entry', header_id, EXISTS (SELECT FROM journal_entry_header h
    WHERE h.id = txn.header_id AND source_txn_id = txn.id)
  FROM bank_transaction txn WHERE header_id IS NOT NULL
) AS named WHERE NOT is_there;

-- own_numbers: No number of an own invoice is given twice, and none that was given here is left out. The last one of a
-- series may be given anew.
WITH given AS MATERIALIZED (
  SELECT id, sequence - 'number' AS series, (sequence->>'number')::integer AS number
  FROM document CROSS JOIN LATERAL (SELECT metadata->'sequence' AS sequence) AS told WHERE metadata ? 'sequence'
)
SELECT series, number, 'given twice' AS what FROM given GROUP BY series, number HAVING count(*) > 1
UNION ALL
SELECT sequence - 'number', (sequence->>'number')::integer, 'left out'
FROM audit_change CROSS JOIN LATERAL (SELECT before #> '{metadata,sequence}' AS sequence) AS gone
WHERE table_name = 'document' AND op = 'delete' AND sequence IS NOT NULL AND EXISTS (
  SELECT FROM given WHERE series = sequence - 'number' AND number > (sequence->>'number')::integer
) AND NOT EXISTS (SELECT FROM given WHERE series = sequence - 'number' AND number = (sequence->>'number')::integer);

-- bank_is_printed: Between the first and the last balance that the bank printed, the books and what waits moved as much as
-- the bank, where each statement begins with the balance that the one before ended with.
WITH told AS MATERIALIZED (
  SELECT account.id AS account, document_id, min(balance.day) AS first_day, max(balance.day) AS last_day,
    (array_agg(balance.amount ORDER BY balance.day))[1] AS opening,
    (array_agg(balance.amount ORDER BY balance.day DESC))[1] AS closing
  FROM v_printed_balance balance JOIN document statement ON statement.id = document_id
  JOIN source_file file ON file.id = source_file_id
  JOIN bank_account account ON account.iban = replace(extract_json->>'iban', ' ', '')
  WHERE counts(statement)
  GROUP BY account.id, document_id
  HAVING count(*) = 2 AND bool_and(currency = 'EUR') AND min(balance.day) < max(balance.day)
    AND opens_day(document_id, min(balance.day))
), chain AS (
  SELECT account, min(first_day) AS first_day, max(last_day) AS last_day, array_agg(document_id) AS statements,
    (array_agg(closing ORDER BY last_day DESC))[1] - (array_agg(opening ORDER BY first_day))[1] AS printed
  FROM (SELECT *, lag(closing) OVER (PARTITION BY account ORDER BY first_day, last_day) AS before FROM told) AS one
  GROUP BY account HAVING bool_and(coalesce(before, opening) = opening)
), moved AS (
  SELECT account, txn.amount FROM chain JOIN bank_transaction txn ON bank_account_id = account
  JOIN document statement ON statement.id = document_id AND counts(statement)
  WHERE document_id = ANY (statements) OR value_date > first_day AND value_date < last_day
  UNION ALL
  SELECT account, debit - credit FROM chain JOIN journal_entry_line ON bank_account_id = account
  JOIN journal_entry_header h ON h.id = header_id
  WHERE account_code LIKE '512%' AND source_txn_id IS NULL AND reversal_of_header_id IS NULL
    AND decision <> 'REJECTED' AND journal_code <> 'AN' AND entry_date BETWEEN first_day AND last_day
)
SELECT account, first_day, last_day, printed, coalesce(sum(amount), 0) AS moved
FROM chain LEFT JOIN moved USING (account)
GROUP BY account, first_day, last_day, printed HAVING printed <> coalesce(sum(amount), 0);
