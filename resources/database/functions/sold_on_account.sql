-- What a till's closing counts "en compte", to be billed: as it prints it, else what no means of payment explains.
CREATE FUNCTION sold_on_account(closing document) RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT coalesce((public.closing_means(closing) ->> 'later')::numeric, public.untold_sales(closing))
$$;
