-- Day of the month on which VAT is due: by department, legal form and SIREN. What the user told,
-- from the company's professional space, comes first.
CREATE FUNCTION vat_due_day() RETURNS integer LANGUAGE sql STABLE AS $$
  SELECT coalesce(
    (SELECT (metadata ->> 'vat_due_day')::integer FROM public.fiscal_settings),
    (SELECT CASE
        -- The family name would tell more: the earlier day is right for everybody.
        WHEN legal_form ~* '^entrepreneur individuel' THEN CASE WHEN paris THEN 15 ELSE 16 END
        WHEN legal_form ~* '^association' THEN 24
        WHEN legal_form ~* '^(SA|société anonyme)\M(?! simplifi| par actions)' THEN
          CASE WHEN paris AND number < 75 THEN 23 ELSE 24 END
        WHEN paris AND number < 69 THEN 19
        WHEN paris AND number < 79 THEN 20
        ELSE 21 END
      FROM (SELECT legal_form, left(siren, 2)::integer AS number,
          -- An address is one line of text: its postcode is the last number of five digits.
          coalesce(substring(address ->> 'street' FROM '.*\m(\d{5})\M'), '') ~ '^(75|92|93|94)' AS paris
        FROM public.company) AS known),
    21)
$$;
