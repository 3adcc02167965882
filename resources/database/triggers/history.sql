-- Row changes belong to the action whose id the transaction carries; without one (a restore, a
-- migration) nothing is recorded. A change keeps what it replaced: of an update the former values, of
-- a deletion the whole row. The arguments name the key's columns.
CREATE FUNCTION audit_row() RETURNS trigger LANGUAGE plpgsql AS $$
DECLARE
  action text := current_setting('tolvo.correlation_id', true);
  old_row jsonb := CASE WHEN TG_OP <> 'INSERT' THEN to_jsonb(OLD) END;
  new_row jsonb := CASE WHEN TG_OP <> 'DELETE' THEN to_jsonb(NEW) END;
  row_id text := '';
  replaced jsonb := old_row;
BEGIN
  IF coalesce(action, '') = '' THEN
    RETURN NULL;
  END IF;
  IF TG_OP = 'UPDATE' THEN
    replaced := (
      SELECT jsonb_object_agg(name, value) FROM jsonb_each(old_row) AS old (name, value)
      WHERE name <> 'updated_at' AND new_row -> name IS DISTINCT FROM value);
    IF replaced IS NULL THEN
      RETURN NULL;
    END IF;
  END IF;
  FOR i IN 0 .. TG_NARGS - 1 LOOP
    row_id := concat_ws(':', nullif(row_id, ''), coalesce(new_row, old_row) ->> TG_ARGV[i]);
  END LOOP;
  INSERT INTO public.audit_change (correlation_id, table_name, row_id, op, before)
  VALUES (action, TG_TABLE_NAME, row_id, lower(TG_OP), replaced);
  RETURN NULL;
END $$;

CREATE FUNCTION touch_updated_at() RETURNS trigger LANGUAGE plpgsql AS $$
BEGIN
  NEW.updated_at := now();
  RETURN NEW;
END $$;

-- Every table of the books has both.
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
      AND (c.relname !~ '^(ref|audit|schema)_' OR c.relname = 'ref_account')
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
