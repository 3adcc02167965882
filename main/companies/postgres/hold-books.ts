/**
 * Takes all tables and views for the transaction that replaces them. Screens and the agent read on
 * meanwhile: whoever holds one and doesn't give way soon loses the connection, or each would wait for
 * the other.
 */
export const holdBooks = `DO $$
DECLARE books regclass;
BEGIN
  SET LOCAL lock_timeout = '500ms';
  FOR books IN SELECT oid FROM pg_class
    WHERE relnamespace = 'public'::regnamespace AND relkind IN ('r', 'p', 'v')
  LOOP
    LOOP
      BEGIN
        EXECUTE format('LOCK %s IN ACCESS EXCLUSIVE MODE', books);
        EXIT;
      EXCEPTION WHEN lock_not_available OR deadlock_detected THEN
        PERFORM pg_terminate_backend(pid) FROM pg_stat_activity
          WHERE datname = current_database() AND usename IS NOT NULL AND pid <> pg_backend_pid()
            AND pid IN (SELECT pid FROM pg_locks WHERE locktype = 'relation');
      END;
    END LOOP;
  END LOOP;
  SET LOCAL lock_timeout = 0;
END $$`;
