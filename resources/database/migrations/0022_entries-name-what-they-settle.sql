-- A debt that is given up, or a discount, ends an invoice without a payment: the line says which one.
ALTER TABLE journal_entry_line ADD COLUMN settled_doc_id text REFERENCES document ON DELETE SET NULL;
CREATE INDEX ON journal_entry_line (settled_doc_id) WHERE settled_doc_id IS NOT NULL;
