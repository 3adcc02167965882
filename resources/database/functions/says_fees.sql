-- Whether a text tells of fees or commissions as card services and platforms bill them. An index holds the files of
-- which it is true: other words want a new one.
CREATE FUNCTION says_fees(words text) RETURNS boolean LANGUAGE sql IMMUTABLE AS $$
  SELECT words ~* '\m(commissions?|frais de (vente|transaction|plateforme|place de march[eé])s?|retenue?s? sur (vos|les|mes) (versements|ventes|paiements))\M'
$$;
