-- Which invoices are paid in full is told from this alone.
CREATE INDEX ON document (id, amount)
  WHERE nature IN ('FACTURE_CLIENT', 'FACTURE_FOURNISSEUR', 'ACOMPTE_CLIENT', 'ACOMPTE_FOURNISSEUR')
    AND stage IN ('qualified', 'reconciled', 'posted', 'done');
