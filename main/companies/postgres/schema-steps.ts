/**
 * Takes away everything that stands on the tables, so that migrations meet nothing but tables, and
 * no view, trigger or function outlives its file. Functions that give columns their defaults stay.
 */
export const clearTables = `
SET LOCAL client_min_messages = warning;
-- Functions may name what comes after them.
SET LOCAL check_function_bodies = off;
DO $$
DECLARE
  command text;
BEGIN
  FOR command IN
    SELECT 'DROP VIEW ' || string_agg(oid::regclass::text, ', ') || ' CASCADE' FROM pg_class
    WHERE relnamespace = 'public'::regnamespace AND relkind = 'v' HAVING count(*) > 0
    UNION ALL
    SELECT format('DROP TRIGGER %I ON %s', tgname, tgrelid::regclass) FROM pg_trigger
    JOIN pg_class ON pg_class.oid = tgrelid
    WHERE relnamespace = 'public'::regnamespace AND NOT tgisinternal
  LOOP
    EXECUTE command;
  END LOOP;
  FOR command IN
    SELECT format('DROP ROUTINE %s', oid::regprocedure) FROM pg_proc
    WHERE pronamespace = 'public'::regnamespace AND NOT EXISTS (
      SELECT FROM pg_depend
      WHERE refclassid = 'pg_proc'::regclass AND refobjid = pg_proc.oid AND deptype = 'n')
  LOOP
    EXECUTE command;
  END LOOP;
END $$`;

/** The files of reference rows fill these copies, which hide the tables of the same names. */
export const copyReferenceTables = `
DO $$
DECLARE
  name text;
BEGIN
  FOR name IN
    SELECT relname FROM pg_class WHERE relnamespace = 'public'::regnamespace AND relkind = 'r'
      AND relname ~ '^(ref_|qualification_rule$)'
  LOOP
    EXECUTE format('CREATE TEMPORARY TABLE %1$I (LIKE public.%1$I INCLUDING ALL) ON COMMIT DROP',
      name);
  END LOOP;
END $$`;

/** Then the tables get the rows of their copies. A row that is no longer told goes, unless the books use it. */
export const takeReferenceRows = `
SET CONSTRAINTS ALL DEFERRED;
DO $$
DECLARE
  copied record;
  old_row tid;
BEGIN
  CREATE TEMPORARY TABLE copied_table ON COMMIT DROP AS
  SELECT relname AS name,
    string_agg(quote_ident(attname), ', ') FILTER (WHERE attnum = ANY (indkey)) AS key,
    string_agg(format('%1$I = excluded.%1$I', attname), ', ') AS values
  FROM pg_class
  JOIN pg_index ON indrelid = pg_class.oid AND indisprimary
  JOIN pg_attribute ON attrelid = pg_class.oid AND attnum > 0 AND NOT attisdropped
  WHERE relnamespace = pg_my_temp_schema() GROUP BY relname;

  FOR copied IN SELECT * FROM copied_table LOOP
    EXECUTE format(
      'INSERT INTO public.%1$I AS kept SELECT * FROM %1$I
       ON CONFLICT (%2$s) DO UPDATE SET %3$s WHERE kept.* IS DISTINCT FROM excluded.*',
      copied.name, copied.key, copied.values);
  END LOOP;
  SET CONSTRAINTS ALL IMMEDIATE;
  -- The names of tables sort after those that they refer to.
  FOR copied IN SELECT * FROM copied_table ORDER BY name DESC LOOP
    FOR old_row IN EXECUTE format(
      'SELECT ctid FROM public.%1$I WHERE (%2$s) NOT IN (SELECT %2$s FROM %1$I)',
      copied.name, copied.key)
    LOOP
      BEGIN
        EXECUTE format('DELETE FROM public.%I WHERE ctid = $1', copied.name) USING old_row;
      EXCEPTION WHEN foreign_key_violation THEN
        NULL;
      END;
    END LOOP;
  END LOOP;
END $$`;
