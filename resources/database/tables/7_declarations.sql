CREATE TABLE fiscal_obligation (
  id text PRIMARY KEY DEFAULT new_id('obl_'),
  period_id text NOT NULL REFERENCES period ON DELETE CASCADE,
  form_code text NOT NULL REFERENCES ref_fiscal_form,
  due_date date NOT NULL,
  status text NOT NULL DEFAULT 'PENDING'
    CHECK (status IN ('PENDING', 'FILED', 'LATE', 'EXEMPT')),
  created_at timestamptz NOT NULL DEFAULT now(),
  updated_at timestamptz NOT NULL DEFAULT now(),
  UNIQUE (period_id, form_code)
);
CREATE INDEX ON fiscal_obligation (form_code);

-- A corrective return replaces the former one, which stays.
CREATE TABLE fiscal_declaration (
  id text PRIMARY KEY DEFAULT new_id('decl_'),
  period_id text NOT NULL REFERENCES period,
  form_code text NOT NULL REFERENCES ref_fiscal_form,
  state text NOT NULL
    CHECK (state IN ('PREPARED', 'SUBMITTED', 'NEEDS_REVISION', 'RECTIFIED', 'ARCHIVED')),
  payload_json jsonb NOT NULL DEFAULT '{}' CHECK (jsonb_typeof(payload_json) = 'object'),
  visible_forms text[],
  payable numeric(14,2),
  line_count integer NOT NULL DEFAULT 0,
  entry_count integer NOT NULL DEFAULT 0,
  blocking_reasons jsonb CHECK (jsonb_typeof(blocking_reasons) = 'array'),
  source_file_id text REFERENCES source_file,
  submitted_at timestamptz,
  payment_amount numeric(14,2),
  acknowledgement_ref text,
  replaces_id text REFERENCES fiscal_declaration,
  created_at timestamptz NOT NULL DEFAULT now(),
  updated_at timestamptz NOT NULL DEFAULT now()
);
CREATE INDEX ON fiscal_declaration (period_id, form_code);
CREATE INDEX ON fiscal_declaration (form_code);
CREATE INDEX ON fiscal_declaration (source_file_id);
CREATE INDEX ON fiscal_declaration (replaces_id);
CREATE UNIQUE INDEX fiscal_declaration_one_in_work ON fiscal_declaration (period_id, form_code)
  WHERE state IN ('PREPARED', 'NEEDS_REVISION');

CREATE TABLE fiscal_input (
  period_id text NOT NULL REFERENCES period ON DELETE CASCADE,
  form_code text NOT NULL,
  cell_ref text NOT NULL,
  amount numeric(14,2),
  text_value text,
  created_at timestamptz NOT NULL DEFAULT now(),
  PRIMARY KEY (period_id, form_code, cell_ref),
  FOREIGN KEY (form_code, cell_ref) REFERENCES ref_fiscal_form_cell
);
CREATE INDEX ON fiscal_input (form_code, cell_ref);
