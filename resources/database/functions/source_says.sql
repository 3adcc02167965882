-- What its owner said of a till, a card service or a shop on the net for a day: about "invoices", "deposits", or another
-- one by its id. Nothing before he was asked.
CREATE FUNCTION source_says(source sales_source, about text, day date) RETURNS text LANGUAGE sql STABLE AS $$
  SELECT told ->> 'answer' FROM jsonb_array_elements(source.answers) AS told
  WHERE told ->> 'about' = $2 AND coalesce(told ->> 'since', '') <= to_char(day, 'YYYY-MM-DD')
  ORDER BY told ->> 'since' DESC NULLS LAST LIMIT 1
$$;
