-- Whether a piece counts: it is no draft, and was neither put aside nor taken back. Who asks about money adds those that
-- were taken back: the 120 that were paid for one have to come back.
CREATE FUNCTION counts(piece document) RETURNS boolean LANGUAGE sql IMMUTABLE AS $$
  SELECT piece.stage NOT IN ('draft', 'rejected', 'reversed', 'cancelled')
$$;
