-- What is owed today: invoices with something left, less credit notes and what was paid too much. All screens
-- that tell what clients owe, or what suppliers get, add up its "open_balance". Where a client has more to get
-- back than to pay he is one who gets money: his rows change their direction, and with it their sign.
CREATE VIEW v_owed AS
SELECT id, CASE WHEN NOT is_turned THEN direction WHEN direction = 'CLIENT' THEN 'FOURNISSEUR' ELSE 'CLIENT' END
    AS direction,
  party_id, third_party_name, nature, doc_date, due_date, sign * amount AS amount,
  sign * total_paid AS total_paid, sign * open_balance AS open_balance,
  CASE WHEN open_balance > 0 AND is_turned THEN 'credit' WHEN open_balance > 0 THEN payment_status
    WHEN is_turned OR nature NOT LIKE 'AVOIR_%' THEN 'refund' ELSE 'credit' END AS payment_status,
  CASE WHEN is_turned THEN 0 ELSE days_overdue END AS days_overdue,
  -- A credit comes off what is late longest.
  CASE WHEN is_turned THEN 'not_due' WHEN open_balance < 0 THEN oldest ELSE due_bucket END AS due_bucket,
  CASE WHEN is_turned THEN 'none' ELSE relance_priority END AS relance_priority, source_origin, storage_url
FROM (
  SELECT *, sum(open_balance) OVER party < 0 AS is_turned,
    first_value(due_bucket) OVER (party ORDER BY days_overdue DESC) AS oldest
  FROM v_open_invoices
  WHERE abs(open_balance) > 0.01
  WINDOW party AS (PARTITION BY direction, coalesce(party_id, third_party_name, id))
) AS open
CROSS JOIN LATERAL (SELECT CASE WHEN is_turned THEN -1 ELSE 1 END AS sign) AS side;
