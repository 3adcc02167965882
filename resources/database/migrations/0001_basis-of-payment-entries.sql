-- Digest of the reconciliation and the pieces that the entry of a payment was written from: an
-- approved one is corrected only when these have changed.
ALTER TABLE journal_entry_header ADD COLUMN basis text;

-- What the books lack is counted at each change.
CREATE INDEX ON journal_entry_header (entry_date) WHERE decision = 'PENDING';
CREATE INDEX ON bank_transaction (document_id) WHERE header_id IS NULL;
