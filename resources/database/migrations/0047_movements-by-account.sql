-- The first and last days of an account are read from this alone.
CREATE INDEX ON bank_transaction (bank_account_id, value_date);
DROP INDEX bank_transaction_bank_account_id_idx;
