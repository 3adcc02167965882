-- What a till's closing tells as paid neither by card nor in cash, vouchers or cheques, nor as sold on account: mostly
-- orders of a platform that the till is tied to. Nothing where it doesn't tell its cards.
CREATE FUNCTION untold_sales(closing document) RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT coalesce(closing.amount - (means ->> 'card')::numeric - coalesce((means ->> 'vouchers')::numeric, 0)
    - coalesce((means ->> 'cheque')::numeric, 0) - coalesce((means ->> 'later')::numeric, 0) - coalesce((
      SELECT sum(item.amount) FROM public.reconciliation_item item
      JOIN public.reconciliation_group recon ON recon.id = group_id AND txn_id IS NULL
      WHERE doc_id = closing.id), 0), 0)
  FROM public.closing_means(closing) AS means
$$;
