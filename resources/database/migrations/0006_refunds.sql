-- The amount of a piece has no sign: notices and payslips below zero say so beside it.
UPDATE document piece SET metadata = piece.metadata || '{"is_refund": true}'
FROM source_file file
WHERE file.id = source_file_id
  AND (nature = 'AVIS_FISCAL' AND extract_json ->> 'montant_a_payer' LIKE '-%'
    OR nature = 'BULLETIN_PAIE' AND extract_json ->> 'net_a_payer' LIKE '-%');
