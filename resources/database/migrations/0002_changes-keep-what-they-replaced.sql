-- What a change brought stands in the row itself; the history needs what it replaced.
UPDATE audit_change SET before = (
  SELECT jsonb_object_agg(name, value) FROM jsonb_each(before) AS old (name, value)
  WHERE after -> name IS DISTINCT FROM value)
WHERE op = 'update';
ALTER TABLE audit_change DROP COLUMN after;
-- Gives the room back.
CLUSTER audit_change USING audit_change_pkey;
ALTER TABLE audit_change SET WITHOUT CLUSTER;
