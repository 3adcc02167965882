-- The first day that a paper of a till, a service or a shop tells of. One that doesn't say it goes on from the paper before:
-- the first one, or one after a gap, has its month, which may have ended some days before.
CREATE FUNCTION sold_since(paper document) RETURNS date LANGUAGE sql STABLE AS $$
  SELECT coalesce(paper.sold_from, greatest(date_trunc('month', paper.sold_until - 3)::date, (
    SELECT max(before.sold_until) + 1 FROM public.document before
    WHERE before.sales_source_id = paper.sales_source_id AND before.sold_until < paper.sold_until
      AND public.counts(before))))
$$;
