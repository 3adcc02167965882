-- Each piece is compared with those of its amount, and with those that bear its number.
CREATE INDEX ON document (amount);
CREATE INDEX ON document (original_amount) WHERE original_amount IS NOT NULL;
CREATE INDEX ON document (third_party_id, regexp_replace(lower(metadata ->> 'invoice_number'), '[^a-z0-9]', '', 'g'));
DROP INDEX document_third_party_id_idx;
