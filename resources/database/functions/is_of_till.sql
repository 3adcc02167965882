-- "Clients de passage", "Clientèle du marché": who paid at the till, or through a platform, is nobody's debtor.
CREATE FUNCTION is_of_till(party text) RETURNS boolean LANGUAGE sql IMMUTABLE AS $$
  SELECT coalesce(party ~* '^client(s|[eè]le)?\M', false)
$$;
