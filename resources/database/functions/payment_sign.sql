-- Side of the movement that pays a piece: 1 for money that comes in, 0 for what nobody pays.
CREATE FUNCTION payment_sign(piece document) RETURNS integer LANGUAGE sql STABLE AS $$
  SELECT CASE WHEN piece.metadata ? 'is_refund' THEN -1 ELSE 1 END * CASE
    WHEN piece.amount = 0 THEN 0
    WHEN piece.nature IN ('FACTURE_CLIENT', 'ACOMPTE_CLIENT', 'AVOIR_FOURNISSEUR') THEN 1
    WHEN piece.nature IN ('FACTURE_FOURNISSEUR', 'ACOMPTE_FOURNISSEUR', 'AVOIR_CLIENT', 'FRAIS',
      'BULLETIN_PAIE', 'AVIS_FISCAL') OR piece.metadata ->> 'type_od' = 'ik_bareme' THEN -1
    ELSE 0 END
$$;
