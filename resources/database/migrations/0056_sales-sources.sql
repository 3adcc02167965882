-- What adds up the company's sales: a till, a card service, a platform, a shop on the net. Each of its papers names it.
CREATE TABLE sales_source (
  id text PRIMARY KEY DEFAULT new_id('src_'),
  kind text NOT NULL,
  name text NOT NULL,
  -- As its papers call it: one that was renamed is still found by them.
  known_as text[] NOT NULL DEFAULT '{}',
  -- What its owner said of it, by day.
  answers jsonb NOT NULL DEFAULT '[]' CHECK (jsonb_typeof(answers) = 'array'),
  created_at timestamptz NOT NULL DEFAULT now(),
  updated_at timestamptz NOT NULL DEFAULT now()
);

-- The days that such a paper tells of; without a first one it goes on from the paper before.
ALTER TABLE document
  ADD COLUMN sales_source_id text REFERENCES sales_source,
  ADD COLUMN sold_from date,
  ADD COLUMN sold_until date;
CREATE INDEX ON document (sales_source_id, sold_until) WHERE sales_source_id IS NOT NULL;
