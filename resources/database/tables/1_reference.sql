-- These files are how the tables began: they change by migrations, never here.

CREATE FUNCTION new_id(prefix text) RETURNS text LANGUAGE sql VOLATILE
RETURN prefix || replace(gen_random_uuid()::text, '-', '');

-- Chart of accounts. "sens_calc" is the usual side; "is_added" marks accounts of an import.
CREATE TABLE ref_account (
  code text PRIMARY KEY CHECK (code ~ '^[1-8][0-9A-Z]{1,9}$'),
  label text NOT NULL,
  sens_calc text CHECK (sens_calc IN ('D', 'C')),
  is_added boolean NOT NULL DEFAULT false
);

CREATE TABLE ref_journal (
  code text PRIMARY KEY,
  label text NOT NULL
);

-- Codes of the extracted data, with the account for purchases and outflows, then the one for sales
-- and inflows. "is_direct": a movement of this kind needs no piece.
CREATE TABLE ref_fiscal_category (
  category_type text NOT NULL,
  code text NOT NULL,
  label text NOT NULL,
  valid_from date,
  valid_to date,
  account_code text REFERENCES ref_account,
  counter_account_code text REFERENCES ref_account,
  is_direct boolean NOT NULL DEFAULT false,
  PRIMARY KEY (category_type, code)
);

-- A form can be prepared from "prep_offset_days" after the end of its period on.
CREATE TABLE ref_fiscal_form (
  code text PRIMARY KEY,
  label text NOT NULL,
  form_type text NOT NULL CHECK (form_type IN ('TVA', 'IS', 'LIASSE', 'FORMALITE')),
  frequency text,
  cerfa text,
  regime text,
  prep_offset_days integer NOT NULL DEFAULT 1,
  payable_cell text,
  is_active boolean NOT NULL DEFAULT false,
  metadata jsonb NOT NULL DEFAULT '{}' CHECK (jsonb_typeof(metadata) = 'object')
);

CREATE TABLE ref_fiscal_form_cell (
  form_code text NOT NULL REFERENCES ref_fiscal_form,
  cell_ref text NOT NULL,
  pdf_code text,
  column_type text,
  column_group text,
  cell_label text NOT NULL,
  row_type text NOT NULL
    CHECK (row_type IN ('SECTION', 'GROUP_HEADER', 'DECLARATIVE', 'CALCULATION', 'EDI_ONLY')),
  display_order integer NOT NULL,
  depth smallint NOT NULL DEFAULT 0,
  computed boolean NOT NULL DEFAULT false,
  not_applicable boolean NOT NULL DEFAULT false,
  cross_refs jsonb CHECK (jsonb_typeof(cross_refs) = 'object'),
  rule jsonb CHECK (jsonb_typeof(rule) = 'object'),
  calc_order integer,
  valid_from date,
  valid_to date,
  PRIMARY KEY (form_code, cell_ref)
);

-- Who files which form; null stands for any regime.
CREATE TABLE ref_fiscal_obligation_rule (
  id integer PRIMARY KEY,
  form_code text NOT NULL REFERENCES ref_fiscal_form,
  is_active boolean NOT NULL DEFAULT true,
  is_optional boolean NOT NULL DEFAULT false,
  valid_from date,
  valid_to date,
  regime_imposition text[],
  regime_fiscal text[],
  categorie_activite text[],
  assujetti_tva boolean,
  periodicite_tva text
);
CREATE INDEX ON ref_fiscal_obligation_rule (form_code);

-- Euros for a kilometre and a fixed amount, by fiscal power and distance in the year.
CREATE TABLE ref_mileage_scale (
  valid_from date NOT NULL,
  vehicle_type text NOT NULL CHECK (vehicle_type IN ('auto', 'moto', 'cyclomoteur')),
  cv_from smallint NOT NULL,
  cv_to smallint,
  km_from integer NOT NULL,
  km_to integer,
  rate numeric(6,3) NOT NULL,
  fixed_amount numeric(8,2) NOT NULL DEFAULT 0,
  PRIMARY KEY (valid_from, vehicle_type, cv_from, km_from)
);

-- How much of an expense is deductible: the first enabled rule counts, by falling priority, whose
-- conditions all hold. "vat_share" is the part of the VAT that comes back.
CREATE TABLE qualification_rule (
  key text PRIMARY KEY,
  title text NOT NULL,
  description text NOT NULL DEFAULT '',
  source text NOT NULL CHECK (source IN ('factory', 'user')),
  enabled boolean NOT NULL DEFAULT true,
  priority integer NOT NULL DEFAULT 0,
  deduction_mode text NOT NULL DEFAULT 'rate' CHECK (deduction_mode IN ('rate', 'bracket')),
  default_rate numeric(5,2) NOT NULL DEFAULT 100 CHECK (default_rate BETWEEN 0 AND 100),
  bracket_floor numeric(14,2),
  bracket_ceiling numeric(14,2),
  tva_deductible boolean NOT NULL DEFAULT true,
  requires_validation boolean NOT NULL DEFAULT false,
  default_memo boolean NOT NULL DEFAULT false,
  vat_share numeric(5,2) NOT NULL DEFAULT 100 CHECK (vat_share BETWEEN 0 AND 100),
  conditions jsonb NOT NULL DEFAULT '[]' CHECK (jsonb_typeof(conditions) = 'array')
);

-- Rates that someone chose for a supplier's expenses of one kind.
CREATE TABLE qualification_pattern (
  pattern_id text PRIMARY KEY DEFAULT new_id('qp_'),
  rule_key text NOT NULL REFERENCES qualification_rule ON DELETE CASCADE,
  supplier text NOT NULL,
  category text NOT NULL,
  rate numeric(5,2) NOT NULL CHECK (rate BETWEEN 0 AND 100),
  UNIQUE (rule_key, supplier, category)
);
