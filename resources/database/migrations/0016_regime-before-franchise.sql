-- Companies in franchise tell by which rhythm they declared VAT before: their returns of then stay due.
UPDATE fiscal_settings SET metadata = metadata || jsonb_build_object('former', jsonb_build_object('taxed',
  (SELECT jsonb_build_object('since', min(start_date), 'regime', CASE
     WHEN max(end_date - start_date) < 31 THEN 'MENSUEL'
     WHEN max(end_date - start_date) < 92 THEN 'TRIMESTRIEL' ELSE 'SIMPLIFIE' END)
   FROM period WHERE type = 'TVA')))
WHERE regime_tva = 'FRANCHISE' AND tva_depuis IS NOT NULL
  AND EXISTS (SELECT FROM period WHERE type = 'TVA');
