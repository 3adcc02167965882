-- Who sent money, as the bank words it: without numbers, and without what it writes of any transfer.
CREATE FUNCTION payer_words(label text) RETURNS text LANGUAGE sql IMMUTABLE AS $$
  SELECT nullif(btrim(regexp_replace(regexp_replace(lower(label), '\S*\d\S*', ' ', 'g'),
    '([^[:alpha:]]|\m(vir|virements?|sepa|re[cç]u|inst|instantan[eé]|verst|versements?|solde|ref|de|du)\M)+', ' ', 'g')), '')
$$;
