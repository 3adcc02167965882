-- The first days of exercises, as far as the owner said that somebody else kept them. Returns of each month and
-- quarter tell it too; a yearly one, or none at all, can't.
CREATE FUNCTION kept_elsewhere() RETURNS datemultirange LANGUAGE sql STABLE AS $$
  SELECT coalesce((SELECT (metadata->>'kept_elsewhere')::datemultirange FROM public.fiscal_settings), '{}')
$$;
