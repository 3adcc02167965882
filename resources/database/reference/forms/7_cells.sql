-- Sums are worked out in printed order, after everything that the books or the user give.
INSERT INTO ref_fiscal_form_cell (form_code, cell_ref, pdf_code, column_type, cell_label, row_type,
  display_order, depth, computed, rule, calc_order)
SELECT form, coalesce(ref, 'titre_' || place),
  CASE WHEN ref ~ '^[0-9A-Z]{2,3}$' THEN ref END,
  column_type, label,
  CASE WHEN ref IS NULL THEN 'SECTION' WHEN rule ~ '^(=|<|\d+%)' THEN 'CALCULATION'
    ELSE 'DECLARATIVE' END,
  place, depth, coalesce(rule ~ '^(=|<|\d+%)', false),
  pg_temp.read_rule(rule,
    CASE WHEN form IN ('2050', '2051', '2033A') THEN 'closing' ELSE 'period' END),
  CASE WHEN rule ~ '^(=|\d+%)' THEN place END
FROM printed_cell;

UPDATE ref_fiscal_form SET is_active = true
WHERE code IN (SELECT form_code FROM ref_fiscal_form_cell);

UPDATE ref_fiscal_form SET payable_cell = payable.cell_ref
FROM (VALUES ('CA3', '32_TAXE'), ('CA12', '54_TAXE'), ('2571', 'total_a_payer'),
  ('2572', 'solde_a_payer')) AS payable (form_code, cell_ref)
WHERE code = form_code;

-- Signs that French sets apart stay on the line of their word.
UPDATE ref_fiscal_form SET label = regexp_replace(label, ' ([:;%€])', U&'\00A0\\1', 'g');
UPDATE ref_fiscal_form_cell
SET cell_label = regexp_replace(cell_label, ' ([:;%€])', U&'\00A0\\1', 'g');
