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
