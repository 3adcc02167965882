INSERT INTO ref_fiscal_obligation_rule
  (id, form_code, is_optional, regime_imposition, regime_fiscal, assujetti_tva, periodicite_tva)
VALUES
  (1, 'CA3', false, NULL, NULL, true, 'MENSUEL'),
  (2, 'CA3', false, NULL, NULL, true, 'TRIMESTRIEL'),
  (3, 'CA12', false, NULL, NULL, true, 'SIMPLIFIE'),
  (4, '2571', false, '{IS}', NULL, NULL, NULL),
  (5, '2572', false, '{IS}', NULL, NULL, NULL),
  (6, '2065', false, '{IS}', NULL, NULL, NULL),
  (7, '2065BIS', true, '{IS}', NULL, NULL, NULL),
  (8, 'LIASSE_RN', false, NULL, '{RN}', NULL, NULL),
  (9, 'LIASSE_RSI', false, NULL, '{RSI}', NULL, NULL),
  (10, 'DAS2', false, NULL, NULL, NULL, NULL),
  -- It goes with the return of the result, which a micro business has none of.
  (11, 'DECLOYER', false, NULL, '{RN,RSI}', NULL, NULL),
  (12, 'REVENU_DIRIGEANT', false, NULL, NULL, NULL, NULL),
  (14, '3514', false, NULL, NULL, true, 'SIMPLIFIE');

-- Partnerships deposit theirs only when companies alone own them, which nobody tells here. While the form isn't
-- known, which an empty list stands for, corporate tax makes it likely.
INSERT INTO ref_fiscal_obligation_rule (id, form_code, regime_imposition, legal_form) VALUES
  (13, 'DEPOT_COMPTES', NULL, '{SARL,EURL,SAS,SASU,SA,SELARL,SELAS}'),
  (15, 'DEPOT_COMPTES', '{IS}', '{}');
