-- Only the net value of the whole balance sheet is a total of its own: it equals the other side.
INSERT INTO printed_cell
SELECT form, place + shift, depth, label, column_type,
  CASE column_type WHEN 'BRUT' THEN gross_box WHEN 'AMORT' THEN loss_box
    ELSE gross_box || '_NET' END,
  CASE column_type WHEN 'BRUT' THEN gross WHEN 'AMORT' THEN loss
    ELSE CASE WHEN gross_box IN ('110', 'CO') THEN '== ' ELSE '= ' END || gross_box
      || coalesce(' - ' || loss_box, '') END, years
FROM gross_and_net,
  (VALUES ('BRUT', 0), ('AMORT', 1), ('NET_N', 2)) AS column_of (column_type, shift)
WHERE column_type <> 'AMORT' OR loss_box IS NOT NULL;

INSERT INTO ref_fiscal_form_cell (form_code, cell_ref, pdf_code, column_type, cell_label, row_type,
  display_order, depth, computed, cross_refs, rule, calc_order, valid_from, valid_to)
SELECT form, coalesce(ref, 'titre_' || place),
  coalesce(code, CASE WHEN ref ~ '^[0-9A-Z]{2,3}$' THEN ref END),
  column_type, label,
  CASE WHEN ref IS NULL THEN 'SECTION' WHEN column_type = 'EDI' THEN 'EDI_ONLY'
    WHEN first_rule ~ '^(=|<|\w+%|losses)' THEN 'CALCULATION' ELSE 'DECLARATIVE' END,
  place, depth, coalesce(first_rule ~ '^(=|<|\w+%|losses|instalment|reduced_rate)', false), links,
  pg_temp.read_rule(form, ref, ltrim(rule, '> '),
    CASE WHEN form IN ('2050', '2051', '2033A') THEN 'closing' ELSE 'period' END),
  0,
  CASE WHEN years ~ '^since' THEN make_date(right(years, 4)::integer, 1, 1) ELSE '-infinity' END,
  CASE WHEN years ~ '^until' THEN make_date(right(years, 4)::integer, 12, 31) ELSE 'infinity' END
FROM printed_cell, LATERAL (SELECT regexp_replace(rule, '^[A-Z ]+: ', '') AS first_rule) AS told;

DO $$
DECLARE
  lost record;
BEGIN
  FOR lost IN
    SELECT cell.form_code, cell.cell_ref, coalesce(term ->> 'ref', term ->> 'cell') AS missing
    FROM ref_fiscal_form_cell cell,
      jsonb_path_query(cell.rule, 'strict $.** ? (exists (@.ref) || exists (@.cell))') AS term
    WHERE NOT EXISTS (SELECT FROM ref_fiscal_form_cell other
      WHERE other.form_code = coalesce(term ->> 'form', cell.form_code)
        AND other.cell_ref = coalesce(term ->> 'ref', term ->> 'cell'))
  LOOP
    RAISE 'Cell % of form % draws on %, which no form has', lost.cell_ref, lost.form_code, lost.missing;
  END LOOP;
END $$;

-- Every cell comes after those that it draws on.
DO $$
BEGIN
  FOR step IN 1..40 LOOP
    UPDATE ref_fiscal_form_cell cell SET calc_order = step
    WHERE calc_order = step - 1 AND EXISTS (
      SELECT FROM jsonb_path_query(cell.rule, 'strict $.** ? (exists (@.ref))') AS term
      JOIN ref_fiscal_form_cell source ON source.cell_ref = term ->> 'ref'
        AND source.form_code = coalesce(term ->> 'form', cell.form_code)
      WHERE source.calc_order = step - 1);
    EXIT WHEN NOT FOUND;
  END LOOP;
  IF EXISTS (SELECT FROM ref_fiscal_form_cell WHERE calc_order = 40) THEN
    RAISE 'Cells of the forms draw on each other in a circle.';
  END IF;
END $$;
UPDATE ref_fiscal_form_cell SET calc_order = 100 WHERE rule ->> 'kind' = 'nothing';

UPDATE ref_fiscal_form SET is_active = true
WHERE code IN (SELECT form_code FROM ref_fiscal_form_cell);

UPDATE ref_fiscal_form SET payable_cell = payable.cell_ref
FROM (VALUES ('CA3', '32_TAXE'), ('CA12', '56_TAXE'), ('3514', 'a_payer'), ('2571', '12'), ('2572', '11'))
  AS payable (form_code, cell_ref)
WHERE code = form_code;

-- Signs that French sets apart stay on the line of their word.
UPDATE ref_fiscal_form SET label = regexp_replace(label, ' ([:;%€])', U&'\00A0\\1', 'g');
UPDATE ref_fiscal_form_cell
SET cell_label = regexp_replace(cell_label, ' ([:;%€])', U&'\00A0\\1', 'g');
