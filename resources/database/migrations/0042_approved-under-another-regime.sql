-- What was approved while the company counted as in franchise by mistake, or as charging VAT, is asked about when it
-- opens next.
UPDATE fiscal_settings SET metadata = metadata || '{"franchise_left": true}'
WHERE EXISTS (SELECT FROM audit_change
  WHERE table_name = 'fiscal_settings' AND op = 'update' AND before ? 'assujetti_tva');
