-- Instalments of corporate tax that were prepared or filed, and what was paid of them. No entry tells what is
-- owed of one until the tax of its exercise is booked: from then on account 444 holds what is left.
CREATE VIEW v_tax_instalments AS
SELECT told.due_date, told.payable, least(told.payable, CASE
    -- A notice of it is owed in its place.
    WHEN EXISTS (
      SELECT FROM document notice
      JOIN journal_entry_header h ON h.source_doc_id = notice.id AND h.decision <> 'REJECTED'
      JOIN journal_entry_line l ON l.header_id = h.id AND l.account_code LIKE '444%'
      WHERE notice.nature = 'AVIS_FISCAL' AND counts(notice) AND abs(l.debit - told.payable) < 1
        AND abs(coalesce(notice.due_date, notice.doc_date) - told.due_date) < 45) THEN told.payable
    ELSE paid_with(ARRAY(
      SELECT id FROM fiscal_declaration
      WHERE period_id = told.period_id AND form_code = told.form_code), 'infinity') END) AS paid
FROM v_declaration_dashboard told
WHERE form_code = '2571' AND obligation_status <> 'EXEMPT' AND payable > 0
  -- The last one may fall due up to 15 days after its exercise.
  AND NOT EXISTS (
    SELECT FROM period exercise
    WHERE type = 'EXERCICE' AND stage = 'closed' AND exercise.end_date >= told.due_date - 15)
  AND NOT EXISTS (
    SELECT FROM journal_entry_header h
    JOIN journal_entry_line tax ON tax.header_id = h.id AND tax.account_code LIKE '695%' AND tax.debit > 0
    JOIN journal_entry_line owed ON owed.header_id = h.id AND owed.account_code LIKE '444%'
    WHERE h.decision <> 'REJECTED' AND h.entry_date >= told.due_date - 15
      AND h.reversal_of_header_id IS NULL AND NOT EXISTS (
        SELECT FROM journal_entry_header reversal WHERE reversal.reversal_of_header_id = h.id));
