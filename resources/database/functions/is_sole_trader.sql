-- The form's name is the one that the settings offer.
CREATE FUNCTION is_sole_trader(day date DEFAULT current_date) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT legal_form IS NOT DISTINCT FROM 'Entrepreneur individuel' FROM public.settings_on($1)
$$;
