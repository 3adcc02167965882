-- Each bill that nobody has paid asks for its supplier's payments on 471.
CREATE INDEX ON reconciliation_group (txn_id) WHERE metadata ->> 'mode' = 'WAITING_471';
