-- The balances that bank statements print, as they were read from them.
CREATE VIEW v_printed_balance AS
SELECT d.id AS document_id, place, (operation->>'date_operation')::date AS day,
  coalesce(operation->>'libelle', '') AS label,
  coalesce(nullif(operation->>'poste', ''), 'PRINCIPAL') AS poste,
  coalesce(operation->>'currency', 'EUR') AS currency,
  -- Some statements print a minus before their debits too.
  abs((operation->>'montant')::numeric)
    * CASE operation->>'sens' WHEN 'DEBIT' THEN -1 ELSE 1 END AS amount
FROM document d
JOIN source_file sf ON sf.id = d.source_file_id
CROSS JOIN jsonb_array_elements(sf.extract_json->'operations') WITH ORDINALITY AS one (operation, place)
WHERE operation->>'type' = 'SOLDE';
