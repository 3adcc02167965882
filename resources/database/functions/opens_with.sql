-- What an account held before the first movement of a statement, in euros.
CREATE FUNCTION opens_with(statement_id text) RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT sum(amount) FROM (
    -- The postes of one statement share its account.
    SELECT DISTINCT ON (poste) amount - (
      SELECT coalesce(sum(amount), 0) FROM public.bank_transaction t
      WHERE document_id = $1 AND extract_index < place - 1
        AND coalesce(metadata ->> 'poste', 'PRINCIPAL') = poste) AS amount
    FROM public.v_printed_balance
    WHERE document_id = $1 AND currency = 'EUR'
    ORDER BY poste, place) opening
$$;
