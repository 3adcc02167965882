-- Whose money it was, as the bank words it: without numbers and months, and without what it writes of any transfer.
-- "TVA FEVRIER" comes after "TVA JANVIER".
CREATE FUNCTION payer_words(label text) RETURNS text LANGUAGE sql IMMUTABLE AS $$
  SELECT nullif(btrim(regexp_replace(regexp_replace(lower(label), '\S*\d\S*', ' ', 'g'),
    '([^[:alpha:]]|\m(vir|virements?|sepa|re[cç]u|inst|instantan[eé]|verst|versements?|solde|ref|de|du'
    '|janv(ier)?|f[eé]v(r(ier)?)?|mars|avr(il)?|mai|juin|juil(let)?|ao[uû]t|sept(embre)?|oct(obre)?|nov(embre)?'
    '|d[eé]c(embre)?)\M)+', ' ', 'g')), '')
$$;
