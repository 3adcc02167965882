-- Lines as the legal export shows them. A closed year keeps the names of third parties and the numbers of banks that
-- it was handed over with, whatever they are called since.
CREATE VIEW v_ecritures_normalisees AS
WITH former AS (
  SELECT DISTINCT ON (exercise.id, table_name, row_id) exercise.id AS exercise_id, row_id, before
  FROM period exercise
  JOIN audit_action action ON action.action_at > exercise.closed_at
  JOIN audit_change USING (correlation_id)
  WHERE exercise.type = 'EXERCICE' AND op = 'update'
    AND (table_name = 'third_party' AND before ? 'name' OR table_name = 'bank_account' AND before ? 'fec_account')
  ORDER BY exercise.id, table_name, row_id, audit_change.id)
SELECT l.header_id, l.id AS line_id, l.line_no, h.ecriture_num, h.entry_date, h.journal_code,
  CASE WHEN l.account_code LIKE '512%' THEN coalesce(
      CASE WHEN bank.before IS NULL THEN ba.fec_account ELSE bank.before->>'fec_account' END, l.account_code)
    ELSE l.account_code END AS account_code,
  a.label AS account_label,
  l.third_party_id, coalesce(party.before->>'name', tp.name) AS third_party_name,
  h.piece_ref, h.piece_date, d.nature AS doc_nature,
  coalesce(nullif(l.label, ''), h.label) AS line_label,
  l.debit, l.credit, h.decision, h.approved_at,
  lettering.code AS lettering_code, lettering.lettered_at AS lettering_date,
  l.currency, l.currency_amount
FROM journal_entry_line l
JOIN journal_entry_header h ON h.id = l.header_id
JOIN ref_account a ON a.code = l.account_code
LEFT JOIN bank_account ba ON ba.id = l.bank_account_id
LEFT JOIN third_party tp ON tp.id = l.third_party_id
LEFT JOIN former bank ON bank.exercise_id = h.exercise_id AND bank.row_id = l.bank_account_id
LEFT JOIN former party ON party.exercise_id = h.exercise_id AND party.row_id = l.third_party_id
LEFT JOIN document d ON d.id = h.source_doc_id
LEFT JOIN (
  SELECT DISTINCT ON (i.entry_line_id) i.entry_line_id, g.code, g.lettered_at
  FROM lettering_item i JOIN lettering_group g ON g.id = i.group_id
  ORDER BY i.entry_line_id, g.lettered_at DESC, i.id DESC
) lettering ON lettering.entry_line_id = l.id;
