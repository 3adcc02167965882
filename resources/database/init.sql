-- Books of one company. Functions name their objects with "public.": backups are loaded with an
-- empty search path.
BEGIN;

CREATE FUNCTION new_id(prefix text) RETURNS text LANGUAGE sql VOLATILE
RETURN prefix || replace(gen_random_uuid()::text, '-', '');

-- Reference tables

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

-- Company and settings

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

-- Periods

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

-- Pieces and third parties

-- Stored files, and the data of pieces without one. A file that was cut is the parent of its parts.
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

-- "amount" is in euros, with VAT, and never below zero: the nature tells which way it counts.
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
CREATE INDEX ON document (nature);
CREATE INDEX ON document ((metadata ->> 'type_od'));
-- Few pieces have open questions, and every change counts them.
CREATE INDEX ON document (doc_date) WHERE blocking_reasons IS NOT NULL;

-- Entries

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
-- Gives the next number; imported entries may have numbers of another kind.
CREATE INDEX ON journal_entry_header (exercise_id, (ecriture_num::bigint))
  WHERE ecriture_num ~ '^[0-9]{1,15}$';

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

-- Entries that follow from another piece: corrections and reversals.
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

-- Lines of one third party that cover each other, under a code of their account.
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

-- Bank and reconciliation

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

-- Entries and movements name each other.
ALTER TABLE journal_entry_header
  ADD FOREIGN KEY (source_txn_id) REFERENCES bank_transaction DEFERRABLE INITIALLY DEFERRED;

-- What a movement was for. Payments in cash or by the manager have a group without movement.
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

-- Commitments and fixed assets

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

-- Obligations and declarations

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

-- History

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

-- An undo puts rows back in the order of their changes, which is not that of their references:
-- it checks them at its end.
DO $$
DECLARE
  reference record;
BEGIN
  FOR reference IN
    SELECT conrelid::regclass AS source, conname AS name FROM pg_constraint
    WHERE contype = 'f' AND connamespace = 'public'::regnamespace AND NOT condeferrable
  LOOP
    EXECUTE format('ALTER TABLE %s ALTER CONSTRAINT %I DEFERRABLE', reference.source, reference.name);
  END LOOP;
END $$;

-- Guards

CREATE FUNCTION guard_entry() RETURNS trigger LANGUAGE plpgsql AS $$
DECLARE
  exercise public.period;
BEGIN
  IF TG_OP <> 'INSERT' AND OLD.decision = 'APPROVED' THEN
    RAISE 'approved_entries_immutable : une écriture approuvée ne peut plus être modifiée.';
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
    RAISE 'L’exercice est clôturé : aucune écriture ne peut y être ajoutée.';
  END IF;
  RETURN NEW;
END $$;

CREATE TRIGGER guard_entry BEFORE INSERT OR UPDATE OR DELETE ON journal_entry_header
  FOR EACH ROW EXECUTE FUNCTION guard_entry();

CREATE FUNCTION guard_entry_line() RETURNS trigger LANGUAGE plpgsql AS $$
BEGIN
  IF EXISTS (SELECT FROM public.journal_entry_header
             WHERE decision = 'APPROVED' AND id IN (OLD.header_id, NEW.header_id)) THEN
    RAISE 'approved_entries_immutable : une écriture approuvée ne peut plus être modifiée.';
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
    WHERE h.id = to_jsonb(coalesce(NEW, OLD)) ->> TG_ARGV[0]
    GROUP BY h.id
  LOOP
    IF entry.lines < 2 THEN
      RAISE 'L’écriture « % » doit avoir au moins deux lignes.', entry.label;
    END IF;
    IF entry.debit <> entry.credit OR entry.debit <> entry.total_debit THEN
      RAISE 'L’écriture « % » n’est pas équilibrée : débit %, crédit %, total annoncé %.',
        entry.label, entry.debit, entry.credit, entry.total_debit;
    END IF;
  END LOOP;
  RETURN NULL;
END $$;

-- At the end of the transaction: an entry is written line by line.
CREATE CONSTRAINT TRIGGER guard_entry_balance AFTER INSERT OR UPDATE ON journal_entry_header
  DEFERRABLE INITIALLY DEFERRED FOR EACH ROW EXECUTE FUNCTION guard_entry_balance('id');
CREATE CONSTRAINT TRIGGER guard_entry_balance AFTER INSERT OR UPDATE OR DELETE ON journal_entry_line
  DEFERRABLE INITIALLY DEFERRED FOR EACH ROW EXECUTE FUNCTION guard_entry_balance('header_id');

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

-- Functions

CREATE FUNCTION compute_due_date(form_code text, period_id text) RETURNS date
LANGUAGE sql STABLE AS $$
  SELECT CASE
    WHEN $1 = 'CA3' THEN date_trunc('month', end_date) + interval '1 month 20 days'
    WHEN $1 IN ('CA12', 'LIASSE_RN', 'LIASSE_RSI', '2065', '2065BIS', 'DAS2', 'DECLOYER') THEN
      CASE WHEN calendar_year THEN
        -- Second working day after 1 May.
        (SELECT day FROM generate_series(next_may + 1, next_may + 5, interval '1 day') AS day
         WHERE extract(isodow FROM day) < 6 ORDER BY day OFFSET 1 LIMIT 1)
      ELSE end_date + 1 + interval '3 months' - interval '1 day' END
    WHEN $1 = '2571' THEN date_trunc('quarter', end_date) + interval '2 months 14 days'
    WHEN $1 = '2572' THEN
      CASE WHEN calendar_year THEN next_may + interval '14 days'
      ELSE date_trunc('month', end_date) + interval '4 months 14 days' END
    WHEN $1 = 'DEPOT_COMPTES' THEN end_date + 1 + interval '7 months' - interval '1 day'
    WHEN $1 = 'REVENU_DIRIGEANT' THEN next_may + interval '30 days'
  END::date
  FROM (
    SELECT end_date, to_char(end_date, 'MM-DD') = '12-31' AS calendar_year,
      make_date(extract(year FROM end_date)::integer + 1, 5, 1) AS next_may
    FROM public.period WHERE id = $2
  ) AS period
$$;

-- What was earned, spent and written off up to this day stands in the opening balances.
CREATE FUNCTION books_begin() RETURNS date LANGUAGE sql STABLE AS $$
  SELECT greatest('-infinity',
    (SELECT max(doc_date) FROM public.document
     WHERE nature = 'OPENING_BALANCES' AND stage NOT IN ('draft', 'rejected', 'reversed', 'cancelled')),
    (SELECT min(start_date) FROM public.period WHERE type = 'EXERCICE' AND NOT managed_externally))
$$;

-- Approved lines that count for the forms of a period, with what each adds to the movement of the
-- period and to the balance at its end, debit positive. Left out: the entry that closes the
-- result, else every income statement would read zero, and for the VAT accounts of a period the
-- entries that settle VAT and the balances brought forward.
CREATE FUNCTION form_lines(period_id text)
RETURNS TABLE (account_code text, movement numeric, balance numeric, fiscal_metadata jsonb)
LANGUAGE sql STABLE AS $$
  SELECT l.account_code,
    CASE
      WHEN h.entry_date < p.start_date THEN 0
      WHEN l.account_code LIKE '445%' AND (
        h.journal_code = 'AN' OR d.nature = 'OPENING_BALANCES' OR EXISTS (
          SELECT FROM public.journal_entry_line settled
          WHERE settled.header_id = h.id AND settled.account_code ~ '^(44551|44567)')
      ) THEN 0
      ELSE l.debit - l.credit
    END,
    l.debit - l.credit, l.fiscal_metadata
  FROM public.period p
  LEFT JOIN public.period exercise ON exercise.type = 'EXERCICE'
    AND p.end_date BETWEEN exercise.start_date AND exercise.end_date
  JOIN public.journal_entry_header h ON h.decision = 'APPROVED'
    AND h.entry_date BETWEEN least(exercise.start_date, p.start_date) AND p.end_date
  JOIN public.journal_entry_line l ON l.header_id = h.id
  LEFT JOIN public.document d ON d.id = h.source_doc_id
  WHERE p.id = $1 AND d.metadata ->> 'type_od' IS DISTINCT FROM 'cloture_resultat'
$$;

-- Values of a form's cells as the books stand, in whole euros. "rule" of a cell, by "kind":
--   accounts  balance of the accounts with these "prefixes", without "except", on "side" D or C;
--             "basis" period (movements) or closing; "positive_only": accounts on that side only
--   vat       "measure" base or tax of the lines on collected VAT (or on "prefixes") whose
--             fiscal_metadata has this "rate" and "zone", one of the "operations" ('' = no special
--             one) and none of "except"
--   cells     sum of "terms" {ref, sign, form, regime}, kept between "min" and "max" (for 12 months)
--   rate      "percent" of the cell "ref"; nothing unless that cell is above "above"
--   previous  the cell "ref" of the last declaration submitted for an earlier period
--   input     given by the user; such a value also replaces what any other rule would give
CREATE FUNCTION form_cell_values(period_id text, form_code text)
RETURNS TABLE (cell_ref text, amount numeric, text_value text)
LANGUAGE plpgsql STABLE AS $$
#variable_conflict use_column
DECLARE
  target public.period;
  exercise_id text;
  regime text := coalesce((SELECT regime_fiscal FROM public.fiscal_settings), 'RSI');
  years numeric;
  known jsonb;
  others jsonb := '{}';
  cell record;
  term jsonb;
  source text;
  value numeric;
BEGIN
  SELECT * INTO target FROM public.period WHERE id = $1;
  years := (
    SELECT extract(year FROM span) + extract(month FROM span) / 12 + extract(day FROM span) / 360
    FROM age(target.end_date + 1, target.start_date) AS span);
  exercise_id := (SELECT id FROM public.period WHERE type = 'EXERCICE'
    AND target.end_date BETWEEN start_date AND end_date);

  WITH line AS MATERIALIZED (
    SELECT * FROM public.form_lines($1)
  ),
  account AS MATERIALIZED (
    SELECT account_code, sum(movement) AS movement, sum(balance) AS balance
    FROM line GROUP BY account_code
  ),
  vat AS MATERIALIZED (
    SELECT account_code, -movement AS tax, rate, zone,
      coalesce(fiscal_metadata ->> 'type_operation_tva', '') AS operation,
      coalesce(
        sign(-movement) * abs((fiscal_metadata ->> 'base_ht')::numeric),
        CASE WHEN account_code LIKE '445%' THEN -movement * 100 / nullif(rate, 0) END,
        -movement) AS base
    FROM line, LATERAL (SELECT
      -- Entries of other programs bear no rate: the normal one is the rule.
      coalesce((fiscal_metadata ->> 'taux_tva')::numeric, 20) AS rate,
      coalesce(fiscal_metadata ->> 'zone_geo', (SELECT zone_geo FROM public.fiscal_settings),
        'france_continentale') AS zone
    ) AS fact
    WHERE movement <> 0 AND account_code !~ '^44578'
      AND (account_code ~ '^445[27]'
        OR fiscal_metadata ?| '{taux_tva,base_ht,type_operation_tva}')
  ),
  ruled AS (
    SELECT cell_ref, rule,
      ARRAY(SELECT jsonb_array_elements_text(rule -> 'prefixes') || '%') AS prefixes,
      ARRAY(SELECT jsonb_array_elements_text(rule -> 'except')) AS except_values
    FROM public.ref_fiscal_form_cell
    WHERE form_code = $2 AND rule ->> 'kind' IN ('accounts', 'vat')
  ),
  computed AS (
    SELECT cell_ref, (
      SELECT sum(on_side) FROM (
        SELECT CASE rule ->> 'basis' WHEN 'closing' THEN balance ELSE movement END
          * CASE rule ->> 'side' WHEN 'C' THEN -1 ELSE 1 END AS on_side
        FROM account
        WHERE account_code LIKE ANY (prefixes)
          AND NOT account_code LIKE ANY (SELECT unnest(except_values) || '%')
      ) AS counted
      WHERE on_side > 0 OR NOT coalesce((rule -> 'positive_only')::boolean, false)
    ) AS amount
    FROM ruled WHERE rule ->> 'kind' = 'accounts'
    UNION ALL
    SELECT cell_ref, (
      SELECT sum(CASE rule ->> 'measure' WHEN 'tax' THEN tax ELSE base END)
      FROM vat
      WHERE account_code LIKE ANY (
          CASE WHEN prefixes = '{}' THEN '{4452%,4457%}' ELSE prefixes END)
        AND (rule -> 'rate' IS NULL OR rate = (rule ->> 'rate')::numeric)
        AND (rule -> 'zone' IS NULL OR zone = rule ->> 'zone')
        AND (rule -> 'operations' IS NULL OR rule -> 'operations' ? operation)
        AND NOT operation = ANY (except_values)
    )
    FROM ruled WHERE rule ->> 'kind' = 'vat'
  )
  SELECT coalesce(jsonb_object_agg(cell_ref, round(coalesce(amount, 0))), '{}')
  INTO known FROM computed;

  FOR cell IN
    SELECT c.cell_ref, c.rule, c.rule ->> 'kind' AS kind, i.amount, i.text_value,
      c.cross_refs ->> 'value_unit' = 'percent' AS is_percent
    FROM public.ref_fiscal_form_cell c
    LEFT JOIN public.fiscal_input i
      ON i.period_id = $1 AND i.form_code = c.form_code AND i.cell_ref = c.cell_ref
    WHERE c.form_code = $2 AND (c.rule IS NOT NULL OR i.cell_ref IS NOT NULL)
    ORDER BY c.calc_order NULLS FIRST, c.display_order
  LOOP
    value := (known ->> cell.cell_ref)::numeric;
    IF cell.amount IS NOT NULL THEN
      value := CASE WHEN cell.is_percent THEN cell.amount ELSE round(cell.amount) END;
    ELSIF cell.kind = 'cells' THEN
      value := 0;
      FOR term IN SELECT jsonb_array_elements(cell.rule -> 'terms') LOOP
        CONTINUE WHEN term ->> 'regime' <> regime;
        source := term ->> 'form';
        IF source IS NOT NULL AND NOT others ? source THEN
          -- Other forms are those of the annual return, which belongs to the exercise.
          others := others || jsonb_build_object(source, (
            SELECT jsonb_object_agg(other.cell_ref, other.amount)
            FROM public.form_cell_values(exercise_id, source) AS other));
        END IF;
        value := value + coalesce((term -> 'sign')::integer, 1) * coalesce(
          (CASE WHEN source IS NULL THEN known ELSE others -> source END
            ->> (term ->> 'ref'))::numeric, 0);
      END LOOP;
      value := least(greatest(value, (cell.rule -> 'min')::numeric),
        round((cell.rule -> 'max')::numeric * years));
    ELSIF cell.kind = 'rate' THEN
      value := coalesce((known ->> (cell.rule ->> 'ref'))::numeric, 0);
      value := CASE WHEN value > coalesce((cell.rule -> 'above')::numeric, value - 1)
        THEN round(value * (cell.rule -> 'percent')::numeric / 100) ELSE 0 END;
    ELSIF cell.kind = 'previous' THEN
      source := coalesce(cell.rule ->> 'form', $2);
      value := (
        SELECT (d.payload_json -> source -> (cell.rule ->> 'ref') ->> 'amount')::numeric
        FROM public.fiscal_declaration d JOIN public.period p ON p.id = d.period_id
        WHERE d.payload_json ? source AND d.state IN ('SUBMITTED', 'RECTIFIED')
          AND p.end_date < target.end_date
        ORDER BY p.end_date DESC, d.submitted_at DESC LIMIT 1);
    END IF;
    known := known || jsonb_build_object(cell.cell_ref, value);
    RETURN QUERY SELECT cell.cell_ref, value, cell.text_value;
  END LOOP;
END $$;

CREATE FUNCTION form_payable_amount(period_id text, form_code text) RETURNS numeric
LANGUAGE sql STABLE AS $$
  SELECT cell.amount
  FROM public.ref_fiscal_form form, public.form_cell_values($1, form.code) AS cell
  WHERE form.code = $2 AND cell.cell_ref = form.payable_cell
$$;

-- Views

CREATE VIEW v_document_list AS
SELECT d.id, d.doc_date, d.due_date, d.nature, d.stage,
  CASE
    WHEN d.stage IN ('draft', 'rejected', 'reversed', 'cancelled') THEN d.stage
    WHEN open.sections && '{annotation,tiers}' THEN 'extraction'
    WHEN open.sections && '{commitment,qualification,immobilisation}' THEN 'qualification'
    WHEN 'reconciliation' = ANY (open.sections) THEN 'reconciliation'
    WHEN 'accounting' = ANY (open.sections) THEN 'accounting'
    ELSE d.stage
  END AS effective_stage,
  d.metadata ->> 'invoice_number' AS invoice_number,
  d.amount, d.third_party_id, tp.name AS third_party_name,
  category.label AS accounting_category_label,
  d.blocking_reasons, open.labels AS blocking_reasons_label,
  sf.storage_url, sf.filename, d.created_at
FROM document d
LEFT JOIN source_file sf ON sf.id = d.source_file_id
LEFT JOIN third_party tp ON tp.id = d.third_party_id
LEFT JOIN ref_fiscal_category category ON category.category_type = 'accounting_category'
  AND category.code = d.metadata ->> 'accounting_category'
LEFT JOIN LATERAL (
  SELECT array_agg(reason ->> 'section') AS sections,
    string_agg(reason ->> 'description', ', ' ORDER BY place) AS labels
  FROM jsonb_array_elements(d.blocking_reasons) WITH ORDINALITY AS reasons (reason, place)
) open ON d.blocking_reasons IS NOT NULL;

-- What is left to pay of a piece; below zero for credit notes.
CREATE VIEW v_open_doc_balance AS
SELECT d.id,
  (d.amount - coalesce(settled.amount, 0))
    * CASE WHEN d.nature LIKE 'AVOIR_%' THEN -1 ELSE 1 END AS open_balance_eur
FROM document d
LEFT JOIN (
  SELECT doc_id, sum(abs(amount)) AS amount
  FROM reconciliation_item
  WHERE role IN ('PAYMENT', 'CREDIT_NOTE', 'ADVANCE', 'MAIN')
  GROUP BY doc_id
) settled ON settled.doc_id = d.id
WHERE d.stage NOT IN ('draft', 'rejected', 'reversed', 'cancelled')
  AND (d.nature IN ('FACTURE_FOURNISSEUR', 'FACTURE_CLIENT', 'AVOIR_FOURNISSEUR', 'AVOIR_CLIENT',
      'ACOMPTE_FOURNISSEUR', 'ACOMPTE_CLIENT', 'FRAIS', 'BULLETIN_PAIE', 'AVIS_FISCAL')
    OR d.nature = 'OD' AND d.metadata ->> 'type_od' = 'ik_bareme');

-- Invoices, and what third parties owed when the books began.
CREATE VIEW v_open_invoices AS
WITH position AS (
  SELECT d.id,
    CASE WHEN d.nature LIKE '%_CLIENT' THEN 'CLIENT' ELSE 'FOURNISSEUR' END AS direction,
    tp.name AS third_party_name, d.nature, d.doc_date, d.due_date, d.amount,
    balance.open_balance_eur AS open_balance, sf.storage_url,
    CASE
      WHEN (sf.storage_url LIKE 'internal://fec/%' OR sf.metadata ->> 'fec_import' = 'true')
        AND left(replace(tp.registration_number, ' ', ''), 9) = (SELECT siren FROM company)
        THEN 'FEC_INTERNE'
      WHEN sf.storage_url LIKE 'internal://fec/%' THEN 'FEC_SANS_PIECE'
      WHEN EXISTS (
        SELECT FROM jsonb_array_elements(d.blocking_reasons) AS reason
        WHERE reason ->> 'section' IN ('annotation', 'tiers', 'qualification')
      ) THEN 'PIECE_A_DECIDER'
      ELSE 'PIECE'
    END AS source_origin
  FROM v_open_doc_balance balance
  JOIN document d ON d.id = balance.id
  LEFT JOIN source_file sf ON sf.id = d.source_file_id
  LEFT JOIN third_party tp ON tp.id = d.third_party_id
  WHERE d.nature IN ('FACTURE_CLIENT', 'FACTURE_FOURNISSEUR', 'ACOMPTE_CLIENT',
    'ACOMPTE_FOURNISSEUR')
  UNION ALL
  SELECT id, direction, third_party_name, nature, doc_date, due_date, amount,
    amount - sign(amount) * lettered AS open_balance, storage_url, 'A_NOUVEAU' AS source_origin
  FROM (
    SELECT d.id, CASE WHEN l.account_code LIKE '41%' THEN 'CLIENT' ELSE 'FOURNISSEUR' END,
      coalesce(tp.name, nullif(l.label, '')), d.nature, coalesce(d.doc_date, h.entry_date),
      d.due_date,
      CASE WHEN l.account_code LIKE '41%' THEN l.debit - l.credit ELSE l.credit - l.debit END,
      coalesce((SELECT sum(amount) FROM lettering_item WHERE entry_line_id = l.id), 0),
      sf.storage_url
    FROM document d
    JOIN journal_entry_header h ON h.source_doc_id = d.id AND h.decision <> 'REJECTED'
    JOIN journal_entry_line l ON l.header_id = h.id AND l.account_code ~ '^4[01]'
    LEFT JOIN source_file sf ON sf.id = d.source_file_id
    LEFT JOIN third_party tp ON tp.id = l.third_party_id
    WHERE d.nature = 'OPENING_BALANCES'
      AND d.stage NOT IN ('draft', 'rejected', 'reversed', 'cancelled')
  ) AS opening (id, direction, third_party_name, nature, doc_date, due_date, amount, lettered,
      storage_url)
  WHERE abs(amount) - lettered > 0.01
),
due AS (
  SELECT id, direction, third_party_name, nature, doc_date,
    coalesce(due_date, doc_date + 30) AS due_date,
    amount, amount - open_balance AS total_paid, open_balance,
    CASE
      -- A credit brought forward is open too, below zero.
      WHEN open_balance * coalesce(nullif(sign(amount), 0), 1) <= 0.01 THEN 'paid'
      WHEN amount <> open_balance THEN 'partial'
      ELSE 'unpaid'
    END AS payment_status,
    storage_url, source_origin
  FROM position
),
late AS (
  SELECT *, CASE WHEN payment_status = 'paid' OR due_date IS NULL THEN 0
    ELSE greatest(current_date - due_date, 0) END AS days_overdue
  FROM due
)
SELECT id, direction, third_party_name, nature, doc_date, due_date, amount, total_paid,
  open_balance, payment_status, days_overdue,
  CASE
    WHEN days_overdue = 0 THEN 'not_due'
    WHEN days_overdue <= 30 THEN '1-30j'
    WHEN days_overdue <= 60 THEN '31-60j'
    WHEN days_overdue <= 90 THEN '61-90j'
    ELSE '90j+'
  END AS due_bucket,
  CASE
    WHEN days_overdue = 0 THEN 'none'
    WHEN days_overdue <= 7 THEN 'watch'
    WHEN days_overdue <= 30 THEN 'low'
    WHEN days_overdue <= 60 THEN 'medium'
    ELSE 'high'
  END AS relance_priority,
  source_origin, storage_url
FROM late;

CREATE VIEW v_tiers_summary AS
SELECT tp.id, tp.name, tp.role, tp.registration_number, tp.vat_number, tp.country_code,
  tp.address, tp.email, tp.phone,
  CASE
    WHEN pieces.sales > 0 AND pieces.purchases > 0 THEN 'BOTH'
    WHEN pieces.sales > 0 THEN 'CLIENT'
    WHEN pieces.purchases > 0 THEN 'SUPPLIER'
  END AS observed_role,
  coalesce(pieces.doc_count, 0)::integer AS doc_count,
  coalesce(pieces.ca_client, 0) AS ca_client,
  coalesce(pieces.achats_fournisseur, 0) AS achats_fournisseur,
  coalesce(pieces.open_balance, 0) AS open_balance,
  pieces.last_document_date,
  pieces.avg_payment_delay_days,
  CASE
    WHEN pieces.is_late THEN 'at_risk'
    WHEN pieces.last_document_date >= current_date - interval '12 months' THEN 'active'
    ELSE 'inactive'
  END AS activity_status
FROM third_party tp
LEFT JOIN (
  SELECT d.third_party_id,
    count(*) AS doc_count,
    count(*) FILTER (WHERE d.nature LIKE '%_CLIENT') AS sales,
    count(*) FILTER (WHERE d.nature LIKE '%_FOURNISSEUR' OR d.nature = 'FRAIS') AS purchases,
    sum(CASE d.nature WHEN 'FACTURE_CLIENT' THEN d.amount WHEN 'AVOIR_CLIENT' THEN -d.amount END)
      AS ca_client,
    sum(CASE d.nature WHEN 'FACTURE_FOURNISSEUR' THEN d.amount
      WHEN 'AVOIR_FOURNISSEUR' THEN -d.amount END) AS achats_fournisseur,
    sum(balance.open_balance_eur) AS open_balance,
    max(d.doc_date) AS last_document_date,
    round(avg(settled.day - d.doc_date), 1) AS avg_payment_delay_days,
    bool_or(d.nature ~ '^(FACTURE|ACOMPTE)_' AND balance.open_balance_eur > 0.01
      AND coalesce(d.due_date, d.doc_date + 30) < current_date - 60) AS is_late
  FROM document d
  LEFT JOIN v_open_doc_balance balance ON balance.id = d.id
  LEFT JOIN (
    SELECT i.doc_id, max(coalesce(t.value_date, t.operation_date, g.created_at::date)) AS day
    FROM reconciliation_item i
    JOIN reconciliation_group g ON g.id = i.group_id
    LEFT JOIN bank_transaction t ON t.id = g.txn_id
    GROUP BY i.doc_id
  ) settled ON settled.doc_id = d.id AND abs(balance.open_balance_eur) <= 0.01
  WHERE d.stage NOT IN ('draft', 'rejected', 'reversed', 'cancelled')
  GROUP BY d.third_party_id
) pieces ON pieces.third_party_id = tp.id;

-- A movement has a row for each piece or category that it was for.
CREATE VIEW v_transaction_list AS
SELECT t.id, t.value_date, t.label, t.reference, t.amount,
  t.bank_account_id, ba.label AS bank_label,
  CASE WHEN g.id IS NULL THEN 'unreconciled' ELSE 'reconciled' END AS reconciliation_status,
  CASE WHEN t.header_id IS NULL THEN 'unposted' ELSE 'posted' END AS accounting_status,
  g.id AS group_id, i.role AS recon_role, i.doc_id,
  d.nature AS doc_nature, d.doc_date, d.amount AS doc_amount, tp.name AS third_party_name,
  sf.storage_url AS doc_storage_url
FROM bank_transaction t
LEFT JOIN bank_account ba ON ba.id = t.bank_account_id
LEFT JOIN reconciliation_group g ON g.txn_id = t.id
LEFT JOIN reconciliation_item i ON i.group_id = g.id
LEFT JOIN document d ON d.id = i.doc_id
LEFT JOIN third_party tp ON tp.id = d.third_party_id
LEFT JOIN source_file sf ON sf.id = d.source_file_id;

CREATE VIEW v_ecritures AS
SELECT l.id AS line_id, l.header_id, h.journal_code, h.entry_date, h.decision, h.source_doc_id,
  l.account_code, a.label AS account_label, l.label, l.debit, l.credit, l.third_party_id
FROM journal_entry_line l
JOIN journal_entry_header h ON h.id = l.header_id
JOIN ref_account a ON a.code = l.account_code;

-- Lines as the legal export shows them.
CREATE VIEW v_ecritures_normalisees AS
SELECT l.header_id, l.id AS line_id, l.line_no, h.ecriture_num, h.entry_date, h.journal_code,
  CASE WHEN l.account_code LIKE '512%' THEN coalesce(ba.fec_account, l.account_code)
    ELSE l.account_code END AS account_code,
  a.label AS account_label,
  l.third_party_id, tp.name AS third_party_name,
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
LEFT JOIN document d ON d.id = h.source_doc_id
LEFT JOIN (
  SELECT DISTINCT ON (i.entry_line_id) i.entry_line_id, g.code, g.lettered_at
  FROM lettering_item i JOIN lettering_group g ON g.id = i.group_id
  ORDER BY i.entry_line_id, g.lettered_at DESC, i.id DESC
) lettering ON lettering.entry_line_id = l.id;

CREATE VIEW v_lettering_summary AS
SELECT l.account_code, a.label AS account_label,
  count(*)::integer AS total_lines,
  count(*) FILTER (WHERE lettered.amount >= l.debit + l.credit)::integer AS lettered_lines,
  count(*) FILTER (WHERE lettered.amount < l.debit + l.credit)::integer AS partial_lines,
  count(*) FILTER (WHERE lettered.amount IS NULL)::integer AS unlettered_lines,
  sum(greatest(l.debit - coalesce(lettered.amount, 0), 0)) AS unlettered_debit,
  sum(greatest(l.credit - coalesce(lettered.amount, 0), 0)) AS unlettered_credit
FROM journal_entry_line l
JOIN journal_entry_header h ON h.id = l.header_id AND h.decision = 'APPROVED'
JOIN ref_account a ON a.code = l.account_code
LEFT JOIN (
  SELECT entry_line_id, sum(amount) AS amount FROM lettering_item GROUP BY entry_line_id
) lettered ON lettered.entry_line_id = l.id
WHERE l.account_code ~ '^(40|41|42|455|467)'
  -- Balances handed on to the next exercise repeat lines that are lettered where they stand.
  AND (h.journal_code <> 'AN' OR h.source_doc_id IS NOT NULL)
GROUP BY l.account_code, a.label;

CREATE VIEW v_commitment_summary AS
SELECT c.id, c.type, c.label, c.third_party_id, tp.name AS third_party_name, c.source_doc_id,
  c.start_date, c.end_date, c.total_amount, c.period_amount, c.frequency, c.status,
  coalesce(plan.echeances, '[]') AS echeances,
  coalesce(plan.total_paid, 0) AS total_paid,
  coalesce(plan.total_remaining, 0) AS total_remaining,
  coalesce(plan.overdue_amount, 0) AS overdue_amount,
  coalesce(plan.due_30d_amount, 0) AS due_30d_amount,
  coalesce(plan.current_month_cash_impact, 0) AS current_month_cash_impact,
  plan.next_due_date
FROM commitment c
LEFT JOIN third_party tp ON tp.id = c.third_party_id
LEFT JOIN LATERAL (
  SELECT
    jsonb_agg(jsonb_build_object('due_date', due_date, 'amount', amount, 'paid_at', paid_at)
      ORDER BY due_date, id) AS echeances,
    sum(amount) FILTER (WHERE paid_at IS NOT NULL) AS total_paid,
    sum(amount) FILTER (WHERE is_due) AS total_remaining,
    sum(amount) FILTER (WHERE is_due AND due_date < current_date) AS overdue_amount,
    sum(amount) FILTER (WHERE is_due AND due_date BETWEEN current_date AND current_date + 30)
      AS due_30d_amount,
    sum(amount) FILTER (
      WHERE is_due AND date_trunc('month', due_date) = date_trunc('month', current_date)
    ) AS current_month_cash_impact,
    min(due_date) FILTER (WHERE is_due AND due_date >= current_date) AS next_due_date
  FROM (
    SELECT *, paid_at IS NULL AND c.status = 'ACTIVE' AS is_due
    FROM commitment_schedule WHERE commitment_id = c.id
  ) AS instalment
) plan ON true;

CREATE VIEW v_pending_schedules AS
SELECT s.due_date, c.id AS commitment_id, c.label AS commitment_label, c.type AS commitment_type,
  tp.name AS third_party_name, s.amount
FROM commitment_schedule s
JOIN commitment c ON c.id = s.commitment_id
LEFT JOIN third_party tp ON tp.id = c.third_party_id
WHERE s.paid_at IS NULL AND c.status = 'ACTIVE';

CREATE VIEW v_fixed_asset_summary AS
SELECT f.id, f.label, f.source_doc_id, f.account_code, a.label AS account_label,
  f.acquisition_date, f.acquisition_amount, f.residual_value, f.depreciation_method,
  f.useful_life_months, f.status, f.disposal_date, f.disposal_amount,
  plan.total_depreciation, plan.depreciation_unposted, plan.next_unposted_period_end,
  f.acquisition_amount - plan.total_depreciation AS net_book_value,
  plan.annual_depreciation_current_year, plan.annual_depreciation_posted,
  f.source_doc_id IS NULL AS missing_source_doc,
  plan.total_depreciation >= f.acquisition_amount - f.residual_value AS is_fully_depreciated
FROM fixed_asset f
JOIN ref_account a ON a.code = f.account_code
CROSS JOIN LATERAL (
  SELECT
    coalesce(sum(amount) FILTER (WHERE period_end <= current_date), 0) AS total_depreciation,
    coalesce(sum(amount) FILTER (WHERE period_end <= current_date AND to_post), 0)
      AS depreciation_unposted,
    min(period_end) FILTER (WHERE to_post) AS next_unposted_period_end,
    coalesce(sum(amount) FILTER (WHERE period_start <= current_date AND period_end >= current_date),
      0) AS annual_depreciation_current_year,
    coalesce(sum(amount) FILTER (
      WHERE period_start <= current_date AND period_end >= current_date
        AND posted_header_id IS NOT NULL), 0) AS annual_depreciation_posted
  FROM (
    SELECT *, posted_header_id IS NULL AND period_end > (SELECT books_begin()) AS to_post
    FROM depreciation_schedule WHERE fixed_asset_id = f.id
  ) AS part
) plan;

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

-- Reference data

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

-- Accounts of each category: for purchases and other outflows, then for sales and other inflows.
INSERT INTO ref_fiscal_category
  (category_type, code, label, account_code, counter_account_code)
SELECT 'accounting_category', * FROM (VALUES
  ('abonnement_logiciel', 'Abonnement logiciel (SaaS)', '651', NULL),
  ('achat_autres_approvisionnements', 'Autres approvisionnements', '602', NULL),
  ('achat_marchandises', 'Achats de marchandises', '607', NULL),
  ('achat_matieres_premieres', 'Achats de matières premières', '601', NULL),
  ('acompte_fournisseur', 'Acompte fournisseur', '4091', '4091'),
  ('assurance', 'Assurance', '616', NULL),
  ('carburant_vehicule', 'Carburant véhicule', '6061', NULL),
  ('charges_locatives', 'Charges locatives / copropriété', '614', NULL),
  ('cotisation_pro', 'Cotisation professionnelle', '6281', NULL),
  ('credit_bail_immobilier', 'Crédit-bail immobilier', '6125', NULL),
  ('credit_bail_vehicule', 'Crédit-bail / LOA véhicule', '6122', NULL),
  ('debours_client', 'Débours client', '467', '467'),
  ('deplacements', 'Déplacements', '6251', NULL),
  ('divers', 'Divers', '628', NULL),
  ('documentation', 'Documentation', '6181', NULL),
  ('dons', 'Dons', '6238', NULL),
  ('energie', 'Énergie (électricité, gaz)', '6061', NULL),
  ('entretien_reparation', 'Entretien et réparations', '615', NULL),
  ('formation', 'Formation', '6185', NULL),
  ('fournitures_consommables', 'Fournitures consommables (stockées)', '6022', NULL),
  ('fournitures_non_stockables', 'Fournitures non stockables', '6061', NULL),
  ('frais_acte_contentieux', 'Frais d''actes et contentieux', '6227', NULL),
  ('hebergement', 'Hébergement', '6256', NULL),
  ('honoraires', 'Honoraires', '6226', NULL),
  ('location_materiel', 'Location de matériel', '6135', NULL),
  ('loyer', 'Loyer', '6132', NULL),
  ('marchandise_revente', 'Marchandises destinées à la revente', '607', NULL),
  ('petit_materiel', 'Petit matériel', '6063', NULL),
  ('postaux', 'Frais postaux', '626', NULL),
  ('publicite', 'Publicité', '623', NULL),
  ('receptions', 'Réceptions', '6257', NULL),
  ('redevances', 'Redevances', '651', '751'),
  ('restaurant_affaires', 'Restaurant (dirigeant seul)', '6256', NULL),
  ('services_informatiques', 'Services informatiques', '6156', NULL),
  ('sous_traitance', 'Sous-traitance', '611', NULL),
  ('telecom', 'Télécommunications', '626', NULL),
  ('etudes_prestations', 'Études et prestations', '604', '705'),
  ('prestation_services', 'Prestation de services', '604', '706'),
  ('retrocession', 'Rétrocession d''honoraires', '6226', NULL),
  ('travaux', 'Travaux', '605', '704'),
  ('vente_marchandises', 'Ventes de marchandises', NULL, '707'),
  ('vente_produits_finis', 'Ventes de produits finis', NULL, '701'),
  ('vente_produits_finis_702', 'Ventes de produits intermédiaires', NULL, '702'),
  ('vente_produits_residuels', 'Ventes de produits résiduels', NULL, '703'),
  ('vente_services_annexes', 'Ventes de services annexes', NULL, '708'),
  ('avance_immo_corporelle', 'Avance sur immo corporelle', '238', '238'),
  ('avance_immo_incorporelle', 'Avance sur immo incorporelle', '237', '237'),
  ('immo_agencement', 'Agencements', '2181', '2181'),
  ('immo_agencement_terrain', 'Agencements de terrain', '212', '212'),
  ('immo_amenagement_sol_autrui', 'Aménagement sol d''autrui', '214', '214'),
  ('immo_autres_creances_immobilisees', 'Autres créances immobilisées', '276', '276'),
  ('immo_autres_incorporelles', 'Autres immo incorporelles', '208', '208'),
  ('immo_autres_titres', 'Autres titres immobilisés', '271', '271'),
  ('immo_brevet', 'Brevet', '205', '205'),
  ('immo_bureau', 'Mobilier de bureau', '2184', '2184'),
  ('immo_concession', 'Concession', '205', '205'),
  ('immo_construction', 'Construction', '213', '213'),
  ('immo_construction_sol_autrui', 'Construction sur sol d''autrui', '214', '214'),
  ('immo_corporelle_materiel', 'Matériel (immobilisation)', '2154', '2154'),
  ('immo_corporelle_mobilier', 'Mobilier (immobilisation)', '2184', '2184'),
  ('immo_corporelle_vehicule', 'Véhicule (immobilisation)', '2182', '2182'),
  ('immo_creance_autres_immo_financieres', 'Créance sur autres immo financières', '276', '276'),
  ('immo_creance_participation', 'Créance sur participation', '267', '267'),
  ('immo_creance_participation_autre', 'Créance sur autre participation', '268', '268'),
  ('immo_depot_caution', 'Dépôt et caution', '275', '275'),
  ('immo_droit_bail', 'Droit au bail', '206', '206'),
  ('immo_emballages_recuperables', 'Emballages récupérables', '2186', '2186'),
  ('immo_en_cours', 'Immobilisation en cours', '231', '231'),
  ('immo_fonds_commerce', 'Fonds de commerce', '207', '207'),
  ('immo_frais_etablissement', 'Frais d''établissement', '201', '201'),
  ('immo_frais_rd', 'Frais de recherche et développement', '203', '203'),
  ('immo_incorporelle_logiciel', 'Logiciel (immobilisation)', '205', '205'),
  ('immo_installation_technique', 'Installation technique', '2151', '2151'),
  ('immo_installations', 'Installations', '2135', '2135'),
  ('immo_installations_generales', 'Installations générales', '2181', '2181'),
  ('immo_materiel_industriel', 'Matériel industriel', '2154', '2154'),
  ('immo_materiel_informatique', 'Matériel informatique', '2183', '2183'),
  ('immo_materiel_transport_lourd', 'Matériel de transport lourd', '2182', '2182'),
  ('immo_outillage_industriel', 'Outillage industriel', '2155', '2155'),
  ('immo_participation', 'Titres de participation', '261', '261'),
  ('immo_participation_autre', 'Autres titres de participation', '266', '266'),
  ('immo_participation_equivalence', 'Titres mis en équivalence', '262', '262'),
  ('immo_pret', 'Prêt accordé', '274', '274'),
  ('immo_terrain', 'Terrain', '211', '211'),
  ('immo_titres_autres_valeurs', 'Titres / autres valeurs immobilisés', '271', '271'),
  ('immo_titres_obligations', 'Obligations immobilisées', '272', '272'),
  ('immo_vmp', 'VMP immobilisées', '273', '273'),
  ('achat_actions_propres', 'Achat d''actions propres', '502', '502'),
  ('apport_associe', 'Apport d''associé', '4561', '4561'),
  ('concours_bancaires_courants', 'Concours bancaires courants', '519', '519'),
  ('depot_especes', 'Dépôt d''espèces', '580', '580'),
  ('depense_personnelle_associe', 'Dépense personnelle associé', '455', '455'),
  ('frais_emission_emprunt', 'Frais d''émission d''emprunt', '627', NULL),
  ('emprunt_conditions_particulieres', 'Emprunt (conditions particulières)', '167', '167'),
  ('emprunt_interets', 'Intérêts d''emprunt', '661', NULL),
  ('emprunt_participatif', 'Emprunt participatif', '167', '167'),
  ('emprunt_remboursement_capital', 'Remboursement capital d''emprunt', '164', '164'),
  ('emprunt_versement', 'Versement d''emprunt', '164', '164'),
  ('interets', 'Intérêts', '661', '768'),
  ('prelevement_obligatoire', 'Prélèvement obligatoire', '447', '447'),
  ('remboursement_associe', 'Remboursement à un associé', '455', '455'),
  ('remboursement_cb', 'Remboursement carte bancaire', NULL, '609'),
  ('remboursement_cca', 'Remboursement CCA', '455', '455'),
  ('remboursement_tva', 'Remboursement TVA', '44583', '44583'),
  ('retrait_especes', 'Retrait d''espèces', '580', '580'),
  ('services_bancaires', 'Services bancaires', '627', NULL),
  ('transfert_bancaire', 'Transfert bancaire', '580', '580'),
  ('transfert_interne', 'Transfert interne', '580', '580'),
  ('versement_cca', 'Versement CCA', '455', '455'),
  ('autres_charges_personnel', 'Autres charges de personnel', '648', NULL),
  ('avances_acomptes_personnel', 'Avances et acomptes au personnel', '425', '425'),
  ('cotisations_professionnelles', 'Cotisations professionnelles', '6281', NULL),
  ('cotisations_salaries', 'Cotisations salariés', '431', '431'),
  ('cotisations_sociales', 'Cotisations sociales', '645', NULL),
  ('gerant_madelin', 'Gérant - contrat Madelin', '646', NULL),
  ('gerant_retraite', 'Gérant - retraite', '646', NULL),
  ('gerant_securite_sociale', 'Gérant - sécurité sociale', '646', NULL),
  ('indemnites_journalieres', 'Indemnités journalières', '431', '431'),
  ('pas_salaries', 'PAS salariés (prélèvement à la source)', '4421', '4421'),
  ('personnel_interimaire', 'Personnel intérimaire', '621', NULL),
  ('remuneration_gerant', 'Rémunération du gérant', '644', NULL),
  ('salaires', 'Salaires', '641', NULL),
  ('salaires_bruts', 'Salaires bruts', '641', NULL),
  ('salaires_net', 'Salaires nets', '421', '421'),
  ('titres_restaurant', 'Titres-restaurant', '647', NULL),
  ('urssaf', 'URSSAF', '431', '431'),
  ('amende', 'Amende', '658', NULL),
  ('cfe', 'CFE', '63511', NULL),
  ('impot_benefice', 'Impôt sur les bénéfices', '444', '444'),
  ('taxe_vehicules', 'Taxe sur les véhicules', '63514', NULL),
  ('tva_paiement', 'Paiement de TVA', '44551', '44551'),
  ('autres_charges_financieres', 'Autres charges financières', '668', NULL),
  ('autres_produits_financiers', 'Autres produits financiers', NULL, '768'),
  ('charges_nettes_cessions_vmp', 'Charges nettes sur cessions de VMP', '667', NULL),
  ('gain_change', 'Gain de change', NULL, '766'),
  ('perte_change', 'Perte de change', '666', NULL),
  ('produits_cession_vmp', 'Produits de cession de VMP', NULL, '767'),
  ('produits_immo_financieres', 'Produits des immo financières', NULL, '762'),
  ('produits_participations', 'Produits de participations', NULL, '761'),
  ('redevances_concessions', 'Redevances de concessions', NULL, '751'),
  ('redevances_franchisage', 'Redevances de franchisage', NULL, '751'),
  ('revenus_autres_creances', 'Revenus des autres créances', NULL, '763'),
  ('revenus_immeubles', 'Revenus des immeubles', NULL, '752'),
  ('revenus_vmp', 'Revenus de VMP', NULL, '764'),
  ('autres_charges_exceptionnelles', 'Autres charges exceptionnelles', '678', NULL),
  ('charges_exceptionnelles', 'Charges exceptionnelles', '678', NULL),
  ('indemnite_assurance', 'Indemnité d''assurance', NULL, '758'),
  ('produit_exceptionnel', 'Produit exceptionnel', NULL, '778'),
  ('produits_exceptionnels_divers', 'Produits exceptionnels divers', NULL, '778'),
  ('subvention_exploitation', 'Subvention d''exploitation', NULL, '741'),
  ('subvention_investissement', 'Subvention d''investissement', '131', '131'),
  ('vente_immobilisation', 'Cession d''immobilisation', NULL, '757'),
  ('depreciation_creances', 'Dépréciation de créances', '6817', NULL),
  ('depreciation_immo', 'Dépréciation d''immobilisation', '6816', NULL),
  ('depreciation_participation', 'Dépréciation de participation', '6866', NULL),
  ('depreciation_stock_marchandises', 'Dépréciation stock marchandises', '6817', NULL),
  ('depreciation_stock_matieres', 'Dépréciation stock matières', '6817', NULL),
  ('depreciation_stocks', 'Dépréciation des stocks', '6817', NULL),
  ('provision_charges', 'Provision pour charges', '6815', NULL),
  ('provision_impots', 'Provision pour impôts', '6815', NULL),
  ('provision_litige', 'Provision pour litige', '6815', NULL),
  ('stock_marchandises', 'Stock de marchandises', '370', '370'),
  ('stock_marchandises_init', 'Stock initial marchandises', '6037', NULL),
  ('stock_matieres_init', 'Stock initial matières', '6031', NULL),
  ('stock_matieres_premieres', 'Stock de matières premières', '310', '310'),
  ('immo_actions_propres', 'Actions propres immobilisées', '277', '277'),
  ('immo_versement_titre_non_libere', 'Versement sur titre non libéré', '279', '279')
) AS category;

-- Movements that need no piece.
UPDATE ref_fiscal_category SET is_direct = true
WHERE category_type = 'accounting_category' AND code IN (
  'apport_associe', 'depot_especes', 'emprunt_versement', 'interets', 'prelevement_obligatoire',
  'remboursement_cb', 'remboursement_cca', 'remboursement_tva', 'services_bancaires',
  'versement_cca', 'indemnites_journalieres', 'remuneration_gerant', 'urssaf', 'impot_benefice',
  'tva_paiement', 'gain_change', 'indemnite_assurance', 'produit_exceptionnel',
  'subvention_exploitation', 'vente_immobilisation'
);

-- Kinds of manual entries, with the accounts to suggest: debit, then credit.
INSERT INTO ref_fiscal_category
  (category_type, code, label, account_code, counter_account_code)
SELECT 'type_od', * FROM (VALUES
  ('amortissement', 'Dotation aux amortissements', '6811', NULL),
  ('provision', 'Provision', '6815', '151'),
  ('charge_a_payer', 'Charge à payer', NULL, '408'),
  ('produit_a_recevoir', 'Produit à recevoir', '418', NULL),
  ('charge_constatee_avance', 'Charge constatée d''avance', '486', NULL),
  ('produit_constate_avance', 'Produit constaté d''avance', NULL, '487'),
  ('variation_stock', 'Variation de stock', '370', '6037'),
  ('paie', 'Écriture de paie', '641', '421'),
  ('impot_societes', 'Impôt sur les sociétés', '695', '444'),
  ('tva_liquidation', 'Liquidation de TVA', '44571', '44551'),
  ('affectation_resultat', 'Affectation du résultat', '120', '110'),
  ('dividendes', 'Distribution de dividendes', '110', '457'),
  ('apport_capital', 'Apport en capital', '4561', '101'),
  ('compte_courant', 'Compte courant d''associé', NULL, '455'),
  ('reclassement', 'Reclassement de compte', NULL, NULL),
  ('cloture_resultat', 'Clôture du résultat', NULL, NULL),
  ('ik_bareme', 'Indemnités kilométriques', '6251', '455'),
  ('extourne', 'Extourne', NULL, NULL),
  ('autre', 'Autre', NULL, NULL)
) AS kind;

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
  ('vehicule_tourisme', 85, 'Achat d’un véhicule',
    'La TVA d’un véhicule de tourisme n’est pas récupérable ; celle d’un utilitaire l’est.',
    100, false, 100, true, false,
    '[{"field": "expense_category", "op": "eq", "value": "immo_corporelle_vehicule"}]', 'factory'),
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

-- Cells of the printed forms

-- One row for each printed cell, headings without a column. "rule" is written short:
--   D 601 602 !6021     accounts on the debit side (C: credit), without those after "!"
--   D+ 40               only accounts that stand on that side
--   D 44581 closing     balance at the end of the period
--   base 20.00 @dom x   VAT base (tax: the tax) of a rate, a zone, operations ("-": no special
--                       one), without those after "!", on accounts after "/"
--   = FA + FB - FC      sum of cells, also of another form (2052:FR) or for one regime only
--                       (2058A:XN@RN); "min 0", "max 42500"
--   25% FA above 3000   share of a cell
--   < 27                cell of the last declaration submitted
--   ?                   given by the user
CREATE TEMPORARY TABLE printed_cell (
  form text, place integer, depth integer, label text, column_type text, ref text, rule text
) ON COMMIT DROP;

CREATE FUNCTION pg_temp.read_rule(rule text, basis text) RETURNS jsonb
LANGUAGE plpgsql STRICT AS $$
DECLARE
  head text := split_part(rule, ' ', 1);
  rest text := substr(rule, length(head) + 2);
  words text[] := string_to_array(rest, ' ');
  plain jsonb := (SELECT jsonb_agg(word) FROM unnest(words) word WHERE word ~ '^[0-9]');
  excepted jsonb := (SELECT jsonb_agg(substr(word, 2)) FROM unnest(words) word WHERE word ~ '^!');
BEGIN
  RETURN jsonb_strip_nulls(CASE
    WHEN head = '?' THEN jsonb_build_object('kind', 'input')
    WHEN head = '<' THEN jsonb_build_object('kind', 'previous',
      'ref', split_part(rest, ':', -1), 'form', substring(rest FROM '(\w+):'))
    WHEN head ~ '%$' THEN jsonb_build_object('kind', 'rate', 'ref', words[1],
      'percent', rtrim(head, '%')::numeric, 'above', substring(rest FROM 'above (\d+)')::numeric)
    WHEN head = '=' THEN jsonb_build_object('kind', 'cells',
      'min', substring(rest FROM 'min (\d+)')::numeric,
      'max', substring(rest FROM 'max (\d+)')::numeric,
      'terms', (
        SELECT jsonb_agg(jsonb_build_object('sign', (part[1] || '1')::integer, 'form', part[2],
          'ref', part[3], 'regime', part[4]))
        FROM regexp_matches('+ ' || regexp_replace(rest, ' (min|max) .*', ''),
          '([+-]) (?:(\w+):)?(\w+)(?:@(\w+))?', 'g') AS part))
    WHEN head IN ('base', 'tax') THEN jsonb_build_object('kind', 'vat', 'measure', head,
      'rate', plain -> 0, 'except', excepted,
      'zone', (SELECT substr(word, 2) FROM unnest(words) word WHERE word ~ '^@'),
      'prefixes', (SELECT jsonb_agg(substr(word, 2)) FROM unnest(words) word WHERE word ~ '^/'),
      'operations', (SELECT jsonb_agg(replace(word, '-', ''))
        FROM unnest(words) word WHERE word ~ '^[a-z-]'))
    ELSE jsonb_build_object('kind', 'accounts', 'side', left(head, 1),
      'basis', CASE WHEN 'closing' = ANY (words) THEN 'closing' ELSE basis END,
      'positive_only', CASE WHEN head ~ '\+$' THEN true END, 'prefixes', plain, 'except', excepted)
  END);
END $$;

-- Value added tax

INSERT INTO printed_cell VALUES
  ('CA3', 10, 0, 'Montant des opérations réalisées'),
  ('CA3', 20, 1, 'Opérations taxées (hors taxes)'),
  ('CA3', 130, 1, 'Opérations non taxées'),
  ('CA3', 300, 0, 'Décompte de la TVA à payer'),
  ('CA3', 310, 1, 'TVA brute'),
  ('CA3', 600, 1, 'TVA déductible'),
  ('CA3', 700, 1, 'Taxe à payer ou crédit'),
  ('CA12', 10, 0, 'TVA brute'),
  ('CA12', 20, 1, 'Opérations non imposables'),
  ('CA12', 100, 1, 'Opérations imposables'),
  ('CA12', 300, 0, 'TVA déductible'),
  ('CA12', 400, 0, 'TVA nette');

INSERT INTO printed_cell
SELECT form, place, 1, label, 'BASE_HT', box || '_BASE_HT', rule
FROM (VALUES
  ('CA3', 30, 'A1', 'Ventes, prestations de services', 'base -'),
  ('CA3', 40, 'A2', 'Autres opérations imposables',
    'base lasm_immo lasm_stock lasm_services sous_traitance_btp dechets_recuperation '
    'telecom_autoliq quotas_ges retenue_auteur'),
  ('CA3', 50, 'A3', 'Achats de prestations de services auprès d’un assujetti non établi en France '
    '(article 283-2)', 'base services_non_etabli_283_2 autoliquidation_283_2'),
  ('CA3', 60, 'A4', 'Importations (autres que les produits pétroliers)', 'base importation'),
  ('CA3', 70, 'A5', 'Sorties de régime fiscal suspensif', 'base sortie_regime_suspensif'),
  ('CA3', 80, 'B1', 'Mises à la consommation de produits pétroliers', 'base mac_petrole'),
  ('CA3', 90, 'B2', 'Acquisitions intracommunautaires', 'base acquisition_intracom'),
  ('CA3', 100, 'B3', 'Livraisons d’électricité, de gaz naturel, de chaleur ou de froid imposables '
    'en France', '?'),
  ('CA3', 110, 'B4', 'Achats de biens ou de services auprès d’un assujetti non établi en France '
    '(article 283-1)', 'base assujetti_non_etabli autoliquidation_283_1'),
  ('CA3', 120, 'B5', 'Régularisations', '?'),
  ('CA3', 140, 'E1', 'Exportations hors UE', 'base export_hors_ue /7'),
  ('CA3', 150, 'E2', 'Autres opérations non imposables',
    'base - autres_non_imposables franchise transmission_universalite prestation_etranger '
    'sous_traitance_btp dechets_recuperation telecom_autoliq quotas_ges /7'),
  ('CA3', 160, 'E3', 'Ventes à distance taxables dans un autre État membre', 'base vad_autre_em /7'),
  ('CA3', 170, 'E4', 'Importations non taxées', '?'),
  ('CA3', 180, 'E5', 'Sorties de régime fiscal suspensif non taxées', '?'),
  ('CA3', 190, 'E6', 'Importations placées sous régime fiscal suspensif', '?'),
  ('CA3', 200, 'F1', 'Acquisitions intracommunautaires non taxées', '?'),
  ('CA3', 210, 'F2', 'Livraisons intracommunautaires à un assujetti', 'base livraison_intracom /7'),
  ('CA3', 220, 'F3', 'Livraisons d’électricité, de gaz naturel, de chaleur ou de froid non '
    'imposables en France', 'base energie_non_imposable /7'),
  ('CA3', 230, 'F4', 'Mises à la consommation de produits pétroliers non taxées', '?'),
  ('CA3', 240, 'F5', 'Importations de produits pétroliers sous régime fiscal suspensif', '?'),
  ('CA3', 250, 'F6', 'Achats en franchise', '?'),
  ('CA3', 260, 'F7', 'Ventes d’un assujetti non établi en France (article 283-1)', '?'),
  ('CA3', 270, 'F8', 'Régularisations des opérations non taxées', '?'),
  ('CA12', 30, '01', 'Achats en franchise', '?'),
  ('CA12', 40, '02', 'Exportations hors UE', 'base export_hors_ue /7'),
  ('CA12', 50, '03', 'Autres opérations non imposables',
    'base - autres_non_imposables franchise transmission_universalite prestation_etranger '
    'sous_traitance_btp dechets_recuperation telecom_autoliq quotas_ges vad_autre_em /7'),
  ('CA12', 60, '04', 'Livraisons intracommunautaires', 'base livraison_intracom /7')
) AS line (form, place, box, label, rule);

INSERT INTO printed_cell
SELECT form, place + shift, 2, label, column_type, box || '_' || column_type, measure || ' ' || lines
FROM (VALUES ('BASE_HT', 'base', 0), ('TAXE', 'tax', 1)) AS column_of (column_type, measure, shift),
(VALUES
  ('CA3', 320, '08', 'Taux normal 20 %', '20.00 !importation !mac_petrole'),
  ('CA3', 330, '09', 'Taux réduit 5,5 %', '5.50 !importation'),
  ('CA3', 340, '9B', 'Taux réduit 10 %', '10.00 !importation'),
  ('CA3', 350, '10', 'Taux normal 8,5 % (DOM)', '8.50 !importation'),
  ('CA3', 360, '11', 'Taux réduit 2,1 % (DOM)', '2.10 @dom !importation'),
  ('CA3', 370, 'T1', 'Taux particulier 1,75 % (DOM)', '1.75'),
  ('CA3', 380, 'T2', 'Taux particulier 1,05 % (DOM)', '1.05 !importation'),
  ('CA3', 390, 'T4', 'Taux particulier 2,1 % (Corse)', '2.10 @corse !importation'),
  ('CA3', 400, 'T5', 'Taux particulier 0,9 % (Corse)', '0.90'),
  ('CA3', 410, 'T6', 'Taux particulier 2,1 % (France continentale)',
    '2.10 @france_continentale !importation'),
  ('CA3', 420, '13', 'Anciens taux et taux de 13 %', '13.00 !mac_petrole'),
  ('CA3', 440, 'P1', 'Produits pétroliers, taux normal 20 %', '20.00 mac_petrole'),
  ('CA3', 450, 'P2', 'Produits pétroliers, taux réduit 13 %', '13.00 mac_petrole'),
  ('CA3', 460, 'I1', 'Importations, taux normal 20 %', '20.00 importation'),
  ('CA3', 470, 'I2', 'Importations, taux réduit 10 %', '10.00 importation'),
  ('CA3', 480, 'I3', 'Importations, taux réduit 8,5 %', '8.50 importation'),
  ('CA3', 490, 'I4', 'Importations, taux réduit 5,5 %', '5.50 importation'),
  ('CA3', 500, 'I5', 'Importations, taux réduit 2,1 %', '2.10 importation'),
  ('CA3', 510, 'I6', 'Importations, taux réduit 1,05 %', '1.05 importation'),
  ('CA12', 110, '5A', 'Taux normal 20 %', '20.00 !acquisition_intracom'),
  ('CA12', 120, '06', 'Taux réduit 5,5 %', '5.50 !acquisition_intracom'),
  ('CA12', 130, '6C', 'Taux réduit 10 %', '10.00 !acquisition_intracom'),
  ('CA12', 140, '07', 'Taux normal 8,5 % (DOM)', '8.50 !acquisition_intracom'),
  ('CA12', 150, '08', 'Taux réduit 2,1 %', '2.10 !acquisition_intracom'),
  ('CA12', 160, '09', 'Taux particulier 1,75 %', '1.75 !acquisition_intracom'),
  ('CA12', 170, '9A', 'Taux particulier 1,05 %', '1.05 !acquisition_intracom'),
  ('CA12', 180, '9B', 'Taux particulier 0,9 %', '0.90 !acquisition_intracom'),
  ('CA12', 190, '10', 'Anciens taux et taux de 13 %', '13.00 !acquisition_intracom'),
  ('CA12', 200, '14', 'Acquisitions intracommunautaires', 'acquisition_intracom')
) AS line (form, place, box, label, lines);

INSERT INTO printed_cell
SELECT form, place, CASE form WHEN 'CA3' THEN 2 ELSE 1 END, label, 'TAXE', box || '_TAXE', rule
FROM (VALUES
  ('CA3', 430, '14', 'Opérations imposables à un taux particulier (annexe 3310-A)', '?'),
  ('CA3', 520, '15', 'TVA antérieurement déduite à reverser', '?'),
  ('CA3', 530, '5B', 'Sommes à ajouter, y compris acompte congés', '?'),
  ('CA3', 540, '16', 'Total de la TVA brute due (lignes 08 à 5B)',
    '= 08_TAXE + 09_TAXE + 9B_TAXE + 10_TAXE + 11_TAXE + T1_TAXE + T2_TAXE + T4_TAXE + T5_TAXE '
    '+ T6_TAXE + 13_TAXE + 14_TAXE + P1_TAXE + P2_TAXE + I1_TAXE + I2_TAXE + I3_TAXE + I4_TAXE '
    '+ I5_TAXE + I6_TAXE + 15_TAXE + 5B_TAXE'),
  ('CA3', 550, '17', 'Dont TVA sur acquisitions intracommunautaires', 'tax acquisition_intracom'),
  ('CA3', 560, '18', 'Dont TVA sur opérations à destination de Monaco', 'tax monaco'),
  ('CA3', 610, '19', 'Biens constituant des immobilisations', 'D 44562'),
  ('CA3', 620, '20', 'Autres biens et services', 'D 4456 !44562 !44567 !44568'),
  ('CA3', 630, '21', 'Autre TVA à déduire', '?'),
  ('CA3', 640, '22', 'Report du crédit de la précédente déclaration (ligne 27)', '< 27_TAXE'),
  ('CA3', 650, '2C', 'Sommes à imputer, y compris acompte congés', '?'),
  ('CA3', 660, '23', 'Total de la TVA déductible (lignes 19 à 2C)',
    '= 19_TAXE + 20_TAXE + 21_TAXE + 22_TAXE + 2C_TAXE'),
  ('CA3', 710, '25', 'Crédit de TVA (ligne 23 − ligne 16)', '= 23_TAXE - 16_TAXE min 0'),
  ('CA3', 720, '28', 'TVA nette due (ligne 16 − ligne 23)', '= 16_TAXE - 23_TAXE min 0'),
  ('CA3', 730, '26', 'Remboursement de crédit demandé (formulaire 3519)', '?'),
  ('CA3', 740, 'AA', 'Crédit transféré à la société tête de groupe', '?'),
  ('CA3', 750, '27', 'Crédit de TVA à reporter (ligne 25 − ligne 26 − ligne AA)',
    '= 25_TAXE - 26_TAXE - AA_TAXE min 0'),
  ('CA3', 760, '29', 'Taxes assimilées calculées sur l’annexe 3310-A', '?'),
  ('CA3', 770, 'AB', 'Total à payer acquitté par la société tête de groupe', '?'),
  ('CA3', 780, '32', 'Total à payer', '= 28_TAXE + 29_TAXE - AB_TAXE min 0'),
  ('CA12', 210, '16', 'Total de la TVA brute',
    '= 5A_TAXE + 06_TAXE + 6C_TAXE + 07_TAXE + 08_TAXE + 09_TAXE + 9A_TAXE + 9B_TAXE + 10_TAXE '
    '+ 14_TAXE'),
  ('CA12', 220, '18', 'TVA antérieurement déduite à reverser', '?'),
  ('CA12', 230, '19', 'Total de la TVA brute due', '= 16_TAXE + 18_TAXE'),
  ('CA12', 310, '20', 'Autres biens et services', 'D 4456 !44562 !44567 !44568'),
  ('CA12', 320, '23', 'Immobilisations', 'D 44562'),
  ('CA12', 330, '24', 'Crédit antérieur non imputé et non remboursé', '< 51_TAXE'),
  ('CA12', 340, '25', 'Omissions ou compléments de déductions', '?'),
  ('CA12', 350, '26', 'Total de la TVA déductible', '= 20_TAXE + 23_TAXE + 24_TAXE + 25_TAXE'),
  ('CA12', 410, '28', 'TVA due (ligne 19 − ligne 26)', '= 19_TAXE - 26_TAXE min 0'),
  ('CA12', 420, '29', 'Crédit de TVA (ligne 26 − ligne 19)', '= 26_TAXE - 19_TAXE min 0'),
  ('CA12', 430, '30', 'Acomptes payés au titre de la période', 'D+ 44551 44581 closing'),
  ('CA12', 440, '33', 'Solde à payer', '= 28_TAXE - 30_TAXE min 0'),
  ('CA12', 450, '34', 'Excédent de versement', '= 30_TAXE - 28_TAXE min 0'),
  ('CA12', 460, '35', 'Solde excédentaire', '= 29_TAXE + 34_TAXE'),
  ('CA12', 470, '50', 'Remboursement demandé', '?'),
  ('CA12', 480, '51', 'Crédit à reporter', '= 35_TAXE - 50_TAXE min 0'),
  ('CA12', 490, '53', 'Taxes assimilées', '?'),
  ('CA12', 500, '54', 'Total à payer', '= 33_TAXE + 53_TAXE')
) AS line (form, place, box, label, rule);

-- Corporate tax

INSERT INTO printed_cell VALUES
  ('2571', 10, 0, 'Acompte d’impôt sur les sociétés'),
  ('2572', 10, 0, 'Impôt sur les sociétés'),
  ('2572', 100, 0, 'Liquidation'),
  ('2065', 10, 0, 'Récapitulation des éléments d’imposition'),
  ('2065', 70, 0, 'Imputations');

INSERT INTO printed_cell VALUES
  ('2571', 20, 1, 'Impôt de référence (dernier exercice déclaré)', 'MONTANT', 'impot_reference',
    '< 2572:impot_brut'),
  ('2571', 30, 1, 'Acompte dû : un quart de l’impôt de référence, au-delà de 3 000 €', 'MONTANT',
    'acompte_du', '25% impot_reference above 3000'),
  ('2571', 40, 1, 'Créances et réductions d’impôt imputées', 'MONTANT', 'imputations', '?'),
  ('2571', 50, 1, 'Contribution sociale et autres contributions', 'MONTANT', 'contributions', '?'),
  ('2571', 60, 1, 'Total à payer', 'MONTANT', 'total_a_payer',
    '= acompte_du + contributions - imputations min 0'),
  ('2572', 20, 1, 'Résultat fiscal imposable', 'MONTANT', 'resultat_fiscal',
    '= 2058A:XN@RN + 2033B:370@RSI min 0'),
  ('2572', 30, 1, 'Part imposée au taux réduit de 15 % (42 500 € au plus)', 'MONTANT',
    'base_taux_reduit', '= resultat_fiscal max 42500'),
  ('2572', 40, 1, 'Part imposée au taux normal de 25 %', 'MONTANT', 'base_taux_normal',
    '= resultat_fiscal - base_taux_reduit'),
  ('2572', 50, 1, 'Impôt au taux réduit', 'MONTANT', 'impot_taux_reduit', '15% base_taux_reduit'),
  ('2572', 60, 1, 'Impôt au taux normal', 'MONTANT', 'impot_taux_normal', '25% base_taux_normal'),
  ('2572', 70, 1, 'Impôt sur les sociétés dû', 'MONTANT', 'impot_brut',
    '= impot_taux_reduit + impot_taux_normal'),
  ('2572', 80, 1, 'Créances, réductions et crédits d’impôt imputés', 'MONTANT', 'imputations', '?'),
  ('2572', 90, 1, 'Acomptes versés', 'MONTANT', 'acomptes_verses', '?'),
  ('2572', 110, 1, 'Contribution sociale et autres contributions', 'MONTANT', 'contributions', '?'),
  ('2572', 120, 1, 'Solde à payer', 'MONTANT', 'solde_a_payer',
    '= impot_brut + contributions - imputations - acomptes_verses min 0'),
  ('2572', 130, 1, 'Excédent de versement', 'MONTANT', 'excedent',
    '= imputations + acomptes_verses - impot_brut - contributions min 0'),
  ('2065', 20, 1, 'Résultat fiscal', 'BENEFICE', 'benefice',
    '= 2058A:XN@RN + 2033B:370@RSI'),
  ('2065', 21, 1, 'Résultat fiscal', 'DEFICIT', 'deficit', '= 2058A:XO@RN + 2033B:372@RSI'),
  ('2065', 30, 1, 'Bénéfice imposable au taux de 15 %', 'MONTANT', 'benefice_taux_reduit',
    '= benefice max 42500'),
  ('2065', 40, 1, 'Bénéfice imposable au taux normal', 'MONTANT', 'benefice_taux_normal',
    '= benefice - benefice_taux_reduit'),
  ('2065', 50, 1, 'Plus-values à long terme imposables au taux de 15 %', 'MONTANT',
    'plus_values_15', '?'),
  ('2065', 60, 1, 'Plus-values à long terme imposables au taux de 19 %', 'MONTANT',
    'plus_values_19', '?'),
  ('2065', 80, 1, 'Crédits d’impôt imputés sur l’impôt sur les sociétés', 'MONTANT',
    'credits_impot', '?');

-- Balance sheet and income statement, normal regime. The result that accounts 12 hold is that of
-- the year before, until it is allocated.

INSERT INTO printed_cell VALUES
  ('2050', 10, 0, 'Actif immobilisé'),
  ('2050', 300, 0, 'Actif circulant'),
  ('2050', 500, 0, 'Comptes de régularisation'),
  ('2051', 10, 0, 'Capitaux propres'),
  ('2051', 130, 0, 'Autres fonds propres'),
  ('2051', 170, 0, 'Provisions'),
  ('2051', 210, 0, 'Dettes');

-- Gross value, depreciation and net value stand side by side; only the first two have a box.
INSERT INTO printed_cell
SELECT '2050', place + shift, 1, label, column_type,
  CASE column_type WHEN 'BRUT' THEN gross_box WHEN 'AMORT' THEN loss_box
    ELSE gross_box || '_NET' END,
  CASE column_type WHEN 'BRUT' THEN gross WHEN 'AMORT' THEN loss
    ELSE '= ' || gross_box || CASE WHEN loss IS NULL THEN '' ELSE ' - ' || loss_box END END
FROM (VALUES ('BRUT', 0), ('AMORT', 1), ('NET_N', 2)) AS column_of (column_type, shift),
(VALUES
  (20, 'Capital souscrit non appelé', 'AA', NULL, 'D 109', NULL),
  (30, 'Frais d’établissement', 'AB', 'AC', 'D 201', 'C 2801 2901'),
  (40, 'Frais de développement', 'CX', 'CQ', 'D 203', 'C 2803 2903'),
  (50, 'Concessions, brevets et droits similaires', 'AF', 'AG', 'D 205', 'C 2805 2905'),
  (60, 'Fonds commercial', 'AH', 'AI', 'D 206 207', 'C 2806 2807 2906 2907'),
  (70, 'Autres immobilisations incorporelles', 'AJ', 'AK',
    'D 20 232 !201 !203 !205 !206 !207',
    'C 280 290 !2801 !2803 !2805 !2806 !2807 !2901 !2903 !2905 !2906 !2907'),
  (80, 'Avances et acomptes sur immobilisations incorporelles', 'AL', 'AM', 'D 237', 'C 2937'),
  (90, 'Terrains', 'AN', 'AO', 'D 211 212', 'C 2811 2812 2911 2912'),
  (100, 'Constructions', 'AP', 'AQ', 'D 213 214', 'C 2813 2814 2913 2914'),
  (110, 'Installations techniques, matériel et outillage industriels', 'AR', 'AS', 'D 215',
    'C 2815 2915'),
  (120, 'Autres immobilisations corporelles', 'AT', 'AU',
    'D 21 22 !211 !212 !213 !214 !215',
    'C 281 282 291 292 !2811 !2812 !2813 !2814 !2815 !2911 !2912 !2913 !2914 !2915'),
  (130, 'Immobilisations en cours', 'AV', 'AW', 'D 23 !232 !237 !238', 'C 293 !2937 !2938'),
  (140, 'Avances et acomptes', 'AX', 'AY', 'D 238', 'C 2938'),
  (150, 'Participations évaluées selon la méthode de mise en équivalence', 'CS', 'CT', 'D 262',
    'C 2962'),
  (160, 'Autres participations', 'CU', 'CV', 'D 26 !262 !267 !268 !269',
    'C 296 !2962 !2967 !2968'),
  (170, 'Créances rattachées à des participations', 'BB', 'BC', 'D 267 268', 'C 2967 2968'),
  (180, 'Autres titres immobilisés', 'BD', 'BE', 'D 27 !274 !275 !276 !279',
    'C 297 !2974 !2975 !2976'),
  (190, 'Prêts', 'BF', 'BG', 'D 274', 'C 2974'),
  (200, 'Autres immobilisations financières', 'BH', 'BI', 'D 275 276', 'C 2975 2976'),
  (210, 'Total de l’actif immobilisé', 'BJ', 'BK',
    '= AB + CX + AF + AH + AJ + AL + AN + AP + AR + AT + AV + AX + CS + CU + BB + BD + BF + BH',
    '= AC + CQ + AG + AI + AK + AM + AO + AQ + AS + AU + AW + AY + CT + CV + BC + BE + BG + BI'),
  (310, 'Matières premières, approvisionnements', 'BL', 'BM', 'D 31 32 36 38',
    'C 39 !393 !394 !395 !397'),
  (320, 'En-cours de production de biens', 'BN', 'BO', 'D 33', 'C 393'),
  (330, 'En-cours de production de services', 'BP', 'BQ', 'D 34', 'C 394'),
  (340, 'Produits intermédiaires et finis', 'BR', 'BS', 'D 35', 'C 395'),
  (350, 'Marchandises', 'BT', 'BU', 'D 37', 'C 397'),
  (360, 'Avances et acomptes versés sur commandes', 'BV', 'BW', 'D 4091', NULL),
  (370, 'Clients et comptes rattachés', 'BX', 'BY', 'D+ 41 !4191', 'C 491'),
  (380, 'Autres créances', 'BZ', 'CA',
    'D+ 16 17 18 40 42 43 44 45 46 47 !169 !4091 !4562 !476 !477', 'C 49 !491'),
  (390, 'Capital souscrit et appelé, non versé', 'CB', 'CC', 'D 4562', NULL),
  (400, 'Valeurs mobilières de placement', 'CD', 'CE', 'D 50 !509', 'C 590'),
  (410, 'Disponibilités', 'CF', 'CG', 'D+ 51 52 53 54 58', 'C 59 !590'),
  (420, 'Charges constatées d’avance', 'CH', 'CI', 'D 486 488', NULL),
  (430, 'Total de l’actif circulant', 'CJ', 'CK',
    '= BL + BN + BP + BR + BT + BV + BX + BZ + CB + CD + CF + CH',
    '= BM + BO + BQ + BS + BU + BY + CA + CE + CG'),
  (510, 'Frais d’émission d’emprunt à étaler', 'CW', NULL, 'D 481', NULL),
  (520, 'Primes de remboursement des obligations', 'CM', NULL, 'D 169', NULL),
  (530, 'Écarts de conversion actif', 'CN', NULL, 'D 476', NULL),
  (540, 'Total général', 'CO', '1A', '= AA + BJ + CJ + CW + CM + CN', '= BK + CK')
) AS line (place, label, gross_box, loss_box, gross, loss)
WHERE column_type <> 'AMORT' OR loss IS NOT NULL;

INSERT INTO printed_cell
SELECT '2051', place, 1, label, 'N', box, rule
FROM (VALUES
  (20, 'DA', 'Capital social ou individuel', 'C 10 !104 !105 !106 !107 !109'),
  (30, 'DB', 'Primes d’émission, de fusion, d’apport', 'C 104'),
  (40, 'DC', 'Écarts de réévaluation', 'C 105 107'),
  (50, 'DD', 'Réserve légale', 'C 1061'),
  (60, 'DE', 'Réserves statutaires ou contractuelles', 'C 1063'),
  (70, 'DF', 'Réserves réglementées', 'C 1064'),
  (80, 'DG', 'Autres réserves', 'C 106 !1061 !1063 !1064'),
  (90, 'DH', 'Report à nouveau', 'C 11 12'),
  (100, 'DI', 'Résultat de l’exercice (bénéfice ou perte)', 'C 6 7'),
  (110, 'DJ', 'Subventions d’investissement', 'C 13'),
  (115, 'DK', 'Provisions réglementées', 'C 14'),
  (120, 'DL', 'Total des capitaux propres', '= DA + DB + DC + DD + DE + DF + DG + DH + DI + DJ + DK'),
  (140, 'DM', 'Produit des émissions de titres participatifs', '?'),
  (150, 'DN', 'Avances conditionnées', '?'),
  (160, 'DO', 'Total des autres fonds propres', '= DM + DN'),
  (180, 'DP', 'Provisions pour risques', 'C 151'),
  (190, 'DQ', 'Provisions pour charges', 'C 15 !151'),
  (200, 'DR', 'Total des provisions', '= DP + DQ'),
  (220, 'DS', 'Emprunts obligataires convertibles', 'C+ 161'),
  (230, 'DT', 'Autres emprunts obligataires', 'C+ 163'),
  (240, 'DU', 'Emprunts et dettes auprès des établissements de crédit', 'C+ 164 51 52 53 54 58'),
  (250, 'DV', 'Emprunts et dettes financières divers',
    'C+ 16 17 18 45 !161 !163 !164 !169 !456 !457'),
  (260, 'DW', 'Avances et acomptes reçus sur commandes en cours', 'C 4191'),
  (270, 'DX', 'Dettes fournisseurs et comptes rattachés', 'C+ 40 !404 !405 !409'),
  (280, 'DY', 'Dettes fiscales et sociales', 'C+ 42 43 44'),
  (290, 'DZ', 'Dettes sur immobilisations et comptes rattachés', 'C+ 269 279 404 405'),
  (300, 'EA', 'Autres dettes', 'C+ 409 41 456 457 46 47 509 !4091 !4191 !4562 !476 !477'),
  (310, 'EB', 'Produits constatés d’avance', 'C 487'),
  (320, 'EC', 'Total des dettes', '= DS + DT + DU + DV + DW + DX + DY + DZ + EA + EB'),
  (330, 'ED', 'Écarts de conversion passif', 'C 477'),
  (340, 'EE', 'Total général', '= DL + DO + DR + EC + ED')
) AS line (place, box, label, rule);

INSERT INTO printed_cell VALUES
  ('2052', 10, 0, 'Produits d’exploitation'),
  ('2052', 130, 0, 'Charges d’exploitation'),
  ('2052', 300, 0, 'Opérations en commun'),
  ('2052', 330, 0, 'Produits financiers'),
  ('2052', 410, 0, 'Charges financières'),
  ('2053', 10, 0, 'Produits exceptionnels'),
  ('2053', 60, 0, 'Charges exceptionnelles'),
  ('2053', 120, 0, 'Résultat');

INSERT INTO printed_cell VALUES
  ('2052', 20, 1, 'Ventes de marchandises', 'FRANCE', 'FA', '= FC - FB'),
  ('2052', 21, 1, 'Ventes de marchandises', 'EXPORT', 'FB',
    'base export_hors_ue livraison_intracom /707'),
  ('2052', 22, 1, 'Ventes de marchandises', 'TOTAL', 'FC', 'C 707'),
  ('2052', 30, 1, 'Production vendue : biens', 'FRANCE', 'FD', '= FF - FE'),
  ('2052', 31, 1, 'Production vendue : biens', 'EXPORT', 'FE',
    'base export_hors_ue livraison_intracom /701 /702 /703'),
  ('2052', 32, 1, 'Production vendue : biens', 'TOTAL', 'FF', 'C 701 702 703'),
  ('2052', 40, 1, 'Production vendue : services', 'FRANCE', 'FG', '= FI - FH'),
  ('2052', 41, 1, 'Production vendue : services', 'EXPORT', 'FH',
    'base export_hors_ue livraison_intracom prestation_etranger /704 /705 /706 /708'),
  ('2052', 42, 1, 'Production vendue : services', 'TOTAL', 'FI', 'C 70 !701 !702 !703 !707'),
  ('2052', 50, 1, 'Chiffre d’affaires net', 'FRANCE', 'FJ', '= FA + FD + FG'),
  ('2052', 51, 1, 'Chiffre d’affaires net', 'EXPORT', 'FK', '= FB + FE + FH'),
  ('2052', 52, 1, 'Chiffre d’affaires net', 'TOTAL', 'FL', '= FC + FF + FI');

INSERT INTO printed_cell
SELECT form, place, 1, label, CASE form WHEN '2052' THEN 'TOTAL' ELSE 'N' END, box, rule
FROM (VALUES
  ('2052', 60, 'FM', 'Production stockée', 'C 71'),
  ('2052', 70, 'FN', 'Production immobilisée', 'C 72'),
  ('2052', 80, 'FO', 'Subventions d’exploitation', 'C 74'),
  ('2052', 90, 'FP', 'Reprises sur amortissements, dépréciations et provisions', 'C 781 791'),
  ('2052', 100, 'FQ', 'Autres produits', 'C 75 !755'),
  ('2052', 110, 'FR', 'Total des produits d’exploitation', '= FL + FM + FN + FO + FP + FQ'),
  ('2052', 140, 'FS', 'Achats de marchandises', 'D 607'),
  ('2052', 150, 'FT', 'Variation de stock de marchandises', 'D 6037'),
  ('2052', 160, 'FU', 'Achats de matières premières et autres approvisionnements', 'D 601 602'),
  ('2052', 170, 'FV', 'Variation de stock de matières premières et approvisionnements',
    'D 603 !6037'),
  ('2052', 180, 'FW', 'Autres achats et charges externes', 'D 60 61 62 !601 !602 !603 !607'),
  ('2052', 190, 'FX', 'Impôts, taxes et versements assimilés', 'D 63'),
  ('2052', 200, 'FY', 'Salaires et traitements', 'D 64 !645 !646 !647'),
  ('2052', 210, 'FZ', 'Charges sociales', 'D 645 646 647'),
  ('2052', 220, 'GA', 'Dotations aux amortissements des immobilisations',
    'D 681 !6815 !6816 !6817'),
  ('2052', 230, 'GB', 'Dotations aux dépréciations des immobilisations', 'D 6816'),
  ('2052', 240, 'GC', 'Dotations aux dépréciations de l’actif circulant', 'D 6817'),
  ('2052', 250, 'GD', 'Dotations aux provisions', 'D 6815'),
  ('2052', 260, 'GE', 'Autres charges', 'D 65 !655'),
  ('2052', 270, 'GF', 'Total des charges d’exploitation',
    '= FS + FT + FU + FV + FW + FX + FY + FZ + GA + GB + GC + GD + GE'),
  ('2052', 280, 'GG', 'Résultat d’exploitation', '= FR - GF'),
  ('2052', 310, 'GH', 'Bénéfice attribué ou perte transférée', 'C 755'),
  ('2052', 320, 'GI', 'Perte supportée ou bénéfice transféré', 'D 655'),
  ('2052', 340, 'GJ', 'Produits financiers de participations', 'C 761'),
  ('2052', 350, 'GK', 'Produits des autres valeurs mobilières et créances immobilisées', 'C 762'),
  ('2052', 360, 'GL', 'Autres intérêts et produits assimilés', 'C 76 !761 !762 !766 !767'),
  ('2052', 370, 'GM', 'Reprises sur provisions et dépréciations financières', 'C 786 796'),
  ('2052', 380, 'GN', 'Différences positives de change', 'C 766'),
  ('2052', 390, 'GO', 'Produits nets sur cessions de valeurs mobilières de placement', 'C 767'),
  ('2052', 400, 'GP', 'Total des produits financiers', '= GJ + GK + GL + GM + GN + GO'),
  ('2052', 420, 'GQ', 'Dotations financières aux amortissements et provisions', 'D 686'),
  ('2052', 430, 'GR', 'Intérêts et charges assimilées', 'D 66 !666 !667'),
  ('2052', 440, 'GS', 'Différences négatives de change', 'D 666'),
  ('2052', 450, 'GT', 'Charges nettes sur cessions de valeurs mobilières de placement', 'D 667'),
  ('2052', 460, 'GU', 'Total des charges financières', '= GQ + GR + GS + GT'),
  ('2052', 470, 'GV', 'Résultat financier', '= GP - GU'),
  ('2052', 480, 'GW', 'Résultat courant avant impôts', '= GG + GH - GI + GV'),
  ('2053', 20, 'HA', 'Produits exceptionnels sur opérations de gestion', 'C 77 !775 !777'),
  ('2053', 30, 'HB', 'Produits exceptionnels sur opérations en capital', 'C 775 777'),
  ('2053', 40, 'HC', 'Reprises sur provisions et dépréciations', 'C 787 797'),
  ('2053', 50, 'HD', 'Total des produits exceptionnels', '= HA + HB + HC'),
  ('2053', 70, 'HE', 'Charges exceptionnelles sur opérations de gestion', 'D 67 !675'),
  ('2053', 80, 'HF', 'Charges exceptionnelles sur opérations en capital', 'D 675'),
  ('2053', 90, 'HG', 'Dotations exceptionnelles aux amortissements et provisions', 'D 687'),
  ('2053', 100, 'HH', 'Total des charges exceptionnelles', '= HE + HF + HG'),
  ('2053', 130, 'HI', 'Résultat exceptionnel', '= HD - HH'),
  ('2053', 140, 'HJ', 'Participation des salariés aux résultats de l’entreprise', 'D 691'),
  ('2053', 150, 'HK', 'Impôts sur les bénéfices', 'D 69 !691'),
  ('2053', 160, 'HL', 'Total des produits', '= 2052:FR + 2052:GH + 2052:GP + HD'),
  ('2053', 170, 'HM', 'Total des charges', '= 2052:GF + 2052:GI + 2052:GU + HH + HJ + HK'),
  ('2053', 180, 'HN', 'Bénéfice ou perte', '= HL - HM')
) AS line (form, place, box, label, rule);

INSERT INTO printed_cell VALUES
  ('2058A', 10, 0, 'Réintégrations'),
  ('2058A', 130, 0, 'Déductions'),
  ('2058A', 190, 0, 'Résultat fiscal');

INSERT INTO printed_cell VALUES
  ('2058A', 20, 1, 'Bénéfice comptable de l’exercice', 'MONTANT', 'WA', '= 2053:HN min 0'),
  ('2058A', 30, 1, 'Rémunération du travail de l’exploitant ou des associés', 'MONTANT', 'WB', '?'),
  ('2058A', 40, 1, 'Avantages personnels non déductibles', 'MONTANT', 'WD', '?'),
  ('2058A', 50, 1, 'Amortissements excédentaires', 'MONTANT', 'WE', '?'),
  ('2058A', 60, 1, 'Autres charges et dépenses somptuaires', 'MONTANT', 'WF', '?'),
  ('2058A', 70, 1, 'Taxe sur les véhicules des sociétés', 'MONTANT', 'WG', 'D 63514'),
  ('2058A', 80, 1, 'Provisions et charges à payer non déductibles', 'MONTANT', 'WI', '?'),
  ('2058A', 90, 1, 'Amendes et pénalités', 'MONTANT', 'WJ', 'D 658'),
  ('2058A', 100, 1, 'Impôt sur les sociétés', 'MONTANT', 'I7', 'D 69 !691'),
  ('2058A', 110, 1, 'Réintégrations diverses', 'MONTANT', 'WQ', '?'),
  ('2058A', 120, 1, 'Total des réintégrations', 'MONTANT', 'WR',
    '= WA + WB + WD + WE + WF + WG + WI + WJ + I7 + WQ'),
  ('2058A', 140, 1, 'Perte comptable de l’exercice', 'MONTANT', 'WS', '= WA - 2053:HN'),
  ('2058A', 150, 1, 'Provisions et charges à payer non déductibles, antérieurement taxées',
    'MONTANT', 'WU', '?'),
  ('2058A', 160, 1, 'Produit net des actions et parts d’intérêts', 'MONTANT', 'XA', '?'),
  ('2058A', 170, 1, 'Déductions diverses', 'MONTANT', 'XG', '?'),
  ('2058A', 180, 1, 'Total des déductions', 'MONTANT', 'XH', '= WS + WU + XA + XG'),
  ('2058A', 200, 1, 'Résultat fiscal avant imputation des déficits reportables', 'BENEFICE', 'XI',
    '= WR - XH min 0'),
  ('2058A', 201, 1, 'Résultat fiscal avant imputation des déficits reportables', 'DEFICIT', 'XJ',
    '= XH - WR min 0'),
  ('2058A', 210, 1, 'Déficits antérieurs imputés sur les résultats de l’exercice', 'BENEFICE', 'XL',
    '?'),
  ('2058A', 220, 1, 'Résultat fiscal', 'BENEFICE', 'XN', '= XI - XL min 0'),
  ('2058A', 221, 1, 'Résultat fiscal', 'DEFICIT', 'XO', '= XJ');

-- Balance sheet and income statement, simplified regime

INSERT INTO printed_cell VALUES
  ('2033A', 10, 0, 'Actif'),
  ('2033A', 200, 0, 'Passif'),
  ('2033B', 10, 0, 'Résultat comptable'),
  ('2033B', 400, 0, 'Résultat fiscal');

INSERT INTO printed_cell
SELECT '2033A', place + shift, 1, label, column_type,
  CASE column_type WHEN 'BRUT' THEN gross_box WHEN 'AMORT' THEN loss_box
    ELSE gross_box || '_NET' END,
  CASE column_type WHEN 'BRUT' THEN gross WHEN 'AMORT' THEN loss
    ELSE '= ' || gross_box || CASE WHEN loss IS NULL THEN '' ELSE ' - ' || loss_box END END
FROM (VALUES ('BRUT', 0), ('AMORT', 1), ('NET_N', 2)) AS column_of (column_type, shift),
(VALUES
  (20, 'Fonds commercial', '010', '012', 'D 206 207', 'C 2806 2807 2906 2907'),
  (30, 'Autres immobilisations incorporelles', '014', '016', 'D 20 232 237 !206 !207',
    'C 280 290 2937 !2806 !2807 !2906 !2907'),
  (40, 'Immobilisations corporelles', '028', '030', 'D 21 22 23 !232 !237',
    'C 281 282 291 292 293 !2937'),
  (50, 'Immobilisations financières', '040', '042', 'D 26 27 !269 !279', 'C 296 297'),
  (60, 'Total de l’actif immobilisé', '044', '048', '= 010 + 014 + 028 + 040',
    '= 012 + 016 + 030 + 042'),
  (70, 'Matières premières, approvisionnements, en-cours de production', '050', '052',
    'D 31 32 33 34 35 36 38', 'C 39 !397'),
  (80, 'Marchandises', '060', '062', 'D 37', 'C 397'),
  (90, 'Avances et acomptes versés sur commandes', '064', '066', 'D 4091', NULL),
  (100, 'Clients et comptes rattachés', '068', '070', 'D+ 41 !4191', 'C 491'),
  (110, 'Autres créances', '072', '074', 'D+ 109 16 17 18 40 42 43 44 45 46 47 !4091 !477',
    'C 49 !491'),
  (120, 'Valeurs mobilières de placement', '080', '082', 'D 50 !509', 'C 590'),
  (130, 'Disponibilités', '084', '086', 'D+ 51 52 53 54 58', 'C 59 !590'),
  (140, 'Charges constatées d’avance', '092', '094', 'D 481 486 488', NULL),
  (150, 'Total de l’actif circulant', '096', '098',
    '= 050 + 060 + 064 + 068 + 072 + 080 + 084 + 092', '= 052 + 062 + 070 + 074 + 082 + 086'),
  (160, 'Total général', '110', '112', '= 044 + 096', '= 048 + 098')
) AS line (place, label, gross_box, loss_box, gross, loss)
WHERE column_type <> 'AMORT' OR loss IS NOT NULL;

INSERT INTO printed_cell
SELECT form, place, 1, label, 'N', box, rule
FROM (VALUES
  ('2033A', 210, '120', 'Capital social ou individuel', 'C 10 !105 !106 !107 !109'),
  ('2033A', 220, '124', 'Écarts de réévaluation', 'C 105 107'),
  ('2033A', 230, '126', 'Réserve légale', 'C 1061'),
  ('2033A', 240, '130', 'Réserves réglementées', 'C 1064'),
  ('2033A', 250, '132', 'Autres réserves', 'C 106 !1061 !1064'),
  ('2033A', 260, '134', 'Report à nouveau', 'C 11 12'),
  ('2033A', 270, '136', 'Résultat de l’exercice', 'C 6 7'),
  ('2033A', 280, '140', 'Provisions réglementées et subventions d’investissement', 'C 13 14'),
  ('2033A', 290, '142', 'Total des capitaux propres',
    '= 120 + 124 + 126 + 130 + 132 + 134 + 136 + 140'),
  ('2033A', 300, '154', 'Provisions pour risques et charges', 'C 15'),
  ('2033A', 310, '156', 'Emprunts et dettes assimilées', 'C+ 16 17 18 51 52 53 54 58'),
  ('2033A', 320, '164', 'Avances et acomptes reçus sur commandes en cours', 'C 4191'),
  ('2033A', 330, '166', 'Fournisseurs et comptes rattachés', 'C+ 40 !409'),
  ('2033A', 340, '172', 'Autres dettes',
    'C+ 109 269 279 409 41 42 43 44 45 46 47 509 !4091 !4191 !477'),
  ('2033A', 350, '174', 'Produits constatés d’avance', 'C 477 487'),
  ('2033A', 360, '176', 'Total des dettes', '= 156 + 164 + 166 + 172 + 174'),
  ('2033A', 370, '180', 'Total général', '= 142 + 154 + 176'),
  ('2033B', 20, '210', 'Ventes de marchandises', 'C 707'),
  ('2033B', 30, '214', 'Production vendue : biens', 'C 701 702 703'),
  ('2033B', 40, '218', 'Production vendue : services', 'C 70 !701 !702 !703 !707'),
  ('2033B', 50, '222', 'Production stockée', 'C 71'),
  ('2033B', 60, '224', 'Production immobilisée', 'C 72'),
  ('2033B', 70, '226', 'Subventions d’exploitation reçues', 'C 74'),
  ('2033B', 80, '230', 'Autres produits', 'C 75 781 791'),
  ('2033B', 90, '232', 'Total des produits d’exploitation',
    '= 210 + 214 + 218 + 222 + 224 + 226 + 230'),
  ('2033B', 100, '234', 'Achats de marchandises', 'D 607'),
  ('2033B', 110, '236', 'Variation de stock de marchandises', 'D 6037'),
  ('2033B', 120, '238', 'Achats de matières premières et autres approvisionnements', 'D 601 602'),
  ('2033B', 130, '240', 'Variation de stock de matières premières et approvisionnements',
    'D 603 !6037'),
  ('2033B', 140, '242', 'Autres charges externes', 'D 60 61 62 !601 !602 !603 !607'),
  ('2033B', 150, '244', 'Impôts, taxes et versements assimilés', 'D 63'),
  ('2033B', 160, '250', 'Rémunérations du personnel', 'D 64 !645 !646 !647'),
  ('2033B', 170, '252', 'Charges sociales', 'D 645 646 647'),
  ('2033B', 180, '254', 'Dotations aux amortissements', 'D 6811 6812'),
  ('2033B', 190, '256', 'Dotations aux provisions et dépréciations', 'D 681 !6811 !6812'),
  ('2033B', 200, '262', 'Autres charges', 'D 65'),
  ('2033B', 210, '264', 'Total des charges d’exploitation',
    '= 234 + 236 + 238 + 240 + 242 + 244 + 250 + 252 + 254 + 256 + 262'),
  ('2033B', 220, '270', 'Résultat d’exploitation', '= 232 - 264'),
  ('2033B', 230, '280', 'Produits financiers', 'C 76 786 796'),
  ('2033B', 240, '290', 'Produits exceptionnels', 'C 77 787 797'),
  ('2033B', 250, '294', 'Charges financières', 'D 66 686'),
  ('2033B', 260, '300', 'Charges exceptionnelles', 'D 67 687'),
  ('2033B', 270, '306', 'Impôts sur les bénéfices', 'D 69'),
  ('2033B', 280, '310', 'Bénéfice ou perte', '= 270 + 280 + 290 - 294 - 300 - 306'),
  ('2033B', 410, '312', 'Bénéfice comptable', '= 310 min 0'),
  ('2033B', 420, '314', 'Perte comptable', '= 312 - 310'),
  ('2033B', 430, '316', 'Rémunérations et avantages personnels non déductibles', '?'),
  ('2033B', 440, '318', 'Amortissements excédentaires et autres amortissements non déductibles', '?'),
  ('2033B', 450, '322', 'Provisions non déductibles', '?'),
  ('2033B', 460, '324', 'Impôts et taxes non déductibles', 'D 63514 69 !691'),
  ('2033B', 470, '330', 'Réintégrations diverses, amendes comprises', 'D 658'),
  ('2033B', 480, '350', 'Déductions diverses', '?'),
  ('2033B', 490, '352', 'Bénéfice fiscal avant imputation des déficits',
    '= 312 - 314 + 316 + 318 + 322 + 324 + 330 - 350 min 0'),
  ('2033B', 500, '354', 'Déficit fiscal avant imputation des déficits',
    '= 314 - 312 - 316 - 318 - 322 - 324 - 330 + 350 min 0'),
  ('2033B', 510, '360', 'Déficits antérieurs imputés', '?'),
  ('2033B', 520, '370', 'Bénéfice fiscal après imputation des déficits', '= 352 - 360 min 0'),
  ('2033B', 530, '372', 'Déficit fiscal après imputation des déficits', '= 354')
) AS line (form, place, box, label, rule);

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
UPDATE ref_account SET label = regexp_replace(label, ' ([:;%€])', U&'\00A0\\1', 'g');
UPDATE ref_fiscal_form SET label = regexp_replace(label, ' ([:;%€])', U&'\00A0\\1', 'g');
UPDATE ref_fiscal_form_cell
SET cell_label = regexp_replace(cell_label, ' ([:;%€])', U&'\00A0\\1', 'g');
UPDATE qualification_rule SET
  title = regexp_replace(title, ' ([:;%€])', U&'\00A0\\1', 'g'),
  description = regexp_replace(description, ' ([:;%€])', U&'\00A0\\1', 'g');

COMMIT;
