-- A second instalment was prepared as nothing to pay while the last tax was unknown: it is asked for after all.
UPDATE fiscal_declaration SET state = 'NEEDS_REVISION', payable = NULL
WHERE form_code = '2571' AND state = 'PREPARED' AND submitted_at IS NULL AND payable = 0
  AND payload_json #>> '{2571,rang,amount}' = '2' AND NOT payload_json->'2571' ? 'impot_reference';
