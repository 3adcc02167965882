-- A figure of the law as it is on a day.
CREATE FUNCTION law(figure text, day date) RETURNS numeric LANGUAGE plpgsql STABLE STRICT AS $$
DECLARE
  found_value numeric := (
    SELECT value FROM public.ref_law WHERE name = $1 AND valid_from <= $2 ORDER BY valid_from DESC LIMIT 1);
BEGIN
  IF found_value IS NULL THEN RAISE 'The law has no figure "%" on %', figure, day; END IF;
  RETURN found_value;
END $$;
