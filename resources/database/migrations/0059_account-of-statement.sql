-- Each statement names its account: one of a quiet month has no movement that would, nor an IBAN in many exports.
UPDATE document SET metadata = metadata || jsonb_build_object('bank_account_id', account_id)
FROM (
  SELECT statement.id, coalesce(
    (SELECT bank_account_id FROM bank_transaction
     WHERE document_id = statement.id AND bank_account_id IS NOT NULL LIMIT 1),
    (SELECT account.id FROM source_file file
     JOIN bank_account account ON account.iban = replace(extract_json->>'iban', ' ', '')
     WHERE file.id = source_file_id)) AS account_id
  FROM document statement WHERE nature = 'RELEVE_BANCAIRE') AS known
WHERE document.id = known.id AND account_id IS NOT NULL;
