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
