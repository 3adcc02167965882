-- From which to which day each bank statement tells of an account.
CREATE VIEW v_statement_days AS
SELECT bank_account_id, document_id, min(value_date) AS first, max(value_date) AS last
FROM bank_transaction JOIN document ON document.id = document_id
WHERE counts(document)
GROUP BY bank_account_id, document_id
UNION ALL
-- In a quiet month a statement has balances only.
SELECT document.metadata->>'bank_account_id', document.id, days.first, days.last
FROM document JOIN source_file file ON file.id = source_file_id
-- Summed up for each statement: grouped all together, large books were sorted for it.
CROSS JOIN LATERAL (
  SELECT min(day #>> '{}')::date AS first, max(day #>> '{}')::date AS last
  FROM jsonb_path_query(extract_json, '$.operations[*].date_operation') AS day
  HAVING count(*) > 0) AS days
WHERE nature = 'RELEVE_BANCAIRE' AND counts(document) AND document.metadata ? 'bank_account_id'
  AND NOT EXISTS (SELECT 1 FROM bank_transaction WHERE document_id = document.id);
