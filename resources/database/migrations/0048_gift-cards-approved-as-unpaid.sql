-- A till's closing that was approved before gift cards counted as paid keeps the total of its entry: a line without
-- category takes nothing off. Else its payments would be corrected, and returns that were filed with them.
UPDATE source_file SET extract_json = jsonb_set(extract_json, '{lignes_economiques}', (
  SELECT jsonb_agg(CASE WHEN line->>'accounting_category' = 'bons_cadeaux'
      AND coalesce(line->>'montant_ht', line->>'montant_ttc') LIKE '-%'
    THEN line - 'accounting_category' ELSE line END ORDER BY place)
  FROM jsonb_array_elements(extract_json->'lignes_economiques') WITH ORDINALITY AS told (line, place)))
WHERE extract_json @> '{"lignes_economiques": [{"accounting_category": "bons_cadeaux"}]}' AND EXISTS (
  SELECT FROM document JOIN journal_entry_header header ON source_doc_id = document.id
  WHERE source_file_id = source_file.id AND journal_code = 'VE' AND decision = 'APPROVED' AND NOT EXISTS (
    SELECT FROM journal_entry_line WHERE header_id = header.id AND account_code LIKE '4197%' AND debit > 0));
