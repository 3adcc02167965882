-- What customers pay for invoices that a till counts is for that one's papers, and names the invoices.
CREATE INDEX ON reconciliation_group (id) WHERE metadata ? 'on_account';
CREATE INDEX ON reconciliation_group USING gin ((metadata -> 'on_account')) WHERE metadata ? 'on_account';
-- Payments of before name none, and nobody noted who had paid at the desk.
UPDATE fiscal_settings SET metadata = metadata || '{"payments_unnamed": true}'
WHERE EXISTS (SELECT FROM document WHERE stage = 'rejected' AND metadata #>> '{answers,invoices_counted,answer}' = 'reject');
