-- Who sends money is judged by the bills of fees, which are few among thousands.
CREATE INDEX ON document (id) WHERE metadata ->> 'accounting_category' = 'services_bancaires';
CREATE INDEX ON source_file (id) WHERE extract_json ->> 'description'
  ~* '\m(commissions?|frais de (vente|transaction|plateforme|place de march[eé])s?|retenue?s? sur (vos|les|mes) (versements|ventes|paiements))\M';
