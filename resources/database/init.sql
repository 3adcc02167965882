-- Books of one company. Functions name their objects with "public.": backups are loaded with an
-- empty search path.
BEGIN;

CREATE FUNCTION new_id(prefix text) RETURNS text LANGUAGE sql VOLATILE
RETURN prefix || replace(gen_random_uuid()::text, '-', '');

------------------------------------------------------------------------------------------------
-- Reference tables
------------------------------------------------------------------------------------------------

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

CREATE TABLE qualification_pattern (
  pattern_id text PRIMARY KEY DEFAULT new_id('qp_'),
  rule_key text NOT NULL REFERENCES qualification_rule ON DELETE CASCADE,
  supplier text NOT NULL,
  category text NOT NULL,
  rate numeric(5,2) NOT NULL CHECK (rate BETWEEN 0 AND 100),
  UNIQUE (rule_key, supplier, category)
);

------------------------------------------------------------------------------------------------
-- Company and settings
------------------------------------------------------------------------------------------------

CREATE TABLE company (
  id smallint PRIMARY KEY DEFAULT 1 CHECK (id = 1),
  siren text NOT NULL CHECK (siren ~ '^[0-9]{9}$'),
  name text NOT NULL CHECK (name <> ''),
  legal_form text,
  capital numeric(14,2),
  address jsonb NOT NULL DEFAULT '{}' CHECK (jsonb_typeof(address) = 'object'),
  tax_id_secondary text,
  vat_number text,
  naf_code text,
  creation_date date,
  metadata jsonb NOT NULL DEFAULT '{}' CHECK (jsonb_typeof(metadata) = 'object'),
  created_at timestamptz NOT NULL DEFAULT now(),
  updated_at timestamptz NOT NULL DEFAULT now()
);

CREATE TABLE fiscal_settings (
  id smallint PRIMARY KEY DEFAULT 1 CHECK (id = 1),
  regime_imposition text NOT NULL CHECK (regime_imposition IN ('IS', 'IR')),
  regime_fiscal text CHECK (regime_fiscal IN ('RN', 'RSI', 'MICRO')),
  categorie_activite text NOT NULL CHECK (categorie_activite IN ('BIC', 'BNC', 'BA', 'SCI')),
  caisse_retraite text CHECK (caisse_retraite IN ('SSI', 'CIPAV')),
  assujetti_tva boolean NOT NULL,
  regime_tva text NOT NULL
    CHECK (regime_tva IN ('MENSUEL', 'TRIMESTRIEL', 'SIMPLIFIE', 'FRANCHISE')),
  closing_month smallint NOT NULL CHECK (closing_month BETWEEN 1 AND 12),
  closing_day smallint NOT NULL CHECK (closing_day BETWEEN 1 AND 31),
  zone_geo text NOT NULL DEFAULT 'france_continentale'
    CHECK (zone_geo IN ('france_continentale', 'corse', 'dom')),
  metadata jsonb NOT NULL DEFAULT '{}' CHECK (jsonb_typeof(metadata) = 'object'),
  created_at timestamptz NOT NULL DEFAULT now(),
  updated_at timestamptz NOT NULL DEFAULT now(),
  CHECK (assujetti_tva = (regime_tva <> 'FRANCHISE'))
);

CREATE TABLE bank_account (
  id text PRIMARY KEY DEFAULT new_id('ba_'),
  label text NOT NULL CHECK (label <> ''),
  bank_name text,
  bic text,
  iban text UNIQUE CHECK (iban ~ '^[A-Z]{2}[0-9]{2}[A-Z0-9]{4,30}$'),
  fec_account text CHECK (fec_account ~ '^512[0-9]{0,5}$'),
  is_active boolean NOT NULL DEFAULT true,
  created_at timestamptz NOT NULL DEFAULT now(),
  updated_at timestamptz NOT NULL DEFAULT now()
);

------------------------------------------------------------------------------------------------
-- Periods
------------------------------------------------------------------------------------------------

CREATE TABLE period (
  id text PRIMARY KEY DEFAULT new_id('per_'),
  type text NOT NULL CHECK (type IN ('EXERCICE', 'TVA', 'IS_ACOMPTE', 'IS_SOLDE')),
  start_date date NOT NULL,
  end_date date NOT NULL,
  stage text NOT NULL DEFAULT 'open' CHECK (stage IN ('open', 'closed')),
  managed_externally boolean NOT NULL DEFAULT false,
  blocking_reasons jsonb CHECK (jsonb_typeof(blocking_reasons) = 'array'),
  closed_at timestamptz,
  metadata jsonb NOT NULL DEFAULT '{}' CHECK (jsonb_typeof(metadata) = 'object'),
  created_at timestamptz NOT NULL DEFAULT now(),
  updated_at timestamptz NOT NULL DEFAULT now(),
  CHECK (end_date >= start_date),
  CHECK ((stage = 'closed') = (closed_at IS NOT NULL)),
  CHECK (jsonb_typeof(metadata -> 'reopens') = 'array'),
  -- One constraint for each type: a common one would need an extension.
  CONSTRAINT period_exercice_overlap
    EXCLUDE USING gist (daterange(start_date, end_date, '[]') WITH &&) WHERE (type = 'EXERCICE'),
  CONSTRAINT period_tva_overlap
    EXCLUDE USING gist (daterange(start_date, end_date, '[]') WITH &&) WHERE (type = 'TVA'),
  CONSTRAINT period_is_acompte_overlap
    EXCLUDE USING gist (daterange(start_date, end_date, '[]') WITH &&) WHERE (type = 'IS_ACOMPTE'),
  CONSTRAINT period_is_solde_overlap
    EXCLUDE USING gist (daterange(start_date, end_date, '[]') WITH &&) WHERE (type = 'IS_SOLDE')
);

------------------------------------------------------------------------------------------------
-- Pieces and third parties
------------------------------------------------------------------------------------------------

CREATE TABLE source_file (
  id text PRIMARY KEY DEFAULT new_id('sf_'),
  parent_id text REFERENCES source_file,
  storage_url text UNIQUE,
  filename text NOT NULL,
  type text NOT NULL CHECK (type IN ('PDF', 'IMAGE', 'CSV', 'FEC', 'OTHER')),
  mime_type text,
  sha256 text UNIQUE CHECK (sha256 ~ '^[0-9a-f]{64}$'),
  size bigint,
  page_count integer,
  extract_json jsonb CHECK (jsonb_typeof(extract_json) = 'object'),
  metadata jsonb NOT NULL DEFAULT '{}' CHECK (jsonb_typeof(metadata) = 'object'),
  created_at timestamptz NOT NULL DEFAULT now(),
  updated_at timestamptz NOT NULL DEFAULT now()
);
CREATE INDEX ON source_file (parent_id);

CREATE TABLE third_party (
  id text PRIMARY KEY DEFAULT new_id('tp_'),
  name text NOT NULL,
  role text NOT NULL CHECK (role IN ('CLIENT', 'SUPPLIER', 'BOTH')),
  registration_number text,
  vat_number text,
  email text,
  phone text,
  address jsonb NOT NULL DEFAULT '{}' CHECK (jsonb_typeof(address) = 'object'),
  country_code text NOT NULL DEFAULT 'FR',
  metadata jsonb NOT NULL DEFAULT '{}' CHECK (jsonb_typeof(metadata) = 'object'),
  created_at timestamptz NOT NULL DEFAULT now(),
  updated_at timestamptz NOT NULL DEFAULT now()
);
CREATE INDEX ON third_party (lower(name));
CREATE INDEX ON third_party (registration_number);

CREATE TABLE document (
  id text PRIMARY KEY DEFAULT new_id('doc_'),
  source_file_id text REFERENCES source_file,
  nature text NOT NULL CHECK (nature IN (
    'FACTURE_FOURNISSEUR', 'FACTURE_CLIENT', 'AVOIR_FOURNISSEUR', 'AVOIR_CLIENT',
    'ACOMPTE_FOURNISSEUR', 'ACOMPTE_CLIENT', 'RELEVE_BANCAIRE', 'FRAIS', 'BULLETIN_PAIE',
    'AVIS_FISCAL', 'ENGAGEMENT', 'OD', 'FEC_IMPORT_MANIFEST', 'FEC_IMPORT_UPDATE',
    'OPENING_BALANCES')),
  stage text NOT NULL DEFAULT 'pending' CHECK (stage IN (
    'draft', 'pending', 'extracted', 'validated', 'qualified', 'reconciled', 'posted', 'done',
    'rejected', 'reversed', 'cancelled')),
  label text,
  doc_date date,
  due_date date,
  third_party_id text REFERENCES third_party,
  amount numeric(14,2) CHECK (amount >= 0),
  original_amount numeric(14,2),
  original_currency text CHECK (original_currency ~ '^[A-Z]{3}$'),
  booking_rate numeric(18,10) CHECK (booking_rate > 0),
  booking_rate_date date,
  booking_rate_source text CHECK (booking_rate_source IN (
    'annotation', 'fec_import', 'manual', 'manual_adjustment', 'bank_statement',
    'reconciliation')),
  settlement_rate numeric(18,10) CHECK (settlement_rate > 0),
  settlement_rate_date date,
  settlement_rate_source text CHECK (settlement_rate_source IN (
    'annotation', 'fec_import', 'manual', 'manual_adjustment', 'bank_statement',
    'reconciliation')),
  blocking_reasons jsonb CHECK (jsonb_typeof(blocking_reasons) = 'array'),
  sections jsonb NOT NULL DEFAULT '{}' CHECK (jsonb_typeof(sections) = 'object'),
  metadata jsonb NOT NULL DEFAULT '{}' CHECK (jsonb_typeof(metadata) = 'object'),
  created_at timestamptz NOT NULL DEFAULT now(),
  updated_at timestamptz NOT NULL DEFAULT now()
);
CREATE INDEX ON document (source_file_id);
CREATE INDEX ON document (third_party_id);
CREATE INDEX ON document (doc_date);
CREATE INDEX ON document (stage);
CREATE INDEX ON document ((metadata ->> 'type_od'));

------------------------------------------------------------------------------------------------
-- Entries
------------------------------------------------------------------------------------------------

CREATE TABLE journal_entry_header (
  id text PRIMARY KEY DEFAULT new_id('jeh_'),
  exercise_id text NOT NULL REFERENCES period,
  journal_code text NOT NULL REFERENCES ref_journal,
  entry_date date NOT NULL,
  label text NOT NULL,
  decision text NOT NULL DEFAULT 'PENDING' CHECK (decision IN ('PENDING', 'APPROVED', 'REJECTED')),
  ecriture_num text,
  source_doc_id text REFERENCES document,
  source_txn_id text,
  piece_ref text,
  piece_date date,
  total_debit numeric(14,2) NOT NULL,
  total_credit numeric(14,2) NOT NULL,
  reversal_of_header_id text UNIQUE REFERENCES journal_entry_header,
  approved_at timestamptz,
  created_at timestamptz NOT NULL DEFAULT now(),
  updated_at timestamptz NOT NULL DEFAULT now(),
  CONSTRAINT entry_number_when_approved
    CHECK ((decision = 'APPROVED') = (ecriture_num IS NOT NULL)),
  CONSTRAINT entry_totals_equal CHECK (total_debit = total_credit),
  UNIQUE (exercise_id, journal_code, ecriture_num)
);
CREATE INDEX ON journal_entry_header (journal_code);
CREATE INDEX ON journal_entry_header (entry_date);
CREATE INDEX ON journal_entry_header (source_doc_id);
CREATE INDEX ON journal_entry_header (source_txn_id);

CREATE TABLE journal_entry_line (
  id text PRIMARY KEY DEFAULT new_id('jel_'),
  header_id text NOT NULL REFERENCES journal_entry_header ON DELETE CASCADE,
  line_no smallint NOT NULL,
  account_code text NOT NULL REFERENCES ref_account,
  label text NOT NULL DEFAULT '',
  debit numeric(14,2) NOT NULL DEFAULT 0 CHECK (debit >= 0),
  credit numeric(14,2) NOT NULL DEFAULT 0 CHECK (credit >= 0),
  third_party_id text REFERENCES third_party,
  bank_account_id text REFERENCES bank_account,
  currency text,
  currency_amount numeric(14,2),
  fiscal_metadata jsonb CHECK (jsonb_typeof(fiscal_metadata) = 'object'),
  created_at timestamptz NOT NULL DEFAULT now(),
  CONSTRAINT line_on_one_side CHECK ((debit > 0) <> (credit > 0)),
  UNIQUE (header_id, line_no)
);
-- Screens ask for accounts by their first digits.
CREATE INDEX ON journal_entry_line (account_code text_pattern_ops);
CREATE INDEX ON journal_entry_line (third_party_id);
CREATE INDEX ON journal_entry_line (bank_account_id);

CREATE TABLE document_link (
  id bigint GENERATED ALWAYS AS IDENTITY PRIMARY KEY,
  parent_id text NOT NULL REFERENCES document ON DELETE CASCADE,
  child_id text NOT NULL REFERENCES document ON DELETE CASCADE,
  kind text NOT NULL CHECK (kind IN ('ATTACHMENT', 'CLEARING', 'REVERSAL', 'ADJUSTMENT')),
  reversal_of_header_id text REFERENCES journal_entry_header,
  created_at timestamptz NOT NULL DEFAULT now(),
  CHECK (kind <> 'REVERSAL' OR reversal_of_header_id IS NOT NULL),
  UNIQUE NULLS NOT DISTINCT (parent_id, child_id, kind, reversal_of_header_id)
);
CREATE INDEX ON document_link (child_id);
CREATE INDEX ON document_link (reversal_of_header_id);

CREATE TABLE lettering_group (
  id text PRIMARY KEY DEFAULT new_id('lg_'),
  account_code text NOT NULL REFERENCES ref_account,
  third_party_id text REFERENCES third_party,
  code text NOT NULL,
  is_balanced boolean NOT NULL,
  lettered_at date NOT NULL,
  created_at timestamptz NOT NULL DEFAULT now(),
  UNIQUE (account_code, code)
);
CREATE INDEX ON lettering_group (third_party_id);

CREATE TABLE lettering_item (
  id bigint GENERATED ALWAYS AS IDENTITY PRIMARY KEY,
  group_id text NOT NULL REFERENCES lettering_group ON DELETE CASCADE,
  entry_line_id text NOT NULL REFERENCES journal_entry_line,
  amount numeric(14,2) NOT NULL CHECK (amount > 0),
  created_at timestamptz NOT NULL DEFAULT now(),
  UNIQUE (group_id, entry_line_id)
);
CREATE INDEX ON lettering_item (entry_line_id);

------------------------------------------------------------------------------------------------
-- Bank and reconciliation
------------------------------------------------------------------------------------------------

CREATE TABLE bank_transaction (
  id text PRIMARY KEY DEFAULT new_id('btx_'),
  bank_account_id text REFERENCES bank_account,
  document_id text REFERENCES document ON DELETE CASCADE,
  extract_index integer CHECK (extract_index >= 0),
  operation_date date,
  value_date date,
  label text NOT NULL DEFAULT '',
  reference text,
  category text,
  amount numeric(14,2) NOT NULL CHECK (amount <> 0),
  header_id text REFERENCES journal_entry_header ON DELETE SET NULL,
  metadata jsonb NOT NULL DEFAULT '{}' CHECK (jsonb_typeof(metadata) = 'object'),
  created_at timestamptz NOT NULL DEFAULT now(),
  updated_at timestamptz NOT NULL DEFAULT now(),
  -- Movements change places when a statement is corrected.
  UNIQUE (document_id, extract_index) DEFERRABLE INITIALLY DEFERRED
);
CREATE INDEX ON bank_transaction (bank_account_id);
CREATE INDEX ON bank_transaction (header_id);
CREATE INDEX ON bank_transaction (value_date);
CREATE INDEX ON bank_transaction (amount);

ALTER TABLE journal_entry_header
  ADD FOREIGN KEY (source_txn_id) REFERENCES bank_transaction DEFERRABLE INITIALLY DEFERRED;

CREATE TABLE reconciliation_group (
  id text PRIMARY KEY DEFAULT new_id('rg_'),
  txn_id text UNIQUE REFERENCES bank_transaction ON DELETE CASCADE,
  source_kind text NOT NULL DEFAULT 'BANK' CHECK (source_kind IN ('BANK', 'CASH', 'CCA')),
  decision text NOT NULL DEFAULT 'PROPOSED' CHECK (decision IN ('APPROVED', 'PROPOSED')),
  clearing_doc_id text REFERENCES document,
  adjustment_doc_id text REFERENCES document,
  metadata jsonb NOT NULL DEFAULT '{}' CHECK (jsonb_typeof(metadata) = 'object'),
  created_at timestamptz NOT NULL DEFAULT now(),
  updated_at timestamptz NOT NULL DEFAULT now(),
  CHECK ((source_kind = 'BANK') = (txn_id IS NOT NULL))
);
CREATE INDEX ON reconciliation_group (clearing_doc_id);
CREATE INDEX ON reconciliation_group (adjustment_doc_id);

CREATE TABLE reconciliation_item (
  id text PRIMARY KEY DEFAULT new_id('ri_'),
  group_id text NOT NULL REFERENCES reconciliation_group ON DELETE CASCADE,
  item_no smallint NOT NULL,
  role text NOT NULL CHECK (role IN (
    'PAYMENT', 'CREDIT_NOTE', 'ADVANCE', 'MAIN', 'REFUND', 'FEE', 'ROUNDING', 'FX_DIFF', 'DIRECT',
    'TXN_TO_TXN')),
  amount numeric(14,2) NOT NULL,
  doc_id text REFERENCES document,
  original_amount numeric(14,2),
  original_currency text,
  exchange_rate numeric(18,10),
  metadata jsonb NOT NULL DEFAULT '{}' CHECK (jsonb_typeof(metadata) = 'object'),
  created_at timestamptz NOT NULL DEFAULT now(),
  CHECK (amount > 0 OR role IN ('FEE', 'ROUNDING', 'FX_DIFF')),
  CHECK ((doc_id IS NOT NULL)
    = (role IN ('PAYMENT', 'CREDIT_NOTE', 'ADVANCE', 'MAIN', 'REFUND'))),
  UNIQUE (group_id, item_no) DEFERRABLE INITIALLY DEFERRED
);
CREATE INDEX ON reconciliation_item (doc_id);

------------------------------------------------------------------------------------------------
-- Commitments and fixed assets
------------------------------------------------------------------------------------------------

CREATE TABLE commitment (
  id text PRIMARY KEY DEFAULT new_id('com_'),
  type text NOT NULL CHECK (type IN ('LEASE', 'LOAN', 'GUARANTEE', 'OTHER')),
  label text NOT NULL,
  third_party_id text REFERENCES third_party,
  source_doc_id text REFERENCES document ON DELETE SET NULL,
  start_date date NOT NULL,
  end_date date,
  frequency text
    CHECK (frequency IN ('MONTHLY', 'QUARTERLY', 'SEMIANNUAL', 'ANNUAL', 'ONE_TIME')),
  period_amount numeric(14,2),
  total_amount numeric(14,2),
  status text NOT NULL DEFAULT 'ACTIVE' CHECK (status IN ('ACTIVE', 'COMPLETED', 'CANCELLED')),
  metadata jsonb NOT NULL DEFAULT '{}' CHECK (jsonb_typeof(metadata) = 'object'),
  created_at timestamptz NOT NULL DEFAULT now(),
  updated_at timestamptz NOT NULL DEFAULT now(),
  CHECK (end_date >= start_date)
);
CREATE INDEX ON commitment (third_party_id);
CREATE INDEX ON commitment (source_doc_id);

CREATE TABLE commitment_schedule (
  id bigint GENERATED ALWAYS AS IDENTITY PRIMARY KEY,
  commitment_id text NOT NULL REFERENCES commitment ON DELETE CASCADE,
  due_date date NOT NULL,
  amount numeric(14,2) NOT NULL,
  paid_at timestamptz,
  paid_txn_id text REFERENCES bank_transaction ON DELETE SET NULL,
  created_at timestamptz NOT NULL DEFAULT now()
);
CREATE INDEX ON commitment_schedule (commitment_id, due_date);
CREATE INDEX ON commitment_schedule (paid_txn_id);

CREATE TABLE fixed_asset (
  id text PRIMARY KEY DEFAULT new_id('fa_'),
  source_doc_id text REFERENCES document,
  label text NOT NULL,
  acquisition_date date NOT NULL,
  acquisition_amount numeric(14,2) NOT NULL CHECK (acquisition_amount > 0),
  residual_value numeric(14,2) NOT NULL DEFAULT 0 CHECK (residual_value >= 0),
  account_code text NOT NULL REFERENCES ref_account CHECK (account_code LIKE '2%'),
  depreciation_method text NOT NULL DEFAULT 'LINEAR'
    CHECK (depreciation_method IN ('LINEAR', 'DECLINING')),
  useful_life_months integer NOT NULL CHECK (useful_life_months > 0),
  status text NOT NULL DEFAULT 'ACTIVE'
    CHECK (status IN ('ACTIVE', 'DISPOSED', 'FULLY_DEPRECIATED')),
  disposal_date date,
  disposal_amount numeric(14,2),
  metadata jsonb NOT NULL DEFAULT '{}' CHECK (jsonb_typeof(metadata) = 'object'),
  created_at timestamptz NOT NULL DEFAULT now(),
  updated_at timestamptz NOT NULL DEFAULT now(),
  CHECK (residual_value < acquisition_amount)
);
CREATE INDEX ON fixed_asset (source_doc_id);
CREATE INDEX ON fixed_asset (account_code);

CREATE TABLE depreciation_schedule (
  id bigint GENERATED ALWAYS AS IDENTITY PRIMARY KEY,
  fixed_asset_id text NOT NULL REFERENCES fixed_asset ON DELETE CASCADE,
  period_start date NOT NULL,
  period_end date NOT NULL,
  amount numeric(14,2) NOT NULL CHECK (amount >= 0),
  posted_header_id text REFERENCES journal_entry_header ON DELETE SET NULL,
  created_at timestamptz NOT NULL DEFAULT now(),
  CHECK (period_end >= period_start),
  UNIQUE (fixed_asset_id, period_start)
);
CREATE INDEX ON depreciation_schedule (posted_header_id);

------------------------------------------------------------------------------------------------
-- Obligations and declarations
------------------------------------------------------------------------------------------------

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

------------------------------------------------------------------------------------------------
-- History
------------------------------------------------------------------------------------------------

CREATE TABLE audit_action (
  correlation_id text PRIMARY KEY DEFAULT new_id('act_'),
  action_at timestamptz(3) NOT NULL UNIQUE,
  business_action text NOT NULL,
  action text,
  actor text NOT NULL CHECK (actor IN ('USER', 'LLM', 'SYSTEM')),
  session_id text,
  reason text,
  blocking_ref text,
  basis jsonb,
  summary text NOT NULL,
  subjects jsonb NOT NULL CHECK (jsonb_typeof(subjects) = 'array'),
  entities text[] NOT NULL,
  operations text[] NOT NULL,
  period_ids text[] NOT NULL,
  mutation_count integer NOT NULL,
  undo_of text UNIQUE REFERENCES audit_action
);
CREATE INDEX ON audit_action (session_id);
CREATE INDEX ON audit_action USING gin (entities);
CREATE INDEX ON audit_action USING gin (period_ids);

-- The action itself is entered last, when its row changes are known.
CREATE TABLE audit_change (
  id bigint GENERATED ALWAYS AS IDENTITY PRIMARY KEY,
  correlation_id text NOT NULL REFERENCES audit_action DEFERRABLE INITIALLY DEFERRED,
  table_name text NOT NULL,
  row_id text NOT NULL,
  op text NOT NULL CHECK (op IN ('insert', 'update', 'delete')),
  before jsonb,
  after jsonb
);
CREATE INDEX ON audit_change (correlation_id, id);
CREATE INDEX ON audit_change (table_name, row_id, id);

CREATE TABLE audit_blocking (
  id bigint GENERATED ALWAYS AS IDENTITY PRIMARY KEY,
  correlation_id text NOT NULL REFERENCES audit_action,
  resolved_at timestamptz(3) NOT NULL UNIQUE,
  period_id text REFERENCES period ON DELETE SET NULL,
  entity_type text NOT NULL CHECK (entity_type IN ('document', 'period')),
  entity_id text NOT NULL,
  code text NOT NULL,
  label text NOT NULL,
  kind text NOT NULL CHECK (kind IN ('soft', 'hard')),
  stage text NOT NULL
    CHECK (stage IN ('validation', 'qualification', 'reconciliation', 'accounting')),
  outcome text NOT NULL CHECK (outcome IN ('resolved', 'skipped', 'lifted')),
  unskipped_at timestamptz
);
CREATE INDEX ON audit_blocking (correlation_id);
CREATE INDEX ON audit_blocking (period_id);

-- Row changes belong to the action whose id the transaction carries; without one (a restore, a
-- migration) nothing is recorded. The arguments name the key's columns.
CREATE FUNCTION audit_row() RETURNS trigger LANGUAGE plpgsql AS $$
DECLARE
  action text := current_setting('tolvo.correlation_id', true);
  old_row jsonb := CASE WHEN TG_OP <> 'INSERT' THEN to_jsonb(OLD) END;
  new_row jsonb := CASE WHEN TG_OP <> 'DELETE' THEN to_jsonb(NEW) END;
  row_id text := '';
BEGIN
  IF coalesce(action, '') = '' OR old_row - 'updated_at' = new_row - 'updated_at' THEN
    RETURN NULL;
  END IF;
  FOR i IN 0 .. TG_NARGS - 1 LOOP
    row_id := concat_ws(':', nullif(row_id, ''), coalesce(new_row, old_row) ->> TG_ARGV[i]);
  END LOOP;
  INSERT INTO public.audit_change (correlation_id, table_name, row_id, op, before, after)
  VALUES (action, TG_TABLE_NAME, row_id, lower(TG_OP), old_row, new_row);
  RETURN NULL;
END $$;

CREATE FUNCTION touch_updated_at() RETURNS trigger LANGUAGE plpgsql AS $$
BEGIN
  NEW.updated_at := now();
  RETURN NEW;
END $$;

DO $$
DECLARE
  audited record;
BEGIN
  FOR audited IN
    SELECT c.relname AS name, string_agg(quote_literal(a.attname), ', ' ORDER BY a.attnum) AS key
    FROM pg_class c
    JOIN pg_index i ON i.indrelid = c.oid AND i.indisprimary
    JOIN pg_attribute a ON a.attrelid = c.oid AND a.attnum = ANY (i.indkey)
    WHERE c.relnamespace = 'public'::regnamespace AND c.relkind = 'r'
      AND (c.relname !~ '^(ref|audit)_' OR c.relname = 'ref_account')
    GROUP BY c.relname
  LOOP
    EXECUTE format(
      'CREATE TRIGGER audit_row AFTER INSERT OR UPDATE OR DELETE ON %I
       FOR EACH ROW EXECUTE FUNCTION audit_row(%s)', audited.name, audited.key);
    IF EXISTS (SELECT FROM information_schema.columns
               WHERE table_schema = 'public' AND table_name = audited.name
                 AND column_name = 'updated_at') THEN
      EXECUTE format(
        'CREATE TRIGGER touch_updated_at BEFORE UPDATE ON %I
         FOR EACH ROW EXECUTE FUNCTION touch_updated_at()', audited.name);
    END IF;
  END LOOP;
END $$;

------------------------------------------------------------------------------------------------
-- Guards
------------------------------------------------------------------------------------------------

CREATE FUNCTION guard_entry() RETURNS trigger LANGUAGE plpgsql AS $$
DECLARE
  exercise public.period;
BEGIN
  IF TG_OP <> 'INSERT' AND OLD.decision = 'APPROVED' THEN
    RAISE 'approved_entries_immutable : une écriture approuvée ne peut plus être modifiée.';
  END IF;
  IF TG_OP = 'DELETE' THEN
    RETURN OLD;
  END IF;
  IF NEW.decision = 'APPROVED' AND (TG_OP = 'INSERT' OR OLD.decision <> 'PENDING') THEN
    RAISE 'Une écriture doit être en attente avant d’être approuvée.';
  END IF;

  SELECT * INTO exercise FROM public.period
  WHERE id = NEW.exercise_id AND type = 'EXERCICE'
    AND NEW.entry_date BETWEEN start_date AND end_date;
  IF exercise.id IS NULL THEN
    RAISE 'La date de l’écriture (%) n’est pas dans l’exercice indiqué.',
      to_char(NEW.entry_date, 'DD/MM/YYYY');
  END IF;
  IF exercise.stage = 'closed' AND (TG_OP = 'INSERT' OR NEW.decision = 'APPROVED'
      OR OLD.exercise_id <> NEW.exercise_id) THEN
    RAISE 'L’exercice est clôturé : aucune écriture ne peut y être ajoutée.';
  END IF;
  RETURN NEW;
END $$;

CREATE TRIGGER guard_entry BEFORE INSERT OR UPDATE OR DELETE ON journal_entry_header
  FOR EACH ROW EXECUTE FUNCTION guard_entry();

CREATE FUNCTION guard_entry_line() RETURNS trigger LANGUAGE plpgsql AS $$
BEGIN
  IF EXISTS (SELECT FROM public.journal_entry_header
             WHERE decision = 'APPROVED' AND id IN (OLD.header_id, NEW.header_id)) THEN
    RAISE 'approved_entries_immutable : une écriture approuvée ne peut plus être modifiée.';
  END IF;
  RETURN coalesce(NEW, OLD);
END $$;

CREATE TRIGGER guard_entry_line BEFORE INSERT OR UPDATE OR DELETE ON journal_entry_line
  FOR EACH ROW EXECUTE FUNCTION guard_entry_line();

CREATE FUNCTION guard_entry_balance() RETURNS trigger LANGUAGE plpgsql AS $$
DECLARE
  entry record;
BEGIN
  FOR entry IN
    SELECT h.label, h.total_debit, count(l.id) AS lines,
      coalesce(sum(l.debit), 0) AS debit, coalesce(sum(l.credit), 0) AS credit
    FROM public.journal_entry_header h
    LEFT JOIN public.journal_entry_line l ON l.header_id = h.id
    WHERE h.id = CASE TG_TABLE_NAME
      WHEN 'journal_entry_header' THEN to_jsonb(NEW) ->> 'id'
      ELSE to_jsonb(coalesce(NEW, OLD)) ->> 'header_id' END
    GROUP BY h.id
  LOOP
    IF entry.lines < 2 THEN
      RAISE 'L’écriture « % » doit avoir au moins deux lignes.', entry.label;
    END IF;
    IF entry.debit <> entry.credit OR entry.debit <> entry.total_debit THEN
      RAISE 'L’écriture « % » n’est pas équilibrée : débit %, crédit %, total annoncé %.',
        entry.label, entry.debit, entry.credit, entry.total_debit;
    END IF;
  END LOOP;
  RETURN NULL;
END $$;

-- At the end of the transaction: an entry is written line by line.
CREATE CONSTRAINT TRIGGER guard_entry_balance AFTER INSERT OR UPDATE ON journal_entry_header
  DEFERRABLE INITIALLY DEFERRED FOR EACH ROW EXECUTE FUNCTION guard_entry_balance();
CREATE CONSTRAINT TRIGGER guard_entry_balance AFTER INSERT OR UPDATE OR DELETE ON journal_entry_line
  DEFERRABLE INITIALLY DEFERRED FOR EACH ROW EXECUTE FUNCTION guard_entry_balance();

-- These addresses stand for no file: a company whose folder moves keeps them as they are.
CREATE FUNCTION keep_internal_address() RETURNS trigger LANGUAGE plpgsql AS $$
BEGIN
  IF coalesce(current_setting('tolvo.correlation_id', true), '') = '' THEN
    NEW.storage_url := OLD.storage_url;
  END IF;
  RETURN NEW;
END $$;

CREATE TRIGGER keep_internal_address BEFORE UPDATE OF storage_url ON source_file
  FOR EACH ROW WHEN (OLD.storage_url LIKE 'internal://%')
  EXECUTE FUNCTION keep_internal_address();

------------------------------------------------------------------------------------------------
-- Functions
------------------------------------------------------------------------------------------------

CREATE FUNCTION compute_due_date(form_code text, period_id text) RETURNS date
LANGUAGE sql STABLE AS $$
  SELECT CASE
    WHEN $1 = 'CA3' THEN date_trunc('month', end_date) + interval '1 month 20 days'
    WHEN $1 IN ('CA12', 'LIASSE_RN', 'LIASSE_RSI', '2065', '2065BIS', 'DAS2', 'DECLOYER') THEN
      CASE WHEN calendar_year THEN
        -- Second working day after 1 May.
        (SELECT day FROM generate_series(next_may + 1, next_may + 5, interval '1 day') AS day
         WHERE extract(isodow FROM day) < 6 ORDER BY day OFFSET 1 LIMIT 1)
      ELSE end_date + interval '3 months' END
    WHEN $1 = '2571' THEN date_trunc('quarter', end_date) + interval '2 months 14 days'
    WHEN $1 = '2572' THEN
      CASE WHEN calendar_year THEN next_may + interval '14 days'
      ELSE date_trunc('month', end_date) + interval '4 months 14 days' END
    WHEN $1 = 'DEPOT_COMPTES' THEN end_date + interval '7 months'
    WHEN $1 = 'REVENU_DIRIGEANT' THEN next_may + interval '30 days'
  END::date
  FROM (
    SELECT end_date, to_char(end_date, 'MM-DD') = '12-31' AS calendar_year,
      make_date(extract(year FROM end_date)::integer + 1, 5, 1) AS next_may
    FROM public.period WHERE id = $2
  ) AS period
$$;

------------------------------------------------------------------------------------------------
-- Reference data
------------------------------------------------------------------------------------------------

INSERT INTO ref_journal (code, label) VALUES
  ('AC', 'Achats'),
  ('VE', 'Ventes'),
  ('BQ', 'Banque'),
  ('CA', 'Caisse'),
  ('OD', 'Opérations diverses'),
  ('PA', 'Paie'),
  ('AN', 'À-nouveaux');

INSERT INTO ref_account (code, label, sens_calc) VALUES
  ('10', 'Capital et réserves', 'C'),
  ('101', 'Capital', 'C'),
  ('104', 'Primes liées au capital social', 'C'),
  ('105', 'Écarts de réévaluation', 'C'),
  ('106', 'Réserves', 'C'),
  ('1061', 'Réserve légale', 'C'),
  ('1063', 'Réserves statutaires ou contractuelles', 'C'),
  ('1064', 'Réserves réglementées', 'C'),
  ('1068', 'Autres réserves', 'C'),
  ('107', 'Écart d’équivalence', 'C'),
  ('108', 'Compte de l’exploitant', 'C'),
  ('109', 'Actionnaires : capital souscrit non appelé', 'D'),
  ('11', 'Report à nouveau', 'C'),
  ('110', 'Report à nouveau (solde créditeur)', 'C'),
  ('119', 'Report à nouveau (solde débiteur)', 'D'),
  ('12', 'Résultat de l’exercice', 'C'),
  ('120', 'Résultat de l’exercice (bénéfice)', 'C'),
  ('129', 'Résultat de l’exercice (perte)', 'D'),
  ('13', 'Subventions d’investissement', 'C'),
  ('131', 'Subventions d’investissement octroyées', 'C'),
  ('139', 'Subventions d’investissement inscrites au compte de résultat', 'D'),
  ('14', 'Provisions réglementées', 'C'),
  ('143', 'Provisions réglementées relatives aux stocks', 'C'),
  ('144', 'Provisions réglementées relatives aux autres éléments de l’actif', 'C'),
  ('145', 'Amortissements dérogatoires', 'C'),
  ('148', 'Autres provisions réglementées', 'C'),
  ('15', 'Provisions', 'C'),
  ('151', 'Provisions pour risques', 'C'),
  ('1511', 'Provisions pour litiges', 'C'),
  ('1512', 'Provisions pour garanties données aux clients', 'C'),
  ('1514', 'Provisions pour amendes et pénalités', 'C'),
  ('1515', 'Provisions pour pertes de change', 'C'),
  ('152', 'Provisions pour charges', 'C'),
  ('1521', 'Provisions pour pensions et obligations similaires', 'C'),
  ('1522', 'Provisions pour restructurations', 'C'),
  ('1523', 'Provisions pour impôts', 'C'),
  ('16', 'Emprunts et dettes assimilées', 'C'),
  ('161', 'Emprunts obligataires convertibles', 'C'),
  ('163', 'Autres emprunts obligataires', 'C'),
  ('164', 'Emprunts auprès des établissements de crédit', 'C'),
  ('165', 'Dépôts et cautionnements reçus', 'C'),
  ('166', 'Participation des salariés aux résultats', 'C'),
  ('167', 'Emprunts et dettes assortis de conditions particulières', 'C'),
  ('168', 'Autres emprunts et dettes assimilées', 'C'),
  ('1688', 'Intérêts courus', 'C'),
  ('169', 'Primes de remboursement des emprunts', 'D'),
  ('17', 'Dettes rattachées à des participations', 'C'),
  ('171', 'Dettes rattachées à des participations (groupe)', 'C'),
  ('174', 'Dettes rattachées à des participations (hors groupe)', 'C'),
  ('178', 'Dettes rattachées à des sociétés en participation', 'C'),
  ('18', 'Comptes de liaison des établissements et sociétés en participation', 'C'),
  ('181', 'Comptes de liaison des établissements', 'D'),
  ('186', 'Biens et prestations de services échangés entre établissements (charges)', 'D'),
  ('187', 'Biens et prestations de services échangés entre établissements (produits)', 'C'),
  ('188', 'Comptes de liaison des sociétés en participation', 'D'),
  ('20', 'Immobilisations incorporelles', 'D'),
  ('201', 'Frais d’établissement', 'D'),
  ('2011', 'Frais de constitution', 'D'),
  ('2012', 'Frais de premier établissement', 'D'),
  ('2013', 'Frais d’augmentation de capital et d’opérations diverses', 'D'),
  ('203', 'Frais de développement', 'D'),
  ('2030', 'Frais de développement', 'D'),
  ('205', 'Concessions, brevets, licences, marques, logiciels et droits similaires', 'D'),
  ('2050', 'Concessions, brevets, licences, marques et droits similaires', 'D'),
  ('2051', 'Logiciels', 'D'),
  ('206', 'Droit au bail', 'D'),
  ('2060', 'Droit au bail', 'D'),
  ('207', 'Fonds commercial', 'D'),
  ('2070', 'Fonds commercial', 'D'),
  ('208', 'Autres immobilisations incorporelles', 'D'),
  ('2080', 'Autres immobilisations incorporelles', 'D'),
  ('21', 'Immobilisations corporelles', 'D'),
  ('211', 'Terrains', 'D'),
  ('2111', 'Terrains nus', 'D'),
  ('2112', 'Terrains aménagés', 'D'),
  ('2115', 'Terrains bâtis', 'D'),
  ('212', 'Agencements et aménagements de terrains', 'D'),
  ('2120', 'Agencements et aménagements de terrains', 'D'),
  ('213', 'Constructions', 'D'),
  ('2131', 'Bâtiments', 'D'),
  ('2135', 'Installations générales, agencements, aménagements des constructions', 'D'),
  ('214', 'Constructions sur sol d’autrui', 'D'),
  ('2140', 'Constructions sur sol d’autrui', 'D'),
  ('215', 'Installations techniques, matériel et outillage industriels', 'D'),
  ('2151', 'Installations complexes spécialisées', 'D'),
  ('2153', 'Installations à caractère spécifique', 'D'),
  ('2154', 'Matériel industriel', 'D'),
  ('2155', 'Outillage industriel', 'D'),
  ('2157', 'Agencements et aménagements du matériel et outillage industriels', 'D'),
  ('218', 'Autres immobilisations corporelles', 'D'),
  ('2181', 'Installations générales, agencements, aménagements divers', 'D'),
  ('2182', 'Matériel de transport', 'D'),
  ('2183', 'Matériel de bureau et matériel informatique', 'D'),
  ('2184', 'Mobilier', 'D'),
  ('2185', 'Cheptel', 'D'),
  ('2186', 'Emballages récupérables', 'D'),
  ('22', 'Immobilisations mises en concession', 'D'),
  ('221', 'Immobilisations mises en concession', 'D'),
  ('2210', 'Immobilisations mises en concession', 'D'),
  ('23', 'Immobilisations en cours, avances et acomptes', 'D'),
  ('231', 'Immobilisations corporelles en cours', 'D'),
  ('2310', 'Immobilisations corporelles en cours', 'D'),
  ('232', 'Immobilisations incorporelles en cours', 'D'),
  ('2320', 'Immobilisations incorporelles en cours', 'D'),
  ('237', 'Avances et acomptes versés sur immobilisations incorporelles', 'D'),
  ('2370', 'Avances et acomptes versés sur immobilisations incorporelles', 'D'),
  ('238', 'Avances et acomptes versés sur commandes d’immobilisations corporelles', 'D'),
  ('2380', 'Avances et acomptes versés sur commandes d’immobilisations corporelles', 'D'),
  ('26', 'Participations et créances rattachées à des participations', 'D'),
  ('261', 'Titres de participation', 'D'),
  ('2610', 'Titres de participation', 'D'),
  ('262', 'Titres évalués par équivalence', 'D'),
  ('2620', 'Titres évalués par équivalence', 'D'),
  ('266', 'Autres formes de participation', 'D'),
  ('2660', 'Autres formes de participation', 'D'),
  ('267', 'Créances rattachées à des participations', 'D'),
  ('2670', 'Créances rattachées à des participations', 'D'),
  ('268', 'Créances rattachées à des sociétés en participation', 'D'),
  ('2680', 'Créances rattachées à des sociétés en participation', 'D'),
  ('269', 'Versements restant à effectuer sur titres de participation non libérés', 'C'),
  ('27', 'Autres immobilisations financières', 'D'),
  ('271', 'Titres immobilisés (droit de propriété)', 'D'),
  ('2710', 'Titres immobilisés (droit de propriété)', 'D'),
  ('272', 'Titres immobilisés (droit de créance)', 'D'),
  ('2720', 'Titres immobilisés (droit de créance)', 'D'),
  ('273', 'Titres immobilisés de l’activité de portefeuille', 'D'),
  ('2730', 'Titres immobilisés de l’activité de portefeuille', 'D'),
  ('274', 'Prêts', 'D'),
  ('2740', 'Prêts', 'D'),
  ('275', 'Dépôts et cautionnements versés', 'D'),
  ('2750', 'Dépôts et cautionnements versés', 'D'),
  ('276', 'Autres créances immobilisées', 'D'),
  ('2760', 'Autres créances immobilisées', 'D'),
  ('277', 'Actions propres ou parts propres', 'D'),
  ('2770', 'Actions propres ou parts propres', 'D'),
  ('279', 'Versements restant à effectuer sur titres immobilisés non libérés', 'C'),
  ('28', 'Amortissements des immobilisations', 'C'),
  ('280', 'Amortissements des immobilisations incorporelles', 'C'),
  ('2801', 'Amortissements des frais d’établissement', 'C'),
  ('2803', 'Amortissements des frais de développement', 'C'),
  ('2805', 'Amortissements des concessions, brevets, licences, marques et logiciels', 'C'),
  ('2806', 'Amortissements du droit au bail', 'C'),
  ('2807', 'Amortissements du fonds commercial', 'C'),
  ('2808', 'Amortissements des autres immobilisations incorporelles', 'C'),
  ('281', 'Amortissements des immobilisations corporelles', 'C'),
  ('2811', 'Amortissements des terrains de gisement', 'C'),
  ('2812', 'Amortissements des agencements et aménagements de terrains', 'C'),
  ('2813', 'Amortissements des constructions', 'C'),
  ('2814', 'Amortissements des constructions sur sol d’autrui', 'C'),
  ('2815', 'Amortissements des installations techniques, matériel et outillage', 'C'),
  ('2818', 'Amortissements des autres immobilisations corporelles', 'C'),
  ('28181', 'Amortissements des installations générales, agencements divers', 'C'),
  ('28182', 'Amortissements du matériel de transport', 'C'),
  ('28183', 'Amortissements du matériel de bureau et informatique', 'C'),
  ('28184', 'Amortissements du mobilier', 'C'),
  ('28185', 'Amortissements du cheptel', 'C'),
  ('28186', 'Amortissements des emballages récupérables', 'C'),
  ('282', 'Amortissements des immobilisations mises en concession', 'C'),
  ('29', 'Dépréciations des immobilisations', 'C'),
  ('290', 'Dépréciations des immobilisations incorporelles', 'C'),
  ('2905', 'Dépréciations des concessions, brevets, licences, marques et logiciels', 'C'),
  ('2906', 'Dépréciations du droit au bail', 'C'),
  ('2907', 'Dépréciations du fonds commercial', 'C'),
  ('2908', 'Dépréciations des autres immobilisations incorporelles', 'C'),
  ('291', 'Dépréciations des immobilisations corporelles', 'C'),
  ('2911', 'Dépréciations des terrains', 'C'),
  ('2912', 'Dépréciations des agencements et aménagements de terrains', 'C'),
  ('2913', 'Dépréciations des constructions', 'C'),
  ('2914', 'Dépréciations des constructions sur sol d’autrui', 'C'),
  ('2915', 'Dépréciations des installations techniques, matériel et outillage', 'C'),
  ('2918', 'Dépréciations des autres immobilisations corporelles', 'C'),
  ('292', 'Dépréciations des immobilisations mises en concession', 'C'),
  ('293', 'Dépréciations des immobilisations en cours', 'C'),
  ('296', 'Dépréciations des participations et créances rattachées', 'C'),
  ('297', 'Dépréciations des autres immobilisations financières', 'C'),
  ('31', 'Matières premières et fournitures', 'D'),
  ('310', 'Matières premières et fournitures', 'D'),
  ('32', 'Autres approvisionnements', 'D'),
  ('321', 'Matières consommables', 'D'),
  ('322', 'Fournitures consommables', 'D'),
  ('326', 'Emballages', 'D'),
  ('33', 'En-cours de production de biens', 'D'),
  ('331', 'Produits en cours', 'D'),
  ('335', 'Travaux en cours', 'D'),
  ('34', 'En-cours de production de services', 'D'),
  ('341', 'Études en cours', 'D'),
  ('345', 'Prestations de services en cours', 'D'),
  ('35', 'Stocks de produits', 'D'),
  ('351', 'Produits intermédiaires', 'D'),
  ('355', 'Produits finis', 'D'),
  ('358', 'Produits résiduels', 'D'),
  ('36', 'Stocks provenant d’immobilisations', 'D'),
  ('360', 'Stocks provenant d’immobilisations', 'D'),
  ('37', 'Stocks de marchandises', 'D'),
  ('370', 'Stocks de marchandises', 'D'),
  ('38', 'Stocks en voie d’acheminement, mis en dépôt ou donnés en consignation', 'D'),
  ('380', 'Stocks en voie d’acheminement, mis en dépôt ou donnés en consignation', 'D'),
  ('39', 'Dépréciations des stocks et en-cours', 'C'),
  ('391', 'Dépréciations des matières premières et fournitures', 'C'),
  ('392', 'Dépréciations des autres approvisionnements', 'C'),
  ('393', 'Dépréciations des en-cours de production de biens', 'C'),
  ('394', 'Dépréciations des en-cours de production de services', 'C'),
  ('395', 'Dépréciations des stocks de produits', 'C'),
  ('397', 'Dépréciations des stocks de marchandises', 'C'),
  ('40', 'Fournisseurs et comptes rattachés', 'C'),
  ('401', 'Fournisseurs', 'C'),
  ('403', 'Fournisseurs : effets à payer', 'C'),
  ('404', 'Fournisseurs d’immobilisations', 'C'),
  ('405', 'Fournisseurs d’immobilisations : effets à payer', 'C'),
  ('408', 'Fournisseurs : factures non parvenues', 'C'),
  ('409', 'Fournisseurs débiteurs', 'D'),
  ('4091', 'Fournisseurs : avances et acomptes versés sur commandes', 'D'),
  ('4096', 'Fournisseurs : créances pour emballages et matériel à rendre', 'D'),
  ('4097', 'Fournisseurs : autres avoirs', 'D'),
  ('4098', 'Rabais, remises, ristournes à obtenir et autres avoirs non encore reçus', 'D'),
  ('41', 'Clients et comptes rattachés', 'D'),
  ('411', 'Clients', 'D'),
  ('413', 'Clients : effets à recevoir', 'D'),
  ('416', 'Clients douteux ou litigieux', 'D'),
  ('418', 'Clients : produits non encore facturés', 'D'),
  ('419', 'Clients créditeurs', 'C'),
  ('4191', 'Clients : avances et acomptes reçus sur commandes', 'C'),
  ('4196', 'Clients : dettes pour emballages et matériel consignés', 'C'),
  ('4197', 'Clients : autres avoirs', 'C'),
  ('4198', 'Rabais, remises, ristournes à accorder et autres avoirs à établir', 'C'),
  ('42', 'Personnel et comptes rattachés', 'C'),
  ('421', 'Personnel : rémunérations dues', 'C'),
  ('422', 'Comité social et économique', 'C'),
  ('424', 'Participation des salariés aux résultats', 'C'),
  ('425', 'Personnel : avances et acomptes', 'D'),
  ('426', 'Personnel : dépôts', 'C'),
  ('427', 'Personnel : oppositions', 'C'),
  ('428', 'Personnel : charges à payer et produits à recevoir', 'C'),
  ('4282', 'Dettes provisionnées pour congés à payer', 'C'),
  ('4286', 'Personnel : autres charges à payer', 'C'),
  ('43', 'Sécurité sociale et autres organismes sociaux', 'C'),
  ('431', 'Sécurité sociale', 'C'),
  ('437', 'Autres organismes sociaux', 'C'),
  ('438', 'Organismes sociaux : charges à payer et produits à recevoir', 'C'),
  ('4382', 'Charges sociales sur congés à payer', 'C'),
  ('4386', 'Organismes sociaux : autres charges à payer', 'C'),
  ('44', 'État et autres collectivités publiques', 'C'),
  ('441', 'État : subventions à recevoir', 'D'),
  ('442', 'Contributions, impôts et taxes recouvrés pour le compte de l’État', 'C'),
  ('4421', 'Prélèvements à la source (impôt sur le revenu)', 'C'),
  ('443', 'Opérations particulières avec l’État et les collectivités publiques', 'C'),
  ('444', 'État : impôts sur les bénéfices', 'C'),
  ('445', 'État : taxes sur le chiffre d’affaires', 'C'),
  ('4452', 'TVA due intracommunautaire', 'C'),
  ('4455', 'Taxes sur le chiffre d’affaires à décaisser', 'C'),
  ('44551', 'TVA à décaisser', 'C'),
  ('44558', 'Taxes assimilées à la TVA', 'C'),
  ('4456', 'Taxes sur le chiffre d’affaires déductibles', 'D'),
  ('44562', 'TVA déductible sur immobilisations', 'D'),
  ('44563', 'TVA transférée par d’autres entreprises', 'D'),
  ('44566', 'TVA déductible sur autres biens et services', 'D'),
  ('44567', 'Crédit de TVA à reporter', 'D'),
  ('44568', 'Taxes assimilées à la TVA déductibles', 'D'),
  ('4457', 'Taxes sur le chiffre d’affaires collectées', 'C'),
  ('44571', 'TVA collectée', 'C'),
  ('44578', 'Taxes assimilées à la TVA collectées', 'C'),
  ('4458', 'Taxes sur le chiffre d’affaires à régulariser ou en attente', 'C'),
  ('44581', 'Acomptes du régime simplifié d’imposition', 'D'),
  ('44582', 'Acomptes du régime du forfait', 'D'),
  ('44583', 'Remboursement de taxes sur le chiffre d’affaires demandé', 'D'),
  ('44584', 'TVA récupérée d’avance', 'D'),
  ('44586', 'Taxes sur le chiffre d’affaires sur factures non parvenues', 'D'),
  ('44587', 'Taxes sur le chiffre d’affaires sur factures à établir', 'C'),
  ('446', 'Obligations cautionnées', 'C'),
  ('447', 'Autres impôts, taxes et versements assimilés', 'C'),
  ('448', 'État : charges à payer et produits à recevoir', 'C'),
  ('4486', 'État : autres charges à payer', 'C'),
  ('4487', 'État : produits à recevoir', 'D'),
  ('449', 'Quotas d’émission à acquérir', 'C'),
  ('45', 'Groupe et associés', 'C'),
  ('451', 'Groupe', 'C'),
  ('455', 'Associés : comptes courants', 'C'),
  ('4551', 'Associés : comptes courants, principal', 'C'),
  ('4558', 'Associés : comptes courants, intérêts courus', 'C'),
  ('456', 'Associés : opérations sur le capital', 'C'),
  ('4561', 'Associés : comptes d’apport en société', 'C'),
  ('4562', 'Apporteurs : capital appelé, non versé', 'D'),
  ('4567', 'Associés : capital à rembourser', 'D'),
  ('457', 'Associés : dividendes à payer', 'C'),
  ('458', 'Associés : opérations faites en commun et en groupement', 'C'),
  ('46', 'Débiteurs divers et créditeurs divers', 'D'),
  ('462', 'Créances sur cessions d’immobilisations', 'D'),
  ('464', 'Dettes sur acquisitions de valeurs mobilières de placement', 'C'),
  ('465', 'Créances sur cessions de valeurs mobilières de placement', 'D'),
  ('467', 'Autres comptes débiteurs ou créditeurs', 'D'),
  ('468', 'Divers : charges à payer et produits à recevoir', 'D'),
  ('4686', 'Divers : charges à payer', 'C'),
  ('4687', 'Divers : produits à recevoir', 'D'),
  ('47', 'Comptes transitoires ou d’attente', 'D'),
  ('471', 'Comptes d’attente', 'D'),
  ('476', 'Différences de conversion : actif', 'D'),
  ('477', 'Différences de conversion : passif', 'C'),
  ('478', 'Autres comptes transitoires', 'C'),
  ('48', 'Comptes de régularisation', 'D'),
  ('481', 'Frais d’émission des emprunts', 'D'),
  ('486', 'Charges constatées d’avance', 'D'),
  ('487', 'Produits constatés d’avance', 'C'),
  ('488', 'Comptes de répartition périodique des charges et des produits', 'D'),
  ('49', 'Dépréciations des comptes de tiers', 'C'),
  ('491', 'Dépréciations des comptes de clients', 'C'),
  ('495', 'Dépréciations des comptes du groupe et des associés', 'C'),
  ('496', 'Dépréciations des comptes de débiteurs divers', 'C'),
  ('50', 'Valeurs mobilières de placement', 'D'),
  ('502', 'Actions propres', 'D'),
  ('503', 'Actions', 'D'),
  ('504', 'Autres titres conférant un droit de propriété', 'D'),
  ('505', 'Obligations et bons émis par la société et rachetés par elle', 'D'),
  ('506', 'Obligations', 'D'),
  ('507', 'Bons du Trésor et bons de caisse à court terme', 'D'),
  ('508', 'Autres valeurs mobilières et créances assimilées', 'D'),
  ('509', 'Versements restant à effectuer sur valeurs mobilières non libérées', 'C'),
  ('51', 'Banques, établissements financiers et assimilés', 'D'),
  ('511', 'Valeurs à l’encaissement', 'D'),
  ('512', 'Banques', 'D'),
  ('514', 'Chèques postaux', 'D'),
  ('515', 'Caisses du Trésor et des établissements publics', 'D'),
  ('516', 'Sociétés de bourse', 'D'),
  ('517', 'Autres organismes financiers', 'D'),
  ('518', 'Intérêts courus', 'D'),
  ('519', 'Concours bancaires courants', 'C'),
  ('52', 'Instruments financiers à terme et jetons détenus', 'D'),
  ('521', 'Instruments financiers à terme', 'D'),
  ('522', 'Jetons détenus', 'D'),
  ('53', 'Caisse', 'D'),
  ('530', 'Caisse', 'D'),
  ('54', 'Régies d’avance et accréditifs', 'D'),
  ('541', 'Régies d’avance', 'D'),
  ('542', 'Accréditifs', 'D'),
  ('58', 'Virements internes', 'D'),
  ('580', 'Virements internes', 'D'),
  ('59', 'Dépréciations des comptes financiers', 'C'),
  ('590', 'Dépréciations des valeurs mobilières de placement', 'C'),
  ('60', 'Achats', 'D'),
  ('601', 'Achats stockés : matières premières et fournitures', 'D'),
  ('602', 'Achats stockés : autres approvisionnements', 'D'),
  ('6021', 'Matières consommables', 'D'),
  ('6022', 'Fournitures consommables', 'D'),
  ('6026', 'Emballages', 'D'),
  ('603', 'Variations des stocks (approvisionnements et marchandises)', 'D'),
  ('6031', 'Variation des stocks de matières premières et fournitures', 'D'),
  ('6032', 'Variation des stocks des autres approvisionnements', 'D'),
  ('6037', 'Variation des stocks de marchandises', 'D'),
  ('604', 'Achats d’études et prestations de services', 'D'),
  ('605', 'Achats de matériel, équipements et travaux', 'D'),
  ('606', 'Achats non stockés de matières et fournitures', 'D'),
  ('6061', 'Fournitures non stockables (eau, énergie)', 'D'),
  ('6063', 'Fournitures d’entretien et de petit équipement', 'D'),
  ('6064', 'Fournitures administratives', 'D'),
  ('6068', 'Autres matières et fournitures', 'D'),
  ('607', 'Achats de marchandises', 'D'),
  ('608', 'Frais accessoires d’achat', 'D'),
  ('609', 'Rabais, remises et ristournes obtenus sur achats', 'C'),
  ('61', 'Services extérieurs', 'D'),
  ('611', 'Sous-traitance générale', 'D'),
  ('612', 'Redevances de crédit-bail', 'D'),
  ('6122', 'Crédit-bail mobilier', 'D'),
  ('6125', 'Crédit-bail immobilier', 'D'),
  ('613', 'Locations', 'D'),
  ('6132', 'Locations immobilières', 'D'),
  ('6135', 'Locations mobilières', 'D'),
  ('614', 'Charges locatives et de copropriété', 'D'),
  ('615', 'Entretien et réparations', 'D'),
  ('6152', 'Entretien et réparations sur biens immobiliers', 'D'),
  ('6155', 'Entretien et réparations sur biens mobiliers', 'D'),
  ('6156', 'Maintenance', 'D'),
  ('616', 'Primes d’assurances', 'D'),
  ('617', 'Études et recherches', 'D'),
  ('618', 'Divers', 'D'),
  ('6181', 'Documentation générale', 'D'),
  ('6183', 'Documentation technique', 'D'),
  ('6185', 'Frais de colloques, séminaires, conférences', 'D'),
  ('619', 'Rabais, remises et ristournes obtenus sur services extérieurs', 'C'),
  ('62', 'Autres services extérieurs', 'D'),
  ('621', 'Personnel extérieur à l’entreprise', 'D'),
  ('622', 'Rémunérations d’intermédiaires et honoraires', 'D'),
  ('6221', 'Commissions et courtages sur achats', 'D'),
  ('6222', 'Commissions et courtages sur ventes', 'D'),
  ('6226', 'Honoraires', 'D'),
  ('6227', 'Frais d’actes et de contentieux', 'D'),
  ('6228', 'Rémunérations d’intermédiaires et honoraires : divers', 'D'),
  ('623', 'Publicité, publications, relations publiques', 'D'),
  ('6231', 'Annonces et insertions', 'D'),
  ('6234', 'Cadeaux à la clientèle', 'D'),
  ('6236', 'Catalogues et imprimés', 'D'),
  ('6238', 'Divers (pourboires, dons courants)', 'D'),
  ('624', 'Transports de biens et transports collectifs du personnel', 'D'),
  ('6241', 'Transports sur achats', 'D'),
  ('6242', 'Transports sur ventes', 'D'),
  ('6248', 'Transports divers', 'D'),
  ('625', 'Déplacements, missions et réceptions', 'D'),
  ('6251', 'Voyages et déplacements', 'D'),
  ('6255', 'Frais de déménagement', 'D'),
  ('6256', 'Missions', 'D'),
  ('6257', 'Réceptions', 'D'),
  ('626', 'Frais postaux et de télécommunications', 'D'),
  ('627', 'Services bancaires et assimilés', 'D'),
  ('628', 'Divers', 'D'),
  ('6281', 'Concours divers (cotisations)', 'D'),
  ('6284', 'Frais de recrutement de personnel', 'D'),
  ('629', 'Rabais, remises et ristournes obtenus sur autres services extérieurs', 'C'),
  ('63', 'Impôts, taxes et versements assimilés', 'D'),
  ('631', 'Impôts, taxes et versements assimilés sur rémunérations (administration des impôts)', 'D'),
  ('633', 'Impôts, taxes et versements assimilés sur rémunérations (autres organismes)', 'D'),
  ('6333', 'Contribution à la formation professionnelle', 'D'),
  ('635', 'Autres impôts, taxes et versements assimilés (administration des impôts)', 'D'),
  ('6351', 'Impôts directs', 'D'),
  ('63511', 'Contribution économique territoriale', 'D'),
  ('63512', 'Taxes foncières', 'D'),
  ('63513', 'Autres impôts locaux', 'D'),
  ('63514', 'Taxe sur les véhicules des sociétés', 'D'),
  ('6354', 'Droits d’enregistrement et de timbre', 'D'),
  ('6358', 'Autres droits', 'D'),
  ('637', 'Autres impôts, taxes et versements assimilés (autres organismes)', 'D'),
  ('64', 'Charges de personnel', 'D'),
  ('641', 'Rémunérations du personnel', 'D'),
  ('6411', 'Salaires, appointements', 'D'),
  ('6412', 'Congés payés', 'D'),
  ('6413', 'Primes et gratifications', 'D'),
  ('644', 'Rémunération du travail de l’exploitant', 'D'),
  ('645', 'Cotisations de sécurité sociale et de prévoyance', 'D'),
  ('6451', 'Cotisations à l’Urssaf', 'D'),
  ('6453', 'Cotisations aux caisses de retraite', 'D'),
  ('646', 'Cotisations sociales personnelles de l’exploitant', 'D'),
  ('647', 'Autres cotisations sociales', 'D'),
  ('648', 'Autres charges de personnel', 'D'),
  ('649', 'Remboursements de charges de personnel', 'C'),
  ('65', 'Autres charges de gestion courante', 'D'),
  ('651', 'Redevances pour concessions, brevets, licences, marques et logiciels', 'D'),
  ('653', 'Rémunérations de l’activité des administrateurs et des gérants', 'D'),
  ('654', 'Pertes sur créances irrécouvrables', 'D'),
  ('655', 'Quote-part de résultat sur opérations faites en commun', 'D'),
  ('656', 'Pertes de change sur créances et dettes commerciales', 'D'),
  ('657', 'Valeurs comptables des immobilisations incorporelles et corporelles cédées', 'D'),
  ('658', 'Pénalités et autres charges', 'D'),
  ('66', 'Charges financières', 'D'),
  ('661', 'Charges d’intérêts', 'D'),
  ('664', 'Pertes sur créances liées à des participations', 'D'),
  ('665', 'Escomptes accordés', 'D'),
  ('666', 'Pertes de change financières', 'D'),
  ('667', 'Charges sur cession d’éléments financiers', 'D'),
  ('668', 'Autres charges financières', 'D'),
  ('67', 'Charges exceptionnelles', 'D'),
  ('672', 'Charges exceptionnelles sur exercices antérieurs', 'D'),
  ('678', 'Autres charges exceptionnelles', 'D'),
  ('68', 'Dotations aux amortissements, aux dépréciations et aux provisions', 'D'),
  ('681', 'Dotations aux amortissements, dépréciations et provisions : exploitation', 'D'),
  ('6811', 'Dotations aux amortissements des immobilisations', 'D'),
  ('6812', 'Dotations aux amortissements des charges à répartir', 'D'),
  ('6815', 'Dotations aux provisions d’exploitation', 'D'),
  ('6816', 'Dotations aux dépréciations des immobilisations', 'D'),
  ('6817', 'Dotations aux dépréciations des actifs circulants', 'D'),
  ('686', 'Dotations aux amortissements, dépréciations et provisions : financier', 'D'),
  ('6861', 'Dotations aux amortissements des primes de remboursement des emprunts', 'D'),
  ('6865', 'Dotations aux provisions financières', 'D'),
  ('6866', 'Dotations aux dépréciations des éléments financiers', 'D'),
  ('687', 'Dotations aux amortissements, dépréciations et provisions : exceptionnel', 'D'),
  ('6871', 'Dotations aux amortissements exceptionnels des immobilisations', 'D'),
  ('6872', 'Dotations aux provisions réglementées (immobilisations)', 'D'),
  ('6875', 'Dotations aux provisions exceptionnelles', 'D'),
  ('6876', 'Dotations aux dépréciations exceptionnelles', 'D'),
  ('69', 'Participation des salariés, impôts sur les bénéfices et assimilés', 'D'),
  ('691', 'Participation des salariés aux résultats', 'D'),
  ('695', 'Impôts sur les bénéfices', 'D'),
  ('696', 'Suppléments d’impôt liés aux distributions', 'D'),
  ('698', 'Intégration fiscale', 'D'),
  ('699', 'Produits : report en arrière des déficits', 'C'),
  ('70', 'Ventes de produits, prestations de services, marchandises', 'C'),
  ('701', 'Ventes de produits finis', 'C'),
  ('702', 'Ventes de produits intermédiaires', 'C'),
  ('703', 'Ventes de produits résiduels', 'C'),
  ('704', 'Travaux', 'C'),
  ('705', 'Études', 'C'),
  ('706', 'Prestations de services', 'C'),
  ('707', 'Ventes de marchandises', 'C'),
  ('708', 'Produits des activités annexes', 'C'),
  ('7083', 'Locations diverses', 'C'),
  ('7085', 'Ports et frais accessoires facturés', 'C'),
  ('709', 'Rabais, remises et ristournes accordés', 'D'),
  ('71', 'Production stockée (ou déstockage)', 'C'),
  ('713', 'Variation des stocks (en-cours de production, produits)', 'C'),
  ('72', 'Production immobilisée', 'C'),
  ('721', 'Production immobilisée : immobilisations incorporelles', 'C'),
  ('722', 'Production immobilisée : immobilisations corporelles', 'C'),
  ('74', 'Subventions', 'C'),
  ('741', 'Subventions d’exploitation', 'C'),
  ('742', 'Subventions d’équilibre', 'C'),
  ('747', 'Quote-part des subventions d’investissement virée au résultat', 'C'),
  ('75', 'Autres produits de gestion courante', 'C'),
  ('751', 'Redevances pour concessions, brevets, licences, marques et logiciels', 'C'),
  ('752', 'Revenus des immeubles non affectés aux activités professionnelles', 'C'),
  ('753', 'Rémunérations de l’activité des administrateurs et des gérants', 'C'),
  ('754', 'Ristournes perçues des coopératives', 'C'),
  ('755', 'Quote-part de résultat sur opérations faites en commun', 'C'),
  ('756', 'Gains de change sur créances et dettes commerciales', 'C'),
  ('757', 'Produits des cessions d’immobilisations incorporelles et corporelles', 'C'),
  ('758', 'Indemnités et autres produits', 'C'),
  ('76', 'Produits financiers', 'C'),
  ('761', 'Produits de participations', 'C'),
  ('762', 'Produits des autres immobilisations financières', 'C'),
  ('763', 'Revenus des autres créances', 'C'),
  ('764', 'Revenus des valeurs mobilières de placement', 'C'),
  ('765', 'Escomptes obtenus', 'C'),
  ('766', 'Gains de change financiers', 'C'),
  ('767', 'Produits sur cession d’éléments financiers', 'C'),
  ('768', 'Autres produits financiers', 'C'),
  ('77', 'Produits exceptionnels', 'C'),
  ('772', 'Produits exceptionnels sur exercices antérieurs', 'C'),
  ('778', 'Autres produits exceptionnels', 'C'),
  ('78', 'Reprises sur amortissements, dépréciations et provisions', 'C'),
  ('781', 'Reprises sur amortissements, dépréciations et provisions : exploitation', 'C'),
  ('7811', 'Reprises sur amortissements des immobilisations', 'C'),
  ('7815', 'Reprises sur provisions d’exploitation', 'C'),
  ('7816', 'Reprises sur dépréciations des immobilisations', 'C'),
  ('7817', 'Reprises sur dépréciations des actifs circulants', 'C'),
  ('786', 'Reprises sur dépréciations et provisions : financier', 'C'),
  ('7865', 'Reprises sur provisions financières', 'C'),
  ('7866', 'Reprises sur dépréciations des éléments financiers', 'C'),
  ('787', 'Reprises sur dépréciations et provisions : exceptionnel', 'C');

INSERT INTO ref_fiscal_category
  (category_type, code, label, account_code, counter_account_code, is_direct) VALUES
  ('accounting_category', 'abonnement_logiciel', 'Abonnement logiciel (SaaS)', '651', NULL, false),
  ('accounting_category', 'achat_autres_approvisionnements', 'Autres approvisionnements', '602', NULL, false),
  ('accounting_category', 'achat_marchandises', 'Achats de marchandises', '607', NULL, false),
  ('accounting_category', 'achat_matieres_premieres', 'Achats de matières premières', '601', NULL, false),
  ('accounting_category', 'acompte_fournisseur', 'Acompte fournisseur', '4091', '4091', false),
  ('accounting_category', 'assurance', 'Assurance', '616', NULL, false),
  ('accounting_category', 'carburant_vehicule', 'Carburant véhicule', '6061', NULL, false),
  ('accounting_category', 'charges_locatives', 'Charges locatives / copropriété', '614', NULL, false),
  ('accounting_category', 'cotisation_pro', 'Cotisation professionnelle', '6281', NULL, false),
  ('accounting_category', 'credit_bail_immobilier', 'Crédit-bail immobilier', '6125', NULL, false),
  ('accounting_category', 'credit_bail_vehicule', 'Crédit-bail / LOA véhicule', '6122', NULL, false),
  ('accounting_category', 'debours_client', 'Débours client', '467', '467', false),
  ('accounting_category', 'deplacements', 'Déplacements', '6251', NULL, false),
  ('accounting_category', 'divers', 'Divers', '628', NULL, false),
  ('accounting_category', 'documentation', 'Documentation', '6181', NULL, false),
  ('accounting_category', 'dons', 'Dons', '6238', NULL, false),
  ('accounting_category', 'energie', 'Énergie (électricité, gaz)', '6061', NULL, false),
  ('accounting_category', 'entretien_reparation', 'Entretien et réparations', '615', NULL, false),
  ('accounting_category', 'formation', 'Formation', '6185', NULL, false),
  ('accounting_category', 'fournitures_consommables', 'Fournitures consommables (stockées)', '6022', NULL, false),
  ('accounting_category', 'fournitures_non_stockables', 'Fournitures non stockables', '6061', NULL, false),
  ('accounting_category', 'frais_acte_contentieux', 'Frais d''actes et contentieux', '6227', NULL, false),
  ('accounting_category', 'hebergement', 'Hébergement', '6256', NULL, false),
  ('accounting_category', 'honoraires', 'Honoraires', '6226', NULL, false),
  ('accounting_category', 'location_materiel', 'Location de matériel', '6135', NULL, false),
  ('accounting_category', 'loyer', 'Loyer', '6132', NULL, false),
  ('accounting_category', 'marchandise_revente', 'Marchandises destinées à la revente', '607', NULL, false),
  ('accounting_category', 'petit_materiel', 'Petit matériel', '6063', NULL, false),
  ('accounting_category', 'postaux', 'Frais postaux', '626', NULL, false),
  ('accounting_category', 'publicite', 'Publicité', '623', NULL, false),
  ('accounting_category', 'receptions', 'Réceptions', '6257', NULL, false),
  ('accounting_category', 'redevances', 'Redevances', '651', '751', false),
  ('accounting_category', 'restaurant_affaires', 'Restaurant (dirigeant seul)', '6256', NULL, false),
  ('accounting_category', 'services_informatiques', 'Services informatiques', '6156', NULL, false),
  ('accounting_category', 'sous_traitance', 'Sous-traitance', '611', NULL, false),
  ('accounting_category', 'telecom', 'Télécommunications', '626', NULL, false),
  ('accounting_category', 'etudes_prestations', 'Études et prestations', '604', '705', false),
  ('accounting_category', 'prestation_services', 'Prestation de services', '604', '706', false),
  ('accounting_category', 'retrocession', 'Rétrocession d''honoraires', '6226', NULL, false),
  ('accounting_category', 'travaux', 'Travaux', '605', '704', false),
  ('accounting_category', 'vente_marchandises', 'Ventes de marchandises', NULL, '707', false),
  ('accounting_category', 'vente_produits_finis', 'Ventes de produits finis', NULL, '701', false),
  ('accounting_category', 'vente_produits_finis_702', 'Ventes de produits intermédiaires', NULL, '702', false),
  ('accounting_category', 'vente_produits_residuels', 'Ventes de produits résiduels', NULL, '703', false),
  ('accounting_category', 'vente_services_annexes', 'Ventes de services annexes', NULL, '708', false),
  ('accounting_category', 'avance_immo_corporelle', 'Avance sur immo corporelle', '238', '238', false),
  ('accounting_category', 'avance_immo_incorporelle', 'Avance sur immo incorporelle', '237', '237', false),
  ('accounting_category', 'immo_agencement', 'Agencements', '2181', '2181', false),
  ('accounting_category', 'immo_agencement_terrain', 'Agencements de terrain', '212', '212', false),
  ('accounting_category', 'immo_amenagement_sol_autrui', 'Aménagement sol d''autrui', '214', '214', false),
  ('accounting_category', 'immo_autres_creances_immobilisees', 'Autres créances immobilisées', '276', '276', false),
  ('accounting_category', 'immo_autres_incorporelles', 'Autres immo incorporelles', '208', '208', false),
  ('accounting_category', 'immo_autres_titres', 'Autres titres immobilisés', '271', '271', false),
  ('accounting_category', 'immo_brevet', 'Brevet', '205', '205', false),
  ('accounting_category', 'immo_bureau', 'Mobilier de bureau', '2184', '2184', false),
  ('accounting_category', 'immo_concession', 'Concession', '205', '205', false),
  ('accounting_category', 'immo_construction', 'Construction', '213', '213', false),
  ('accounting_category', 'immo_construction_sol_autrui', 'Construction sur sol d''autrui', '214', '214', false),
  ('accounting_category', 'immo_corporelle_materiel', 'Matériel (immobilisation)', '2154', '2154', false),
  ('accounting_category', 'immo_corporelle_mobilier', 'Mobilier (immobilisation)', '2184', '2184', false),
  ('accounting_category', 'immo_corporelle_vehicule', 'Véhicule (immobilisation)', '2182', '2182', false),
  ('accounting_category', 'immo_creance_autres_immo_financieres', 'Créance sur autres immo financières', '276', '276', false),
  ('accounting_category', 'immo_creance_participation', 'Créance sur participation', '267', '267', false),
  ('accounting_category', 'immo_creance_participation_autre', 'Créance sur autre participation', '268', '268', false),
  ('accounting_category', 'immo_depot_caution', 'Dépôt et caution', '275', '275', false),
  ('accounting_category', 'immo_droit_bail', 'Droit au bail', '206', '206', false),
  ('accounting_category', 'immo_emballages_recuperables', 'Emballages récupérables', '2186', '2186', false),
  ('accounting_category', 'immo_en_cours', 'Immobilisation en cours', '231', '231', false),
  ('accounting_category', 'immo_fonds_commerce', 'Fonds de commerce', '207', '207', false),
  ('accounting_category', 'immo_frais_etablissement', 'Frais d''établissement', '201', '201', false),
  ('accounting_category', 'immo_frais_rd', 'Frais de recherche et développement', '203', '203', false),
  ('accounting_category', 'immo_incorporelle_logiciel', 'Logiciel (immobilisation)', '205', '205', false),
  ('accounting_category', 'immo_installation_technique', 'Installation technique', '2151', '2151', false),
  ('accounting_category', 'immo_installations', 'Installations', '2135', '2135', false),
  ('accounting_category', 'immo_installations_generales', 'Installations générales', '2181', '2181', false),
  ('accounting_category', 'immo_materiel_industriel', 'Matériel industriel', '2154', '2154', false),
  ('accounting_category', 'immo_materiel_informatique', 'Matériel informatique', '2183', '2183', false),
  ('accounting_category', 'immo_materiel_transport_lourd', 'Matériel de transport lourd', '2182', '2182', false),
  ('accounting_category', 'immo_outillage_industriel', 'Outillage industriel', '2155', '2155', false),
  ('accounting_category', 'immo_participation', 'Titres de participation', '261', '261', false),
  ('accounting_category', 'immo_participation_autre', 'Autres titres de participation', '266', '266', false),
  ('accounting_category', 'immo_participation_equivalence', 'Titres mis en équivalence', '262', '262', false),
  ('accounting_category', 'immo_pret', 'Prêt accordé', '274', '274', false),
  ('accounting_category', 'immo_terrain', 'Terrain', '211', '211', false),
  ('accounting_category', 'immo_titres_autres_valeurs', 'Titres / autres valeurs immobilisés', '271', '271', false),
  ('accounting_category', 'immo_titres_obligations', 'Obligations immobilisées', '272', '272', false),
  ('accounting_category', 'immo_vmp', 'VMP immobilisées', '273', '273', false),
  ('accounting_category', 'achat_actions_propres', 'Achat d''actions propres', '502', '502', false),
  ('accounting_category', 'apport_associe', 'Apport d''associé', '4561', '4561', true),
  ('accounting_category', 'concours_bancaires_courants', 'Concours bancaires courants', '519', '519', false),
  ('accounting_category', 'depot_especes', 'Dépôt d''espèces', '580', '580', true),
  ('accounting_category', 'depense_personnelle_associe', 'Dépense personnelle associé', '455', '455', false),
  ('accounting_category', 'frais_emission_emprunt', 'Frais d''émission d''emprunt', '627', NULL, false),
  ('accounting_category', 'emprunt_conditions_particulieres', 'Emprunt (conditions particulières)', '167', '167', false),
  ('accounting_category', 'emprunt_interets', 'Intérêts d''emprunt', '661', NULL, false),
  ('accounting_category', 'emprunt_participatif', 'Emprunt participatif', '167', '167', false),
  ('accounting_category', 'emprunt_remboursement_capital', 'Remboursement capital d''emprunt', '164', '164', false),
  ('accounting_category', 'emprunt_versement', 'Versement d''emprunt', '164', '164', true),
  ('accounting_category', 'interets', 'Intérêts', '661', '768', true),
  ('accounting_category', 'prelevement_obligatoire', 'Prélèvement obligatoire', '447', '447', true),
  ('accounting_category', 'remboursement_associe', 'Remboursement à un associé', '455', '455', false),
  ('accounting_category', 'remboursement_cb', 'Remboursement carte bancaire', NULL, '609', true),
  ('accounting_category', 'remboursement_cca', 'Remboursement CCA', '455', '455', true),
  ('accounting_category', 'remboursement_tva', 'Remboursement TVA', '44583', '44583', true),
  ('accounting_category', 'retrait_especes', 'Retrait d''espèces', '580', '580', false),
  ('accounting_category', 'services_bancaires', 'Services bancaires', '627', NULL, true),
  ('accounting_category', 'transfert_bancaire', 'Transfert bancaire', '580', '580', false),
  ('accounting_category', 'transfert_interne', 'Transfert interne', '580', '580', false),
  ('accounting_category', 'versement_cca', 'Versement CCA', '455', '455', true),
  ('accounting_category', 'autres_charges_personnel', 'Autres charges de personnel', '648', NULL, false),
  ('accounting_category', 'avances_acomptes_personnel', 'Avances et acomptes au personnel', '425', '425', false),
  ('accounting_category', 'cotisations_professionnelles', 'Cotisations professionnelles', '6281', NULL, false),
  ('accounting_category', 'cotisations_salaries', 'Cotisations salariés', '431', '431', false),
  ('accounting_category', 'cotisations_sociales', 'Cotisations sociales', '645', NULL, false),
  ('accounting_category', 'gerant_madelin', 'Gérant - contrat Madelin', '646', NULL, false),
  ('accounting_category', 'gerant_retraite', 'Gérant - retraite', '646', NULL, false),
  ('accounting_category', 'gerant_securite_sociale', 'Gérant - sécurité sociale', '646', NULL, false),
  ('accounting_category', 'indemnites_journalieres', 'Indemnités journalières', '431', '431', true),
  ('accounting_category', 'pas_salaries', 'PAS salariés (prélèvement à la source)', '4421', '4421', false),
  ('accounting_category', 'personnel_interimaire', 'Personnel intérimaire', '621', NULL, false),
  ('accounting_category', 'remuneration_gerant', 'Rémunération du gérant', '644', NULL, true),
  ('accounting_category', 'salaires', 'Salaires', '641', NULL, false),
  ('accounting_category', 'salaires_bruts', 'Salaires bruts', '641', NULL, false),
  ('accounting_category', 'salaires_net', 'Salaires nets', '421', '421', false),
  ('accounting_category', 'titres_restaurant', 'Titres-restaurant', '647', NULL, false),
  ('accounting_category', 'urssaf', 'URSSAF', '431', '431', true),
  ('accounting_category', 'amende', 'Amende', '658', NULL, false),
  ('accounting_category', 'cfe', 'CFE', '63511', NULL, false),
  ('accounting_category', 'impot_benefice', 'Impôt sur les bénéfices', '444', '444', true),
  ('accounting_category', 'taxe_vehicules', 'Taxe sur les véhicules', '63514', NULL, false),
  ('accounting_category', 'tva_paiement', 'Paiement de TVA', '44551', '44551', true),
  ('accounting_category', 'autres_charges_financieres', 'Autres charges financières', '668', NULL, false),
  ('accounting_category', 'autres_produits_financiers', 'Autres produits financiers', NULL, '768', false),
  ('accounting_category', 'charges_nettes_cessions_vmp', 'Charges nettes sur cessions de VMP', '667', NULL, false),
  ('accounting_category', 'gain_change', 'Gain de change', NULL, '766', true),
  ('accounting_category', 'perte_change', 'Perte de change', '666', NULL, false),
  ('accounting_category', 'produits_cession_vmp', 'Produits de cession de VMP', NULL, '767', false),
  ('accounting_category', 'produits_immo_financieres', 'Produits des immo financières', NULL, '762', false),
  ('accounting_category', 'produits_participations', 'Produits de participations', NULL, '761', false),
  ('accounting_category', 'redevances_concessions', 'Redevances de concessions', NULL, '751', false),
  ('accounting_category', 'redevances_franchisage', 'Redevances de franchisage', NULL, '751', false),
  ('accounting_category', 'revenus_autres_creances', 'Revenus des autres créances', NULL, '763', false),
  ('accounting_category', 'revenus_immeubles', 'Revenus des immeubles', NULL, '752', false),
  ('accounting_category', 'revenus_vmp', 'Revenus de VMP', NULL, '764', false),
  ('accounting_category', 'autres_charges_exceptionnelles', 'Autres charges exceptionnelles', '678', NULL, false),
  ('accounting_category', 'charges_exceptionnelles', 'Charges exceptionnelles', '678', NULL, false),
  ('accounting_category', 'indemnite_assurance', 'Indemnité d''assurance', NULL, '758', true),
  ('accounting_category', 'produit_exceptionnel', 'Produit exceptionnel', NULL, '778', true),
  ('accounting_category', 'produits_exceptionnels_divers', 'Produits exceptionnels divers', NULL, '778', false),
  ('accounting_category', 'subvention_exploitation', 'Subvention d''exploitation', NULL, '741', true),
  ('accounting_category', 'subvention_investissement', 'Subvention d''investissement', '131', '131', false),
  ('accounting_category', 'vente_immobilisation', 'Cession d''immobilisation', NULL, '757', true),
  ('accounting_category', 'depreciation_creances', 'Dépréciation de créances', '6817', NULL, false),
  ('accounting_category', 'depreciation_immo', 'Dépréciation d''immobilisation', '6816', NULL, false),
  ('accounting_category', 'depreciation_participation', 'Dépréciation de participation', '6866', NULL, false),
  ('accounting_category', 'depreciation_stock_marchandises', 'Dépréciation stock marchandises', '6817', NULL, false),
  ('accounting_category', 'depreciation_stock_matieres', 'Dépréciation stock matières', '6817', NULL, false),
  ('accounting_category', 'depreciation_stocks', 'Dépréciation des stocks', '6817', NULL, false),
  ('accounting_category', 'provision_charges', 'Provision pour charges', '6815', NULL, false),
  ('accounting_category', 'provision_impots', 'Provision pour impôts', '6815', NULL, false),
  ('accounting_category', 'provision_litige', 'Provision pour litige', '6815', NULL, false),
  ('accounting_category', 'stock_marchandises', 'Stock de marchandises', '370', '370', false),
  ('accounting_category', 'stock_marchandises_init', 'Stock initial marchandises', '6037', NULL, false),
  ('accounting_category', 'stock_matieres_init', 'Stock initial matières', '6031', NULL, false),
  ('accounting_category', 'stock_matieres_premieres', 'Stock de matières premières', '310', '310', false),
  ('accounting_category', 'immo_actions_propres', 'Actions propres immobilisées', '277', '277', false),
  ('accounting_category', 'immo_versement_titre_non_libere', 'Versement sur titre non libéré', '279', '279', false),
  ('type_od', 'amortissement', 'Dotation aux amortissements', '6811', NULL, false),
  ('type_od', 'provision', 'Provision', '6815', '151', false),
  ('type_od', 'charge_a_payer', 'Charge à payer', NULL, '408', false),
  ('type_od', 'produit_a_recevoir', 'Produit à recevoir', '418', NULL, false),
  ('type_od', 'charge_constatee_avance', 'Charge constatée d''avance', '486', NULL, false),
  ('type_od', 'produit_constate_avance', 'Produit constaté d''avance', NULL, '487', false),
  ('type_od', 'variation_stock', 'Variation de stock', '370', '6037', false),
  ('type_od', 'paie', 'Écriture de paie', '641', '421', false),
  ('type_od', 'impot_societes', 'Impôt sur les sociétés', '695', '444', false),
  ('type_od', 'tva_liquidation', 'Liquidation de TVA', '44571', '44551', false),
  ('type_od', 'affectation_resultat', 'Affectation du résultat', '120', '110', false),
  ('type_od', 'dividendes', 'Distribution de dividendes', '110', '457', false),
  ('type_od', 'apport_capital', 'Apport en capital', '4561', '101', false),
  ('type_od', 'compte_courant', 'Compte courant d''associé', NULL, '455', false),
  ('type_od', 'reclassement', 'Reclassement de compte', NULL, NULL, false),
  ('type_od', 'cloture_resultat', 'Clôture du résultat', NULL, NULL, false),
  ('type_od', 'ik_bareme', 'Indemnités kilométriques', '6251', '455', false),
  ('type_od', 'extourne', 'Extourne', NULL, NULL, false),
  ('type_od', 'autre', 'Autre', NULL, NULL, false);

INSERT INTO ref_fiscal_category (category_type, code, label) VALUES
  ('taux_tva', '20.00', '20 %'),
  ('taux_tva', '10.00', '10 %'),
  ('taux_tva', '5.50', '5,5 %'),
  ('taux_tva', '2.10', '2,1 %'),
  ('taux_tva', '8.50', '8,5 %'),
  ('taux_tva', '1.75', '1,75 %'),
  ('taux_tva', '1.05', '1,05 %'),
  ('taux_tva', '13.00', '13 %'),
  ('taux_tva', '0.90', '0,9 %'),
  ('taux_tva', '0.00', '0 %'),
  ('taux_imposition_pv', '0.00', '0 %'),
  ('taux_imposition_pv', '15.00', '15 %'),
  ('taux_imposition_pv', '19.00', '19 %'),
  ('type_operation_tva', 'export_hors_ue', 'Export hors UE'),
  ('type_operation_tva', 'livraison_intracom', 'Livraison intracommunautaire'),
  ('type_operation_tva', 'vad_autre_em', 'Vente à distance UE'),
  ('type_operation_tva', 'sous_traitance_btp', 'Sous-traitance BTP'),
  ('type_operation_tva', 'prestation_etranger', 'Prestation à l''étranger'),
  ('type_operation_tva', 'dechets_recuperation', 'Déchets et récupération'),
  ('type_operation_tva', 'transmission_universalite', 'Transmission d''universalité'),
  ('type_operation_tva', 'franchise', 'Franchise en base'),
  ('type_operation_tva', 'autres_non_imposables', 'Autres opérations non imposables'),
  ('type_operation_tva', 'acquisition_intracom', 'Acquisition intracommunautaire'),
  ('type_operation_tva', 'acquisition_intracom_exoneree', 'Acquisition intracommunautaire exonérée'),
  ('type_operation_tva', 'services_non_etabli_283_2', 'Services d''un assujetti non établi (art. 283-2)'),
  ('type_operation_tva', 'assujetti_non_etabli', 'Assujetti non établi'),
  ('type_operation_tva', 'autoliquidation_283_1', 'Autoliquidation (art. 283-1)'),
  ('type_operation_tva', 'autoliquidation_283_2', 'Autoliquidation (art. 283-2)'),
  ('type_operation_tva', 'lasm_immo', 'LASM immobilisation'),
  ('type_operation_tva', 'lasm_stock', 'LASM stock'),
  ('type_operation_tva', 'lasm_services', 'LASM services'),
  ('type_operation_tva', 'importation', 'Importation'),
  ('type_operation_tva', 'importation_suspensif', 'Importation sous régime suspensif'),
  ('type_operation_tva', 'sortie_regime_suspensif', 'Sortie de régime suspensif'),
  ('type_operation_tva', 'monaco', 'Monaco'),
  ('type_operation_tva', 'retenue_auteur', 'Retenue auteur'),
  ('type_operation_tva', 'telecom_autoliq', 'Télécom autoliquidation'),
  ('type_operation_tva', 'quotas_ges', 'Quotas GES'),
  ('type_operation_tva', 'mac_petrole', 'MAC pétrole'),
  ('type_operation_tva', 'energie_non_imposable', 'Énergie non imposable'),
  ('type_energie', 'electricite', 'Électricité'),
  ('type_energie', 'gaz', 'Gaz'),
  ('type_energie', 'charbon', 'Charbon'),
  ('type_energie', 'chaleur', 'Chaleur'),
  ('type_energie', 'froid', 'Froid'),
  ('statut_accise', 'credit_impute', 'Crédit imputé'),
  ('statut_accise', 'reliquat', 'Reliquat'),
  ('statut_accise', 'due', 'Dû'),
  ('type_regul_tva', 'reverser', 'TVA à reverser'),
  ('type_regul_tva', 'ajouter', 'TVA à ajouter'),
  ('type_regul_tva', 'imputer', 'TVA à imputer'),
  ('type_regul_tva', 'regularisation_collectee', 'Régularisation TVA collectée'),
  ('type_regul_tva', 'regularisation_non_taxee', 'Régularisation non taxée'),
  ('type_taxe', 'droits_audiovisuel_sport', 'Droits audiovisuels et sport'),
  ('type_taxe', 'ca_exploitants_agricoles', 'Chiffre d''affaires exploitants agricoles'),
  ('type_produit', 'petrole', 'Produits pétroliers'),
  ('type_produit', 'petrole_20', 'Produits pétroliers 20 %'),
  ('type_produit', 'petrole_13', 'Produits pétroliers 13 %'),
  ('zone_geo', 'france_continentale', 'France continentale'),
  ('zone_geo', 'corse', 'Corse'),
  ('zone_geo', 'dom', 'DOM'),
  ('type_ecart_reevaluation', 'incorpore_capital', 'Incorporé au capital'),
  ('type_ecart_reevaluation', 'reevaluation_1959', 'Réévaluation 1959'),
  ('type_ecart_reevaluation', 'reevaluation_libre', 'Réévaluation libre'),
  ('type_ecart_reevaluation', 'reevaluation_1976', 'Réévaluation 1976'),
  ('type_reserve_reglementee', 'fluctuation_cours', 'Fluctuation des cours'),
  ('type_reserve_reglementee', 'pv_long_terme', 'Plus-values long terme'),
  ('type_autres_reserves', 'oeuvres_artistes', 'OEuvres d''artistes'),
  ('type_cotisation', 'obligatoire_hors_csg', 'Obligatoire hors CSG/CRDS'),
  ('type_cotisation', 'obligatoire_complementaire', 'Complémentaire obligatoire'),
  ('type_cotisation', 'facultative', 'Facultative'),
  ('type_cotisation', 'madelin', 'Madelin'),
  ('type_cotisation', 'per', 'PER'),
  ('type_cotisation', 'total', 'Total'),
  ('type_amort_exceptionnel', 'pme_innovantes', 'PME innovantes'),
  ('type_amort_exceptionnel', 'constructions_25', 'Constructions 25 %');

INSERT INTO ref_fiscal_form
  (code, label, form_type, frequency, cerfa, regime, prep_offset_days, is_active, metadata) VALUES
  ('CA3', 'Taxe sur la valeur ajoutée et taxes assimilées', 'TVA', 'Mensuelle ou trimestrielle',
    '3310-CA3', NULL, 1, false, '{"display_order": 10}'),
  ('CA12', 'Taxe sur la valeur ajoutée : régime simplifié d’imposition', 'TVA', 'Annuelle',
    '3517-S', NULL, 1, false, '{"display_order": 20}'),
  ('3514', 'Acompte de taxe sur la valeur ajoutée du régime simplifié', 'TVA', 'Semestrielle',
    '3514', NULL, 1, false, '{"display_order": 30}'),
  ('2571', 'Relevé d’acompte d’impôt sur les sociétés', 'IS', 'Trimestrielle',
    '2571-SD', NULL, -30, false, '{"display_order": 40}'),
  ('2572', 'Relevé de solde d’impôt sur les sociétés', 'IS', 'Annuelle',
    '2572-SD', NULL, 1, false, '{"display_order": 50}'),
  ('2065', 'Déclaration de résultat à l’impôt sur les sociétés', 'IS', 'Annuelle',
    '2065-SD', NULL, 1, false, '{"display_order": 60}'),
  ('2065BIS', 'Annexe à la déclaration de résultat', 'IS', 'Annuelle',
    '2065-BIS-SD', NULL, 1, false, '{"display_order": 70}'),
  ('LIASSE_RN', 'Liasse fiscale : régime réel normal', 'LIASSE', 'Annuelle',
    NULL, 'RN', 1, false, '{"display_order": 100, "members": ["2050", "2051", "2052", "2053",
      "2054", "2054BIS", "2055", "2056", "2057", "2058A", "2058B", "2058C", "2059A", "2059B",
      "2059C", "2059D", "2059E", "2059F", "2059G"]}'),
  ('LIASSE_RSI', 'Liasse fiscale : régime simplifié', 'LIASSE', 'Annuelle',
    NULL, 'RSI', 1, false, '{"display_order": 200, "members": ["2033A", "2033B", "2033C", "2033D",
      "2033E", "2033F", "2033G"]}'),
  ('DAS2', 'Déclaration des honoraires et commissions versés', 'FORMALITE', 'Annuelle',
    'DAS2', NULL, 1, false, '{"display_order": 300}'),
  ('DECLOYER', 'Déclaration des loyers des locaux professionnels', 'FORMALITE', 'Annuelle',
    'DECLOYER', NULL, 1, false, '{"display_order": 310}'),
  ('DEPOT_COMPTES', 'Dépôt des comptes annuels au greffe', 'FORMALITE', 'Annuelle',
    NULL, NULL, 1, false, '{"display_order": 320}'),
  ('REVENU_DIRIGEANT', 'Déclaration des revenus du dirigeant', 'FORMALITE', 'Annuelle',
    '2042', NULL, 1, false, '{"display_order": 330}');

INSERT INTO ref_fiscal_form
  (code, label, form_type, frequency, cerfa, regime, is_active, metadata)
SELECT code, label, 'LIASSE', 'Annuelle',
  regexp_replace(code, '^(\d+)(.*)$', CASE WHEN code ~ '\D' THEN '\1-\2-SD' ELSE '\1-SD' END),
  regime, false, jsonb_build_object('display_order', display_order)
FROM (VALUES
  ('2050', 'Bilan : actif', 'RN', 101),
  ('2051', 'Bilan : passif avant répartition', 'RN', 102),
  ('2052', 'Compte de résultat de l’exercice (en liste)', 'RN', 103),
  ('2053', 'Compte de résultat de l’exercice (suite)', 'RN', 104),
  ('2054', 'Immobilisations', 'RN', 105),
  ('2054BIS', 'Tableau des écarts de réévaluation sur immobilisations amortissables', 'RN', 106),
  ('2055', 'Amortissements', 'RN', 107),
  ('2056', 'Provisions inscrites au bilan', 'RN', 108),
  ('2057', 'État des échéances des créances et des dettes', 'RN', 109),
  ('2058A', 'Détermination du résultat fiscal', 'RN', 110),
  ('2058B', 'Déficits, indemnités pour congés à payer et provisions non déductibles', 'RN', 111),
  ('2058C', 'Tableau d’affectation du résultat et renseignements divers', 'RN', 112),
  ('2059A', 'Détermination des plus et moins-values', 'RN', 113),
  ('2059B', 'Affectation des plus-values à court terme et des plus-values de fusion', 'RN', 114),
  ('2059C', 'Suivi des moins-values à long terme', 'RN', 115),
  ('2059D', 'Réserve spéciale des plus-values à long terme', 'RN', 116),
  ('2059E', 'Détermination de la valeur ajoutée produite au cours de l’exercice', 'RN', 117),
  ('2059F', 'Composition du capital social', 'RN', 118),
  ('2059G', 'Filiales et participations', 'RN', 119),
  ('2033A', 'Bilan simplifié', 'RSI', 201),
  ('2033B', 'Compte de résultat simplifié de l’exercice', 'RSI', 202),
  ('2033C', 'Immobilisations, amortissements, plus-values et moins-values', 'RSI', 203),
  ('2033D', 'Relevé des provisions, amortissements dérogatoires et déficits reportables', 'RSI', 204),
  ('2033E', 'Détermination de la valeur ajoutée produite au cours de l’exercice', 'RSI', 205),
  ('2033F', 'Composition du capital social', 'RSI', 206),
  ('2033G', 'Filiales et participations', 'RSI', 207)
) AS member (code, label, regime, display_order);

INSERT INTO ref_fiscal_obligation_rule
  (id, form_code, is_optional, regime_imposition, regime_fiscal, assujetti_tva, periodicite_tva)
VALUES
  (1, 'CA3', false, NULL, NULL, true, 'MENSUEL'),
  (2, 'CA3', false, NULL, NULL, true, 'TRIMESTRIEL'),
  (3, 'CA12', false, NULL, NULL, true, 'SIMPLIFIE'),
  (4, '2571', false, '{IS}', NULL, NULL, NULL),
  (5, '2572', false, '{IS}', NULL, NULL, NULL),
  (6, '2065', false, '{IS}', NULL, NULL, NULL),
  (7, '2065BIS', true, '{IS}', NULL, NULL, NULL),
  (8, 'LIASSE_RN', false, NULL, '{RN}', NULL, NULL),
  (9, 'LIASSE_RSI', false, NULL, '{RSI}', NULL, NULL),
  (10, 'DAS2', false, NULL, NULL, NULL, NULL),
  (11, 'DECLOYER', false, NULL, NULL, NULL, NULL),
  (12, 'REVENU_DIRIGEANT', false, NULL, NULL, NULL, NULL),
  (13, 'DEPOT_COMPTES', false, '{IS}', NULL, NULL, NULL);

INSERT INTO ref_mileage_scale
  (valid_from, vehicle_type, cv_from, cv_to, km_from, km_to, rate, fixed_amount) VALUES
  ('2023-01-01', 'auto', 0, 3, 0, 5000, 0.529, 0),
  ('2023-01-01', 'auto', 0, 3, 5001, 20000, 0.316, 1065),
  ('2023-01-01', 'auto', 0, 3, 20001, NULL, 0.370, 0),
  ('2023-01-01', 'auto', 4, 4, 0, 5000, 0.606, 0),
  ('2023-01-01', 'auto', 4, 4, 5001, 20000, 0.340, 1330),
  ('2023-01-01', 'auto', 4, 4, 20001, NULL, 0.407, 0),
  ('2023-01-01', 'auto', 5, 5, 0, 5000, 0.636, 0),
  ('2023-01-01', 'auto', 5, 5, 5001, 20000, 0.357, 1395),
  ('2023-01-01', 'auto', 5, 5, 20001, NULL, 0.427, 0),
  ('2023-01-01', 'auto', 6, 6, 0, 5000, 0.665, 0),
  ('2023-01-01', 'auto', 6, 6, 5001, 20000, 0.374, 1457),
  ('2023-01-01', 'auto', 6, 6, 20001, NULL, 0.447, 0),
  ('2023-01-01', 'auto', 7, NULL, 0, 5000, 0.697, 0),
  ('2023-01-01', 'auto', 7, NULL, 5001, 20000, 0.394, 1515),
  ('2023-01-01', 'auto', 7, NULL, 20001, NULL, 0.470, 0),
  ('2023-01-01', 'moto', 0, 2, 0, 3000, 0.395, 0),
  ('2023-01-01', 'moto', 0, 2, 3001, 6000, 0.099, 891),
  ('2023-01-01', 'moto', 0, 2, 6001, NULL, 0.248, 0),
  ('2023-01-01', 'moto', 3, 5, 0, 3000, 0.468, 0),
  ('2023-01-01', 'moto', 3, 5, 3001, 6000, 0.082, 1158),
  ('2023-01-01', 'moto', 3, 5, 6001, NULL, 0.275, 0),
  ('2023-01-01', 'moto', 6, NULL, 0, 3000, 0.606, 0),
  ('2023-01-01', 'moto', 6, NULL, 3001, 6000, 0.079, 1583),
  ('2023-01-01', 'moto', 6, NULL, 6001, NULL, 0.343, 0),
  ('2023-01-01', 'cyclomoteur', 0, NULL, 0, 3000, 0.315, 0),
  ('2023-01-01', 'cyclomoteur', 0, NULL, 3001, 6000, 0.079, 711),
  ('2023-01-01', 'cyclomoteur', 0, NULL, 6001, NULL, 0.198, 0);

INSERT INTO qualification_rule
  (key, priority, title, description, default_rate, tva_deductible, vat_share,
    requires_validation, default_memo, conditions, source) VALUES
  ('amende', 110, 'Amendes et pénalités',
    'Les amendes ne sont jamais déductibles du résultat.', 0, false, 100, false, false,
    '[{"field": "expense_category", "op": "eq", "value": "amende"}]', 'factory'),
  ('repas_seul', 100, 'Repas du dirigeant seul',
    'Déductible entre la valeur d’un repas pris à domicile et le plafond de l’année.',
    100, true, 100, false, false,
    '[{"field": "expense_category", "op": "eq", "value": "restaurant_affaires"},
      {"field": "meal_details.meal_context", "op": "eq", "value": "seul"}]', 'factory'),
  ('carburant_tourisme', 90, 'Carburant d’un véhicule de tourisme',
    'La TVA du carburant est récupérable à 80 % pour un véhicule de tourisme.',
    100, true, 80, false, false,
    '[{"field": "expense_category", "op": "eq", "value": "carburant_vehicule"},
      {"field": "fuel_details.vehicle_type", "op": "eq", "value": "vp"}]', 'factory'),
  ('transport_personnes', 80, 'Transport de personnes',
    'La TVA des billets et des courses n’est pas récupérable.', 100, false, 100, false, false,
    '[{"field": "expense_category", "op": "eq", "value": "deplacements"},
      {"field": "transport_details.transport_type", "op": "any",
       "value": ["train", "avion", "taxi", "vtc"]}]', 'factory'),
  ('location_tourisme', 70, 'Location d’un véhicule de tourisme',
    'La TVA de la location d’un véhicule de tourisme n’est pas récupérable.',
    100, false, 100, false, false,
    '[{"field": "expense_category", "op": "eq", "value": "deplacements"},
      {"field": "transport_details.transport_type", "op": "eq", "value": "location"}]', 'factory'),
  ('credit_bail_tourisme', 65, 'Crédit-bail d’un véhicule de tourisme',
    'La TVA des loyers d’un véhicule de tourisme n’est pas récupérable.',
    100, false, 100, false, false,
    '[{"field": "expense_category", "op": "eq", "value": "credit_bail_vehicule"}]', 'factory'),
  ('hebergement', 60, 'Hébergement',
    'La TVA de l’hébergement du dirigeant et des salariés n’est pas récupérable.',
    100, false, 100, false, false,
    '[{"field": "expense_category", "op": "eq", "value": "hebergement"}]', 'factory'),
  ('cadeaux', 50, 'Cadeaux de plus de 73 €',
    'Au-delà de 73 € par bénéficiaire et par an, la TVA d’un cadeau n’est pas récupérable.',
    100, false, 100, false, false,
    '[{"field": "expense_category", "op": "eq", "value": "dons"},
      {"field": "montants.ttc", "op": "gt", "value": 73}]', 'factory'),
  ('bureau_domicile', 40, 'Bureau à domicile',
    'Seule la part du logement qui sert à l’activité est déductible.',
    20, false, 100, true, true,
    '[{"field": "expense_category", "op": "eq", "value": "loyer"},
      {"field": "rent_details.local_type", "op": "eq", "value": "domicile"}]', 'factory'),
  ('depense_mixte', 30, 'Téléphone et internet à usage mixte',
    'La facture est au nom du dirigeant : seule la part professionnelle est déductible.',
    50, true, 100, true, true,
    '[{"field": "expense_category", "op": "eq", "value": "telecom"},
      {"field": "addressed_to_manager", "op": "eq", "value": true}]', 'factory'),
  ('standard', 0, 'Dépense professionnelle',
    'La dépense est déductible en entier.', 100, true, 100, false, false, '[]', 'factory');

UPDATE qualification_rule
SET deduction_mode = 'bracket', bracket_floor = 5.45, bracket_ceiling = 21.10
WHERE key = 'repas_seul';

COMMIT;
