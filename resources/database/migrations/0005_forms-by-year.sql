-- Forms change with the years: one cell has a row for each of its versions.
ALTER TABLE fiscal_input DROP CONSTRAINT fiscal_input_form_code_cell_ref_fkey;
ALTER TABLE fiscal_input ADD FOREIGN KEY (form_code) REFERENCES ref_fiscal_form;
ALTER TABLE ref_fiscal_form_cell DROP CONSTRAINT ref_fiscal_form_cell_pkey;
UPDATE ref_fiscal_form_cell
SET valid_from = coalesce(valid_from, '-infinity'), valid_to = coalesce(valid_to, 'infinity');
ALTER TABLE ref_fiscal_form_cell
  ALTER valid_from SET DEFAULT '-infinity', ALTER valid_from SET NOT NULL,
  ALTER valid_to SET DEFAULT 'infinity', ALTER valid_to SET NOT NULL,
  ADD PRIMARY KEY (form_code, cell_ref, valid_from);
