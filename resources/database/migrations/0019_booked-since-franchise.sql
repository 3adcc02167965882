-- What was approved without VAT after a franchise had ended is asked about when the company opens next.
UPDATE fiscal_settings SET metadata = metadata || '{"franchise_left": true}'
WHERE assujetti_tva AND tva_depuis IS NOT NULL;
