-- These addresses stand for no file: a company whose folder moves keeps them as they are.
CREATE FUNCTION keep_internal_address() RETURNS trigger LANGUAGE plpgsql AS $$
BEGIN
  IF coalesce(current_setting('tolvo.correlation_id', true), '') = '' THEN
    NEW.storage_url := OLD.storage_url;
  END IF;
  RETURN NEW;
END $$;

CREATE TRIGGER keep_internal_address BEFORE UPDATE OF storage_url ON source_file
  FOR EACH ROW WHEN (OLD.storage_url LIKE 'internal://%')
  EXECUTE FUNCTION keep_internal_address();
