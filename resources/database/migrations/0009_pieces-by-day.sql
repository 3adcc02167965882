-- How many pieces each day has is told from this alone.
CREATE INDEX ON document (doc_date, stage);
DROP INDEX document_doc_date_idx;
