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
