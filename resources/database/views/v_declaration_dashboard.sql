-- Obligations with the return that counts; none of what someone else keeps.
CREATE VIEW v_declaration_dashboard AS
SELECT o.period_id, p.type AS period_type, p.start_date, o.form_code, f.label AS form_label,
  f.form_type, o.due_date, o.status AS obligation_status,
  d.id AS declaration_id, d.state AS declaration_state, d.payable, d.payable AS payable_display,
  d.entry_count, sf.filename AS artifact_filename, d.submitted_at
FROM fiscal_obligation o
JOIN period p ON p.id = o.period_id
JOIN ref_fiscal_form f ON f.code = o.form_code
LEFT JOIN LATERAL (
  SELECT * FROM fiscal_declaration
  WHERE period_id = o.period_id AND form_code = o.form_code AND state <> 'ARCHIVED'
  ORDER BY created_at DESC, id DESC LIMIT 1
) d ON true
LEFT JOIN source_file sf ON sf.id = d.source_file_id
WHERE NOT p.managed_externally
  AND NOT EXISTS (
    SELECT FROM period exercise
    WHERE exercise.type = 'EXERCICE' AND exercise.managed_externally
      AND p.end_date BETWEEN exercise.start_date AND exercise.end_date
  );
