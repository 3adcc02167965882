-- Who deposits accounts at the court follows from the legal form, not from the tax.
ALTER TABLE ref_fiscal_obligation_rule ADD COLUMN legal_form text[];

INSERT INTO fiscal_obligation (period_id, form_code, due_date, status)
SELECT period.id, form.code, due, CASE WHEN due < current_date THEN 'LATE' ELSE 'PENDING' END
FROM company, period, ref_fiscal_form form,
  LATERAL (SELECT (end_date + 1 + interval '7 months' - interval '1 day')::date AS due) AS day
WHERE form.code = 'DEPOT_COMPTES' AND period.type = 'EXERCICE' AND period.stage = 'open'
  AND NOT managed_externally AND legal_form IN ('SARL', 'EURL', 'SAS', 'SASU', 'SA', 'SELARL', 'SELAS')
ON CONFLICT DO NOTHING;

DELETE FROM fiscal_obligation obligation USING company
WHERE form_code = 'DEPOT_COMPTES' AND status IN ('PENDING', 'LATE')
  AND legal_form IN ('Entrepreneur individuel', 'SNC', 'SCI', 'Association')
  AND NOT EXISTS (SELECT FROM fiscal_declaration declaration
    WHERE declaration.period_id = obligation.period_id AND declaration.form_code = 'DEPOT_COMPTES');
