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
