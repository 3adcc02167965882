-- The few that take deposits off are asked about with each new file.
CREATE INDEX ON document (id) WHERE metadata->'answers' ? 'advance_to_deduct';
