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
