-- Whether the entries of a piece are due: what it is is known, whether it was paid or not.
CREATE FUNCTION is_ready(piece document) RETURNS boolean LANGUAGE sql IMMUTABLE AS $$
  SELECT piece.stage IN ('qualified', 'reconciled', 'posted', 'done')
$$;
