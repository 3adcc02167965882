-- Rows that an action changed, as they stand now; those that are gone are left out.
CREATE FUNCTION touched_rows(correlation_id text)
RETURNS TABLE (table_name text, row_id text, content jsonb)
LANGUAGE plpgsql STABLE AS $$
#variable_conflict use_column
DECLARE
  touched record;
BEGIN
  FOR touched IN
    SELECT change.table_name AS name, array_agg(DISTINCT change.row_id) AS ids,
      (SELECT CASE WHEN count(*) = 1
          THEN min(format('%1$I::text, to_jsonb(t) FROM public.%2$I t WHERE %1$I = ANY ($1::%3$s[])',
            attname, change.table_name, format_type(atttypid, atttypmod)))
          ELSE format('%1$s, to_jsonb(t) FROM public.%2$I t WHERE %1$s = ANY ($1)',
            format('concat_ws('':'', %s)', string_agg(quote_ident(attname), ', ' ORDER BY attnum)),
            change.table_name)
        END
        FROM pg_index JOIN pg_attribute ON attrelid = indrelid AND attnum = ANY (indkey)
        WHERE indisprimary AND indrelid = format('public.%I', change.table_name)::regclass) AS rows
    FROM public.audit_change change WHERE change.correlation_id = $1 GROUP BY change.table_name
  LOOP
    RETURN QUERY EXECUTE format('SELECT %L, %s', touched.name, touched.rows) USING touched.ids;
  END LOOP;
END $$;
