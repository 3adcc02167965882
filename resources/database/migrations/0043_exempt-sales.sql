-- Who sells care or lessons owes no VAT, however much that is: null until somebody says so.
ALTER TABLE fiscal_settings ADD COLUMN ventes_exonerees boolean;
