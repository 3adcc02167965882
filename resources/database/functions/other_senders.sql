-- Who else sent money around the day of each of these movements, as the bank words it: a closing may bear his name.
-- Asked for all of a list at once: patterns are slow, and the same texts stand around each of them.
CREATE FUNCTION other_senders(movements text[]) RETURNS TABLE (movement text, others text[])
LANGUAGE sql STABLE AS $$
  WITH asked AS MATERIALIZED (
    SELECT id, value_date AS day, public.payer_words(label) AS words FROM public.bank_transaction WHERE id = ANY ($1)),
  near AS MATERIALIZED (
    SELECT DISTINCT asked.id AS movement, label FROM asked
    JOIN public.bank_transaction txn ON txn.amount > 0 AND value_date BETWEEN day - 62 AND day + 62),
  wording AS MATERIALIZED (
    SELECT label, public.payer_words(label) AS words FROM (SELECT DISTINCT label FROM near) AS one)
  SELECT id, ARRAY(
    SELECT DISTINCT wording.words FROM near JOIN wording USING (label)
    WHERE near.movement = asked.id AND wording.words <> coalesce(asked.words, ''))
  FROM asked
$$;
