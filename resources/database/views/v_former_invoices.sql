-- What clients and suppliers owed when the books began: lines of opening balances, and what another program's
-- entries left. Without deposits (409, 419) and what nobody had billed yet (408, 418), which no payment settles.
CREATE VIEW v_former_invoices AS
SELECT id, CASE WHEN is_client THEN 'CLIENT' ELSE 'FOURNISSEUR' END AS direction, third_party_id,
  third_party_name, nature, doc_date, due_date, amount, amount - sign(amount) * lettered AS open_balance,
  storage_url
FROM (
  SELECT d.id, is_client, l.third_party_id, coalesce(tp.name, nullif(l.label, '')) AS third_party_name,
    d.nature, coalesce(d.doc_date, h.entry_date) AS doc_date, d.due_date,
    CASE WHEN is_client THEN l.debit - l.credit ELSE l.credit - l.debit END AS amount,
    coalesce((SELECT sum(amount) FROM lettering_item WHERE entry_line_id = l.id), 0) AS lettered,
    sf.storage_url
  FROM document d
  JOIN journal_entry_header h ON h.source_doc_id = d.id AND h.decision <> 'REJECTED'
  JOIN journal_entry_line l ON l.header_id = h.id AND l.account_code ~ '^4[01]($|[^89])'
  CROSS JOIN LATERAL (SELECT l.account_code LIKE '41%' AS is_client) AS side
  LEFT JOIN source_file sf ON sf.id = d.source_file_id
  LEFT JOIN third_party tp ON tp.id = l.third_party_id
  WHERE d.nature = 'OPENING_BALANCES'
    AND d.stage NOT IN ('draft', 'rejected', 'reversed', 'cancelled')
) AS opening
WHERE abs(amount) - lettered > 0.01
UNION ALL
SELECT document_id, side.direction, debt.third_party_id, tp.name, debt.nature, day, NULL, side.sign * owed,
  side.sign * open, sf.storage_url
FROM v_former_debt debt
JOIN third_party tp ON tp.id = debt.third_party_id
JOIN document d ON d.id = document_id
LEFT JOIN source_file sf ON sf.id = d.source_file_id
CROSS JOIN LATERAL (SELECT
  CASE WHEN account_code LIKE '41%' THEN 'CLIENT' ELSE 'FOURNISSEUR' END AS direction,
  CASE WHEN account_code LIKE '41%' THEN 1 ELSE -1 END AS sign) AS side
WHERE open * owed > 0 AND account_code ~ '^4[01]($|[^89])';
