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
