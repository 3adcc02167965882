-- What a return says is worked out when somebody looks, until it was noted as filed.
UPDATE fiscal_declaration SET to_check = '{}', named = '[]' WHERE submitted_at IS NULL;
ALTER TABLE fiscal_declaration DROP COLUMN to_tell;
UPDATE audit_change SET before = before - 'to_tell'
WHERE table_name = 'fiscal_declaration' AND before ? 'to_tell';
