CREATE VIEW v_pending_schedules AS
SELECT s.due_date, c.id AS commitment_id, c.label AS commitment_label, c.type AS commitment_type,
  tp.name AS third_party_name, s.amount
FROM commitment_schedule s
JOIN commitment c ON c.id = s.commitment_id
LEFT JOIN third_party tp ON tp.id = c.third_party_id
WHERE s.paid_at IS NULL AND c.status = 'ACTIVE';
