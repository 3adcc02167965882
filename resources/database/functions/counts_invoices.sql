-- Which invoices a till, a card service or a shop on the net counts too, as its owner said for that day: 'all', 'paid'
-- there or by card, or 'none'. Nothing before he was asked.
CREATE FUNCTION counts_invoices(source third_party, says text, day date) RETURNS text LANGUAGE sql STABLE AS $$
  SELECT told ->> 'which' FROM jsonb_array_elements(source.metadata -> 'counts_invoices') AS told
  WHERE told ->> 'says' IS NOT DISTINCT FROM says AND coalesce(told ->> 'since', '') <= to_char(day, 'YYYY-MM-DD')
  ORDER BY told ->> 'since' DESC NULLS LAST LIMIT 1
$$;
