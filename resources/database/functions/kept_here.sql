-- The days of which the owner said that nobody else kept them. The answer outlives the exercises that it was
-- about: these are others once the closing month changes.
CREATE FUNCTION kept_here() RETURNS datemultirange LANGUAGE sql STABLE AS $$
  SELECT coalesce((SELECT (metadata->>'kept_here')::datemultirange FROM public.fiscal_settings), '{}')
$$;
