-- Whether a movement keeps its place where another `statement` tells it too: it was booked already, or its own statement
-- stands before that one. Who left movements out once is compared with whichever statement holds them now, and what was
-- kept beside each other isn't asked about again from the other side.
CREATE FUNCTION counts_before(movement bank_transaction, statement document) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT other.id <> statement.id AND public.counts(other)
    AND (public.stands_before(other, statement) OR public.is_booked(movement)
      OR statement.metadata #>> '{answers,duplicate_movements,answer}' = 'drop')
    AND NOT jsonb_path_exists(other.metadata,
      '$.answers.duplicate_movements ? (@.answer == "keep").about[*] ? (@ starts with $movement)',
      jsonb_build_object('movement', concat(movement.value_date, ' ', movement.label, ' ')))
  FROM public.document other WHERE other.id = movement.document_id
$$;
