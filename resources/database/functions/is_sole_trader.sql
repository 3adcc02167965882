-- The form's name is the one that the settings offer.
CREATE FUNCTION is_sole_trader() RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT EXISTS (SELECT FROM company WHERE legal_form = 'Entrepreneur individuel')
$$;
