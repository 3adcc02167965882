-- A movement's day stood in two columns. The history keeps the rows of both kinds, and puts them back as they were.
UPDATE bank_transaction SET value_date = operation_date WHERE operation_date <> value_date OR value_date IS NULL;
ALTER TABLE bank_transaction DROP COLUMN operation_date;
UPDATE audit_change SET before = before - 'operation_date'
WHERE table_name = 'bank_transaction' AND before ? 'operation_date';
