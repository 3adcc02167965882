INSERT INTO qualification_rule
  (key, priority, title, description, default_rate, tva_deductible,
    requires_validation, default_memo, conditions, source) VALUES
  ('amende', 110, 'Amendes et pénalités',
    'Les amendes ne sont jamais déductibles du résultat.', 0, false, false, false,
    '[{"field": "expense_category", "op": "eq", "value": "amende"}]', 'factory'),
  ('debours', 108, 'Dépense avancée pour un client',
    'Le client rembourse la dépense avec sa TVA, que lui seul peut récupérer.',
    100, false, false, false,
    '[{"field": "expense_category", "op": "eq", "value": "debours_client"}]', 'factory'),
  ('depense_personnelle', 106, 'Dépense personnelle d’un associé',
    'L’associé rembourse la dépense avec sa TVA, que la société ne récupère pas.',
    100, false, false, false,
    '[{"field": "expense_category", "op": "eq", "value": "depense_personnelle_associe"}]', 'factory'),
  ('logement_loue', 104, 'Dépense pour un logement loué',
    'Un logement se loue sans TVA : celle de ses travaux et de ses autres dépenses n’est pas récupérable.',
    100, false, false, false,
    '[{"field": "for_let_dwelling", "op": "eq", "value": true}]', 'factory'),
  ('repas_seul', 100, 'Repas du dirigeant seul',
    'Déductible entre la valeur d’un repas pris à domicile et le plafond de l’année.',
    100, true, false, false,
    '[{"field": "expense_category", "op": "eq", "value": "restaurant_affaires"},
      {"field": "meal_details.meal_context", "op": "eq", "value": "seul"}]', 'factory'),
  ('carburant_propre', 95, 'Électricité et GPL d’un véhicule',
    'La TVA de l’électricité et du GPL est récupérable en entier, quel que soit le véhicule.',
    100, true, false, false,
    '[{"field": "expense_category", "op": "eq", "value": "carburant_vehicule"},
      {"field": "fuel_details.fuel_type", "op": "any", "value": ["electrique", "gpl"]}]', 'factory'),
  ('carburant_tourisme', 90, 'Carburant d’un véhicule de tourisme',
    'La TVA du carburant est récupérable à {car_fuel_vat} % pour un véhicule de tourisme.',
    100, true, false, false,
    '[{"field": "expense_category", "op": "eq", "value": "carburant_vehicule"},
      {"field": "fuel_details.vehicle_type", "op": "eq", "value": "vp"}]', 'factory'),
  -- Of a vehicle two rules fit, bought, leased or repaired: the user tells which it is.
  ('vehicule_tourisme', 85, 'Achat d’une voiture de tourisme',
    'La TVA d’un véhicule de tourisme n’est pas récupérable ; celle d’un utilitaire l’est.',
    100, false, true, false,
    '[{"field": "expense_category", "op": "eq", "value": "immo_corporelle_vehicule"}]', 'factory'),
  ('vehicule_utilitaire', 84, 'Achat d’un utilitaire',
    'La TVA d’un utilitaire est récupérable.', 100, true, true, false,
    '[{"field": "expense_category", "op": "eq", "value": "immo_corporelle_vehicule"}]', 'factory'),
  ('transport_personnes', 80, 'Transport de personnes',
    'La TVA des billets et des courses n’est pas récupérable.', 100, false, false, false,
    '[{"field": "expense_category", "op": "eq", "value": "deplacements"},
      {"field": "transport_details.transport_type", "op": "any",
       "value": ["train", "avion", "taxi", "vtc"]}]', 'factory'),
  ('location_tourisme', 70, 'Location d’un véhicule de tourisme',
    'La TVA de la location d’un véhicule de tourisme n’est pas récupérable.',
    100, false, false, false,
    '[{"field": "expense_category", "op": "eq", "value": "deplacements"},
      {"field": "transport_details.transport_type", "op": "eq", "value": "location"}]', 'factory'),
  -- Where nobody told the means of transport, the words do; else the next papers of a seller follow the first answer.
  ('deplacement_personnes', 69, 'Billet, course, hôtel ou voiture louée',
    'La TVA du transport de personnes et des nuits d’hôtel n’est pas récupérable ; celle des péages et des parkings l’est.',
    100, false, true, true,
    '[{"field": "expense_category", "op": "eq", "value": "deplacements"},
      {"field": "travel_kind", "op": "any", "value": ["persons", "unknown"]}]', 'factory'),
  ('deplacement_route', 68, 'Péage, parking ou utilitaire loué',
    'La TVA des péages, des parkings et des utilitaires loués est récupérable.', 100, true, true, true,
    '[{"field": "expense_category", "op": "eq", "value": "deplacements"},
      {"field": "travel_kind", "op": "any", "value": ["road", "unknown"]}]', 'factory'),
  -- The next rents of the same lessor follow the answer to the first.
  ('credit_bail_tourisme', 65, 'Crédit-bail d’une voiture de tourisme',
    'La TVA des loyers d’une voiture de tourisme n’est pas récupérable ; celle d’un utilitaire l’est.',
    100, false, true, true,
    '[{"field": "expense_category", "op": "eq", "value": "credit_bail_vehicule"}]', 'factory'),
  ('credit_bail_utilitaire', 64, 'Crédit-bail d’un utilitaire',
    'La TVA des loyers d’un utilitaire est récupérable.', 100, true, true, true,
    '[{"field": "expense_category", "op": "eq", "value": "credit_bail_vehicule"}]', 'factory'),
  -- Of a repair only one fits where its paper tells the kind; the next ones of the same garage follow the answer.
  ('entretien_tourisme', 63, 'Entretien d’une voiture de tourisme',
    'La TVA des réparations et des pièces d’une voiture de tourisme n’est pas récupérable ; celle d’un utilitaire l’est.',
    100, false, true, true,
    '[{"field": "expense_category", "op": "eq", "value": "entretien_reparation"},
      {"field": "repaired_vehicle", "op": "any", "value": ["vp", "unknown"]}]', 'factory'),
  ('entretien_utilitaire', 62, 'Entretien d’un utilitaire',
    'La TVA de l’entretien d’un utilitaire est récupérable.', 100, true, true, true,
    '[{"field": "expense_category", "op": "eq", "value": "entretien_reparation"},
      {"field": "repaired_vehicle", "op": "any", "value": ["vu", "unknown"]}]', 'factory'),
  ('hebergement', 60, 'Hébergement',
    'La TVA de l’hébergement du dirigeant et des salariés n’est pas récupérable.',
    100, false, false, false,
    '[{"field": "expense_category", "op": "eq", "value": "hebergement"}]', 'factory'),
  ('cadeaux', 50, 'Cadeaux de plus de {gift_with_vat} €',
    'Au-delà de {gift_with_vat} € par bénéficiaire et par an, la TVA d’un cadeau n’est pas récupérable.',
    100, false, false, false,
    '[{"field": "expense_category", "op": "eq", "value": "dons"},
      {"field": "montants.ttc", "op": "gt", "value": "{gift_with_vat}"}]', 'factory'),
  ('bureau_domicile', 40, 'Bureau à domicile',
    'Seule la part du logement qui sert à l’activité est déductible : 100 % si la société ne loue que le bureau.',
    20, false, true, true,
    '[{"field": "expense_category", "op": "eq", "value": "loyer"},
      {"field": "rent_details.local_type", "op": "eq", "value": "domicile"}]', 'factory'),
  ('depense_mixte', 30, 'Téléphone et internet à usage mixte',
    'La facture est au nom du dirigeant : seule la part professionnelle est déductible.',
    50, true, true, true,
    '[{"field": "expense_category", "op": "eq", "value": "telecom"},
      {"field": "addressed_to_manager", "op": "eq", "value": true}]', 'factory'),
  ('standard', 0, 'Dépense professionnelle',
    'La dépense est déductible en entier.', 100, true, false, false, '[]', 'factory');

-- Its bracket is that of the law, unless the company chooses another.
UPDATE qualification_rule SET deduction_mode = 'bracket' WHERE key = 'repas_seul';

-- Cars that carry customers or pupils for a living give their VAT back.
UPDATE qualification_rule SET description = description ||
  ' Pour un taxi, un transport de personnes ou une auto-école, choisissez l’utilitaire.'
WHERE key IN ('carburant_tourisme', 'vehicule_tourisme', 'credit_bail_tourisme', 'entretien_tourisme');

UPDATE qualification_rule SET description = description ||
  ' Pour la voiture d’un client, choisissez la dépense professionnelle.'
WHERE key = 'entretien_tourisme';

-- Signs that French sets apart stay on the line of their word.
UPDATE qualification_rule SET
  title = regexp_replace(title, ' ([:;%€])', U&'\00A0\\1', 'g'),
  description = regexp_replace(description, ' ([:;%€])', U&'\00A0\\1', 'g');

-- The user's own rules stay, and what the user chose for one of these.
INSERT INTO qualification_rule SELECT * FROM public.qualification_rule WHERE source = 'user'
ON CONFLICT DO NOTHING;
UPDATE qualification_rule shipped SET
  enabled = chosen.enabled, priority = chosen.priority, deduction_mode = chosen.deduction_mode,
  default_rate = chosen.default_rate, bracket_floor = chosen.bracket_floor,
  bracket_ceiling = chosen.bracket_ceiling, tva_deductible = chosen.tva_deductible,
  requires_validation = chosen.requires_validation, default_memo = chosen.default_memo
FROM public.qualification_rule chosen
WHERE chosen.key = shipped.key AND EXISTS (
  SELECT FROM audit_change WHERE table_name = 'qualification_rule' AND row_id = chosen.key);
