-- Each change asks for the names that its owner said are his company's, and for payments that a receipt had told.
CREATE INDEX ON document (id) WHERE metadata->'answers' ? 'orientation_undetermined';
CREATE INDEX ON reconciliation_group (id) WHERE metadata ? 'of_receipt';
