-- What a company lives on: its sales (70), and a landlord's rents (752).
CREATE FUNCTION is_turnover(account_code text) RETURNS boolean LANGUAGE sql IMMUTABLE AS $$
  SELECT account_code ~ '^(70|752)'
$$;
