-- What clients and suppliers owed when the books began: lines of opening balances, and what another program's
-- entries left. Without deposits (409, 419) and what nobody had billed yet (408, 418), which no payment settles.
-- A payment counts as soon as it was told, approved or not. Of 1 200 that were paid twice, 1 200 come back: a row
-- of its own, without an amount. What was paid and came back is owed again.
CREATE VIEW v_former_invoices AS
WITH opening AS (
  SELECT d.id, is_client, account_code, l.third_party_id, coalesce(tp.name, nullif(l.label, '')) AS third_party_name,
    d.nature, coalesce(d.doc_date, h.entry_date) AS doc_date, d.due_date, abs(debited) AS amount,
    sign(debited) AS side, abs(debited) - lettered AS open,
    count(*) OVER (PARTITION BY d.id, account_code, l.third_party_id) > count(*) OVER (
      PARTITION BY d.id, account_code, l.third_party_id, sign(debited)) AS is_mixed,
    sum(abs(debited) - lettered) OVER (
      PARTITION BY d.id, account_code, l.third_party_id, sign(debited) ORDER BY l.id) AS up_to_here,
    lead(l.id) OVER (
      PARTITION BY d.id, account_code, l.third_party_id, sign(debited) ORDER BY l.id) IS NULL AS is_last,
    sf.storage_url
  FROM document d
  JOIN journal_entry_header h ON h.source_doc_id = d.id AND h.decision <> 'REJECTED'
  JOIN journal_entry_line l ON l.header_id = h.id AND l.account_code ~ '^4[01]($|[^89])'
  CROSS JOIN LATERAL (SELECT l.account_code LIKE '41%' AS is_client, l.debit - l.credit AS debited,
    coalesce((SELECT sum(amount) FROM lettering_item WHERE entry_line_id = l.id), 0) AS lettered) AS owed
  LEFT JOIN source_file sf ON sf.id = d.source_file_id
  LEFT JOIN third_party tp ON tp.id = l.third_party_id
  WHERE d.nature = 'OPENING_BALANCES'
    AND counts(d)
),
-- What isn't lettered of their payments, and of entries that give them up: what waits for approval, and what was
-- paid too much.
paid AS (
  SELECT doc_id, l.account_code, l.third_party_id, sum(sign(l.debit - l.credit) * (l.debit + l.credit
    - coalesce((SELECT sum(amount) FROM lettering_item WHERE entry_line_id = l.id), 0))) AS debited
  FROM (
    SELECT item.doc_id, l.id AS line
    FROM document d
    JOIN reconciliation_item item ON item.doc_id = d.id
    JOIN reconciliation_group settlement ON settlement.id = item.group_id
    JOIN journal_entry_header payment ON payment.source_txn_id = settlement.txn_id
    JOIN journal_entry_line l ON l.header_id = payment.id AND l.account_code ~ '^4[01]'
    -- What was moved beyond all that was told has a line of its own, with the first piece.
    WHERE d.nature = 'OPENING_BALANCES' AND (l.debit + l.credit = item.amount OR NOT EXISTS (
      SELECT FROM reconciliation_item other WHERE other.group_id = item.group_id AND other.doc_id IS NOT NULL
        AND (other.amount = l.debit + l.credit OR other.item_no < item.item_no)))
    UNION
    SELECT settled_doc_id, id FROM journal_entry_line WHERE settled_doc_id IS NOT NULL
  ) AS told
  JOIN journal_entry_line l ON l.id = line
  JOIN standing_entries() h ON h.id = l.header_id
  GROUP BY doc_id, l.account_code, l.third_party_id
),
settled AS (
  SELECT opening.*, greatest(-side * coalesce(debited, 0), CASE WHEN is_mixed THEN 0 END) AS free
  FROM opening LEFT JOIN paid ON doc_id = opening.id AND paid.account_code = opening.account_code
    AND paid.third_party_id IS NOT DISTINCT FROM opening.third_party_id
)
SELECT id, CASE WHEN is_client THEN 'CLIENT' ELSE 'FOURNISSEUR' END AS direction, third_party_id,
  third_party_name, nature, doc_date, due_date, way * one.amount AS amount, way * one.open AS open_balance, storage_url,
  account_code
FROM settled
CROSS JOIN LATERAL (SELECT CASE WHEN is_client THEN side ELSE -side END AS way) AS direction
CROSS JOIN LATERAL (
  SELECT settled.amount, greatest(least(settled.open, up_to_here - greatest(free, 0)), 0)
    + CASE WHEN is_last THEN greatest(-free, 0) ELSE 0 END AS open
  UNION ALL
  SELECT 0, up_to_here - free WHERE is_last AND free > up_to_here
) AS one
WHERE abs(one.open) > 0.01
UNION ALL
SELECT document_id, side.direction, debt.third_party_id, tp.name, debt.nature, day, NULL,
  CASE WHEN open * owed > 0 THEN side.sign * owed ELSE 0 END,
  side.sign * open, sf.storage_url, account_code
FROM v_former_debt debt
JOIN third_party tp ON tp.id = debt.third_party_id
JOIN document d ON d.id = document_id
LEFT JOIN source_file sf ON sf.id = d.source_file_id
CROSS JOIN LATERAL (SELECT
  CASE WHEN account_code LIKE '41%' THEN 'CLIENT' ELSE 'FOURNISSEUR' END AS direction,
  CASE WHEN account_code LIKE '41%' THEN 1 ELSE -1 END AS sign) AS side
WHERE open <> 0 AND account_code ~ '^4[01]($|[^89])';
