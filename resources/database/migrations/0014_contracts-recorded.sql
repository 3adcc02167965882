-- Every contract is recorded by itself now, not loans alone.
UPDATE document SET metadata = metadata - 'loan_recorded' || '{"contract_recorded": true}'
WHERE metadata ? 'loan_recorded';
