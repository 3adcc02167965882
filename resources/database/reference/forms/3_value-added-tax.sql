INSERT INTO printed_cell VALUES
  ('CA3', 10, 0, 'A – Montant des opérations réalisées'),
  ('CA3', 20, 1, 'Opérations taxées (HT)'),
  ('CA3', 130, 1, 'Opérations non taxées'),
  ('CA3', 300, 0, 'B – Décompte de la TVA à payer'),
  ('CA3', 310, 1, 'TVA brute'),
  ('CA3', 600, 1, 'TVA déductible'),
  ('CA3', 750, 1, 'Crédit'),
  ('CA3', 800, 1, 'Taxe à payer'),
  ('CA12', 10, 0, 'I – TVA brute'),
  ('CA12', 20, 1, 'Opérations non imposables'),
  ('CA12', 100, 1, 'Opérations imposables'),
  ('CA12', 400, 0, 'II – TVA déductible'),
  ('CA12', 500, 0, 'III – TVA nette'),
  ('CA12', 600, 0, 'Solde excédentaire et total à payer'),
  ('3514', 10, 0, 'Acompte de TVA');

-- What is sold and bought, without tax. Credit notes have lines of their own: no amount is negative.
INSERT INTO printed_cell
SELECT form, place, 1, label, 'BASE_HT', box || '_BASE_HT', rule
FROM (VALUES
  ('CA3', 30, 'A1', 'Ventes, prestations de services', 'base - monaco'),
  ('CA3', 40, 'A2', 'Autres opérations imposables',
    'base cession_immobilisation lasm_immo lasm_stock lasm_services sous_traitance_btp '
    'dechets_recuperation telecom_autoliq quotas_ges retenue_auteur'),
  ('CA3', 50, 'A3',
    'Achats de prestations de services réalisés auprès d’un assujetti non établi en '
    'France (article 283-2 du code général des impôts)',
    'base services_non_etabli_283_2 autoliquidation_283_2'),
  ('CA3', 60, 'A4', 'Importations (autres que les produits pétroliers)',
    '> = I1_BASE_HT + I2_BASE_HT + I3_BASE_HT + I4_BASE_HT + I5_BASE_HT + I6_BASE_HT'),
  ('CA3', 70, 'A5', 'Sorties de régime fiscal suspensif (autres que les produits pétroliers)',
    'base sortie_regime_suspensif'),
  ('CA3', 80, 'B1', 'Mises à la consommation de produits pétroliers', 'base mac_petrole'),
  ('CA3', 90, 'B2', 'Acquisitions intracommunautaires', 'base acquisition_intracom'),
  ('CA3', 100, 'B3', 'Achats d’électricité, de gaz naturel, de chaleur ou de froid imposables en '
    'France', '?'),
  ('CA3', 110, 'B4', 'Achats de biens ou de prestations de services réalisés auprès d’un assujetti '
    'non établi en France (article 283-1 du code général des impôts)',
    'base assujetti_non_etabli autoliquidation_283_1'),
  ('CA3', 120, 'B5', 'Régularisations (important : cf. notice)', 'base-'),
  ('CA3', 140, 'E1', 'Exportations hors UE', 'base export_hors_ue /7'),
  ('CA3', 150, 'E2', 'Autres opérations non imposables',
    'base - autres_non_imposables franchise transmission_universalite prestation_etranger '
    'sous_traitance_btp dechets_recuperation telecom_autoliq quotas_ges /7'),
  ('CA3', 160, 'E3', 'Ventes à distance taxables dans un autre État membre au profit des personnes '
    'non assujetties – Ventes B to C', 'base vad_autre_em /7'),
  ('CA3', 170, 'E4', 'Importations (autres que les produits pétroliers)', '?'),
  ('CA3', 180, 'E5', 'Sorties de régime fiscal suspensif (autres que les produits pétroliers)',
    '?'),
  ('CA3', 190, 'E6', 'Importations placées sous régime fiscal suspensif (autres que les produits '
    'pétroliers)', '?'),
  ('CA3', 200, 'F1', 'Acquisitions intracommunautaires', '?'),
  ('CA3', 210, 'F2', 'Livraisons intracommunautaires à destination d’une personne assujettie – '
    'Ventes B to B', 'base livraison_intracom /7'),
  ('CA3', 220, 'F3', 'Livraisons d’électricité, de gaz naturel, de chaleur ou de froid non '
    'imposables en France', 'base energie_non_imposable /7'),
  ('CA3', 230, 'F4', 'Mises à la consommation de produits pétroliers', '?'),
  ('CA3', 240, 'F5', 'Importations de produits pétroliers placées sous régime fiscal suspensif',
    '?'),
  ('CA3', 250, 'F6', 'Achats en franchise', '?'),
  ('CA3', 260, 'F7', 'Ventes de biens ou prestations de services réalisées par un assujetti non '
    'établi en France (article 283-1 du code général des impôts)', '?'),
  ('CA3', 270, 'F8', 'Régularisations (important : cf. notice)', 'base- /7'),
  ('CA3', 280, 'F9', 'Opérations internes réalisées entre membres d’un assujetti unique', '?'),
  ('CA12', 30, '01', 'Achats en franchise', '?'),
  ('CA12', 40, '02', 'Exportations hors UE', 'base export_hors_ue /7'),
  ('CA12', 50, '03', 'Autres opérations non imposables',
    'base - autres_non_imposables franchise transmission_universalite prestation_etranger '
    'sous_traitance_btp dechets_recuperation telecom_autoliq quotas_ges /7'),
  ('CA12', 60, '3A', 'Ventes à distance taxables dans un autre État membre',
    'base vad_autre_em /7'),
  ('CA12', 70, '3B', 'Mises à la consommation de produits pétroliers', '?'),
  ('CA12', 80, '04', 'Livraisons intracommunautaires à destination d’une personne assujettie',
    'base livraison_intracom /7'),
  ('CA12', 85, '4B', 'Ventes réalisées par un assujetti non établi en France', '?'),
  ('CA12', 90, '4D', 'Livraisons d’énergie non imposables en France',
    'base energie_non_imposable /7')
) AS line (form, place, box, label, rule);

-- What the tax is counted on, and the tax itself. "lines" stands behind "base" and "tax".
INSERT INTO printed_cell
SELECT form, place + shift, 2, label, column_type, box || '_' || column_type,
  CASE WHEN lines = '?' THEN lines ELSE measure || ' ' || lines END
FROM (VALUES ('BASE_HT', 'base', 0), ('TAXE', 'tax', 1)) AS column_of (column_type, measure, shift),
(VALUES
  ('CA3', 320, '08', 'Taux normal 20 %', '20.00 !importation !mac_petrole !retenue_auteur'),
  ('CA3', 330, '09', 'Taux réduit 5,5 %', '5.50 !importation'),
  ('CA3', 340, '9B', 'Taux réduit 10 %', '10.00 @france_continentale @dom !importation !retenue_auteur'),
  ('CA3', 350, '10', 'Taux normal 8,5 %', '8.50 !importation'),
  ('CA3', 360, '11', 'Taux réduit 2,1 %', '2.10 @dom !importation'),
  ('CA3', 370, 'T1', 'Opérations réalisées dans les DOM et imposables au taux de 1,75 %', '1.75'),
  ('CA3', 380, 'T2', 'Opérations réalisées dans les DOM et imposables au taux de 1,05 %',
    '1.05 !importation'),
  ('CA3', 390, 'TC', 'Opérations réalisées en Corse et imposables au taux de 13 %',
    '13.00 @corse !mac_petrole'),
  ('CA3', 400, 'T3', 'Opérations réalisées en Corse et imposables au taux de 10 %',
    '10.00 @corse !importation !retenue_auteur'),
  ('CA3', 410, 'T4', 'Opérations réalisées en Corse et imposables au taux de 2,1 %',
    '2.10 @corse !importation'),
  ('CA3', 420, 'T5', 'Opérations réalisées en Corse et imposables au taux de 0,9 %', '0.90'),
  ('CA3', 430, 'T6', 'Opérations réalisées en France continentale au taux de 2,1 %',
    '2.10 @france_continentale !importation'),
  ('CA3', 440, 'T7', 'Retenue de TVA sur droits d’auteur', 'retenue_auteur'),
  ('CA3', 450, '13', 'Anciens taux', '13.00 @france_continentale @dom !mac_petrole'),
  ('CA3', 460, 'P1', 'Produits pétroliers : taux normal 20 %', '20.00 mac_petrole'),
  ('CA3', 470, 'P2', 'Produits pétroliers : taux réduit 13 %', '13.00 mac_petrole'),
  ('CA12', 110, '5A', 'Taux normal 20 %', '20.00 - monaco'),
  ('CA12', 120, '5B', 'Taux normal 20 % sur les produits pétroliers', '20.00 mac_petrole'),
  ('CA12', 130, '06', 'Taux réduit 5,5 %', '5.50 - monaco'),
  ('CA12', 140, '6C', 'Taux réduit 10 %', '10.00 @france_continentale @dom - monaco'),
  ('CA12', 150, '07', 'DOM : taux normal 8,5 %', '8.50 -'),
  ('CA12', 160, '08', 'DOM : taux réduit 2,1 %', '2.10 @dom -'),
  ('CA12', 190, '10', 'Anciens taux', '13.00 @france_continentale @dom -'),
  ('CA12', 180, '9A', 'Taux réduit 13 % sur les produits pétroliers', '13.00 mac_petrole'),
  ('CA12', 200, 'AA', 'Achats d’électricité, de gaz naturel, de chaleur ou de froid imposables en '
    'France', '?'),
  ('CA12', 210, 'AB',
    'Achats de biens ou de prestations de services réalisés auprès d’un assujetti '
    'non établi en France (article 283-1 du code général des impôts)',
    'assujetti_non_etabli autoliquidation_283_1'),
  ('CA12', 220, 'AC', 'Achats de prestations de services réalisés auprès d’un assujetti non établi '
    'en France (article 283-2 du code général des impôts)',
    'services_non_etabli_283_2 autoliquidation_283_2'),
  ('CA12', 230, '11', 'Cessions d’immobilisations', 'cession_immobilisation'),
  ('CA12', 240, '12', 'Livraisons à soi-même', 'lasm_immo lasm_stock lasm_services'),
  ('CA12', 250, '13', 'Autres opérations imposables',
    'sous_traitance_btp dechets_recuperation telecom_autoliq quotas_ges retenue_auteur')
) AS line (form, place, box, label, lines);

-- The tax office fills these in from what customs told it, and its figures hold: the tax follows from what somebody
-- copies from there, and so does what is deducted.
INSERT INTO printed_cell
SELECT 'CA3', place + shift, 2, 'Importations : ' || label, column_type, box || '_' || column_type,
  CASE column_type WHEN 'TAXE' THEN '> ' || rate || '% ' || box || '_BASE_HT' ELSE 'base ' || rate || ' importation' END
FROM (VALUES ('BASE_HT', 0), ('TAXE', 1)) AS column_of (column_type, shift),
(VALUES
  (480, 'I1', 'taux normal 20 %', '20.00'),
  (490, 'I2', 'taux réduit 10 %', '10.00'),
  (500, 'I3', 'taux réduit 8,5 %', '8.50'),
  (510, 'I4', 'taux réduit 5,5 %', '5.50'),
  (520, 'I5', 'taux réduit 2,1 %', '2.10'),
  (530, 'I6', 'taux réduit 1,05 %', '1.05')
) AS line (place, box, label, rate);
INSERT INTO printed_cell VALUES
  ('CA3', 901, 1, 'TVA sur importations, d’après les comptes', 'EDI', 'importations', 'tax importation'),
  ('CA3', 902, 1, 'Ce que le site des impôts y change', 'EDI', 'importations_ecart',
    '= I1_TAXE + I2_TAXE + I3_TAXE + I4_TAXE + I5_TAXE + I6_TAXE - importations');

-- One line of the yearly return holds all special rates.
INSERT INTO printed_cell
SELECT 'CA12', 900 + place, 2, label, 'EDI', name || '_' || measure, measure || ' ' || lines
FROM (VALUES ('base'), ('tax')) AS column_of (measure),
(VALUES
  (1, 'metropole_210', 'Taux de 2,1 % en France continentale', '2.10 @france_continentale -'),
  (2, 'corse_210', 'Taux de 2,1 % en Corse', '2.10 @corse -'),
  (3, 'corse_090', 'Taux de 0,9 % en Corse', '0.90 -'),
  (4, 'corse_1000', 'Taux de 10 % en Corse', '10.00 @corse -'),
  (5, 'corse_1300', 'Taux de 13 % en Corse', '13.00 @corse -'),
  (6, 'dom_175', 'Taux de 1,75 % dans les DOM', '1.75 -'),
  (7, 'dom_105', 'Taux de 1,05 % dans les DOM', '1.05 -')
) AS special (place, name, label, lines);
INSERT INTO printed_cell
SELECT 'CA12', place, 2, 'Opérations imposables à un taux particulier', column_type,
  '09_' || column_type,
  '> = ' || (SELECT string_agg(ref, ' + ') FROM printed_cell
    WHERE column_type = 'EDI' AND ref LIKE '%\_' || measure)
FROM (VALUES (170, 'BASE_HT', 'base'), (171, 'TAXE',
    'tax')) AS column_of (place, column_type, measure);

INSERT INTO printed_cell
SELECT form, place, CASE form WHEN 'CA3' THEN 2 ELSE 1 END, label, 'TAXE', box || '_TAXE', rule
FROM (VALUES
  ('CA3', 540, '15', 'TVA antérieurement déduite à reverser', 'C 4456 !44567 !44568 lines of 22A'),
  ('CA3', 550, '5B', 'Sommes à ajouter, y compris acompte congés', '?'),
  ('CA3', 560, '16', 'Total de la TVA brute due (lignes 08 à 5B)',
    '= 08_TAXE + 09_TAXE + 9B_TAXE + 10_TAXE + 11_TAXE + T1_TAXE + T2_TAXE + TC_TAXE + T3_TAXE '
    '+ T4_TAXE + T5_TAXE + T6_TAXE + T7_TAXE + 13_TAXE + P1_TAXE + P2_TAXE + I1_TAXE + I2_TAXE '
    '+ I3_TAXE + I4_TAXE + I5_TAXE + I6_TAXE + 15_TAXE + 5B_TAXE'),
  ('CA3', 570, '17', 'Dont TVA sur acquisitions intracommunautaires', 'tax acquisition_intracom'),
  ('CA3', 580, '18', 'Dont TVA sur opérations à destination de Monaco', 'tax monaco'),
  ('CA3', 610, '19', 'Biens constituant des immobilisations', 'D 44562 !deduction_omise lines of 22A'),
  ('CA3', 620, '20', 'Autres biens et services',
    'D 4456 !44562 !44567 !44568 !deduction_omise lines with importations_ecart of 22A'),
  ('CA3', 630, '21', 'Autre TVA à déduire', 'tax- /4452 /4457 /4456'),
  ('CA3', 640, '22', 'Report du crédit apparaissant ligne 27 de la précédente déclaration',
    '> < 27_TAXE CA12:51_TAXE opening 44567'),
  ('CA3', 650, '2C', 'Sommes à imputer, y compris acompte congés', '?'),
  ('CA3', 670, '23', 'Total TVA déductible (lignes 19 à 2C)',
    '= 19_TAXE + 20_TAXE + 21_TAXE + 22_TAXE + 2C_TAXE'),
  ('CA3', 680, '24', 'Dont TVA déductible sur importations hors produits pétroliers',
    '> = I1_TAXE + I2_TAXE + I3_TAXE + I4_TAXE + I5_TAXE + I6_TAXE of 22A'),
  ('CA3', 690, '2E', 'Dont TVA déductible sur les produits pétroliers', 'tax mac_petrole'),
  ('CA3', 760, '25', 'Crédit de TVA (ligne 23 – ligne 16)', '= 23_TAXE - 16_TAXE min 0'),
  ('CA3', 770, '26', 'Remboursement de crédit de TVA demandé sur formulaire n° 3519', '?'),
  ('CA3', 780, 'AA', 'Crédit de TVA transféré à la société tête de groupe', '?'),
  ('CA3', 790, '27', 'Crédit de TVA à reporter', '= 25_TAXE - 26_TAXE - AA_TAXE min 0'),
  ('CA3', 810, 'TD', 'TVA due (ligne 16 – ligne 23)', '= 16_TAXE - 23_TAXE min 0'),
  ('CA3', 820, 'X5', 'Crédit d’accise sur les énergies imputé sur la TVA', '?'),
  ('CA3', 830, '28', 'TVA nette due (ligne TD – ligne X5)', '= TD_TAXE - X5_TAXE min 0'),
  ('CA3', 840, '29', 'Taxes assimilées calculées sur l’annexe n° 3310 A', '?'),
  ('CA3', 850, 'Z5', 'Total de l’accise sur les énergies due', '?'),
  ('CA3', 860, 'AB', 'Total à payer acquitté par la société tête de groupe', '?'),
  ('CA3', 870, '32', 'Total à payer (lignes 28 + 29 + Z5 – AB)',
    '= 28_TAXE + 29_TAXE + Z5_TAXE - AB_TAXE min 0'),
  ('CA12', 300, '16', 'Total de la taxe due (lignes 5A à 13)',
    '= 5A_TAXE + 5B_TAXE + 06_TAXE + 6C_TAXE + 07_TAXE + 08_TAXE + 09_TAXE + 9A_TAXE + 10_TAXE '
    '+ AA_TAXE + AB_TAXE + AC_TAXE + 11_TAXE + 12_TAXE + 13_TAXE'),
  ('CA12', 310, '17', 'Remboursements provisionnels obtenus en cours d’année ou d’exercice', '?'),
  -- Goods from abroad have no line here, so their deduction has none either.
  ('CA12', 320, '18', 'TVA antérieurement déduite à reverser',
    'C 4456 !44567 !44568 !acquisition_intracom !importation lines of 25A'),
  ('CA12', 330, 'AD', 'Sommes à ajouter', '?'),
  ('CA12', 340, '19', 'Total de la TVA brute due (lignes 16 + 17 + 18 + AD)',
    '= 16_TAXE + 17_TAXE + 18_TAXE + AD_TAXE'),
  ('CA12', 410, '20', 'Déductions sur factures',
    'D 4456 !44562 !44567 !44568 !deduction_omise !acquisition_intracom !importation lines of 25A'),
  ('CA12', 420, '21', 'Déductions forfaitaires', '?'),
  ('CA12', 430, '22', 'Total (lignes 20 + 21)', '= 20_TAXE + 21_TAXE'),
  ('CA12', 440, '23', 'TVA déductible sur immobilisations',
    'D 44562 !deduction_omise !acquisition_intracom !importation lines of 25A'),
  ('CA12', 450, '24', 'Crédit antérieur non imputé et non remboursé', '> < 51_TAXE CA3:27_TAXE opening 44567'),
  ('CA12', 460, '25', 'Omissions ou compléments de déductions',
    'tax- !acquisition_intracom !importation /4452 /4457 /4456'),
  ('CA12', 480, 'AE', 'Sommes à imputer', '?'),
  ('CA12', 490, '26', 'Total de la TVA déductible (lignes 22 + 23 + 24 + 25 + AE)',
    '= 22_TAXE + 23_TAXE + 24_TAXE + 25_TAXE + AE_TAXE'),
  ('CA12', 495, '2E', 'Dont TVA déductible sur les produits pétroliers', 'tax mac_petrole'),
  ('CA12', 510, '28', 'TVA due (ligne 19 – ligne 26)', '= 19_TAXE - 26_TAXE min 0'),
  ('CA12', 520, '29', 'Crédit (ligne 26 – ligne 19)', '= 26_TAXE - 19_TAXE min 0'),
  ('CA12', 530, '30', 'Acomptes payés et / ou restant dus', '> instalment paid'),
  ('CA12', 540, '33', 'Solde dû (ligne 28 – lignes 29 + 30)',
    '= 28_TAXE - 29_TAXE - 30_TAXE min 0'),
  ('CA12', 550, '34', 'Excédent de versement (ligne 30 – ligne 28)', '= 30_TAXE - 28_TAXE min 0'),
  ('CA12', 560, '35', 'Solde excédentaire (lignes 29 + 34)', '= 29_TAXE + 34_TAXE'),
  ('CA12', 610, '49', 'Solde excédentaire (report de la ligne 35)', '= 35_TAXE'),
  ('CA12', 620, '50', 'Remboursement demandé', '?'),
  ('CA12', 640, '52', 'Crédit imputé sur les prochains acomptes', '?'),
  ('CA12', 630, '51', 'Crédit à reporter', '= 49_TAXE - 50_TAXE - 52_TAXE min 0'),
  ('CA12', 650, '54', 'TVA nette due (ligne 33)', '= 33_TAXE'),
  ('CA12', 660, '55', 'Taxes assimilées', '?'),
  ('CA12', 670, '56', 'Total à payer (lignes 54 + 55)', '= 54_TAXE + 55_TAXE'),
  ('CA12', 680, '57', 'Base de calcul des acomptes dus au titre de l’exercice suivant '
    '(ligne 16 – lignes 11 + 12 + 22)', '= 16_TAXE - 11_TAXE - 12_TAXE - 22_TAXE min 0')
) AS line (form, place, box, label, rule);

INSERT INTO printed_cell VALUES
  ('CA12', 910, 1, 'Acomptes payés, d’après les comptes', 'EDI', 'versements',
    'instalment ahead');
INSERT INTO printed_cell VALUES
  ('CA3', 5, 0, 'Déclaration néant', 'CHECKBOX', 'neant', 'nothing', NULL, '0010');
INSERT INTO printed_cell VALUES
  ('CA3', 660, 2, 'Coefficient de taxation unique applicable pour la période s’il est différent de '
    '100 %', 'TAXE', '22A', '? kept', NULL, '22A', '{"value_unit": "percent"}'),
  ('CA3', 880, 1, 'Jour limite de dépôt, d’après votre espace professionnel', 'EDI', 'jour_limite',
    'due_day', NULL, NULL, NULL),
  ('CA12', 470, 1, 'Coefficient de déduction', 'TAXE', '25A', '? kept', NULL, '25A',
    '{"value_unit": "percent"}');
INSERT INTO printed_cell VALUES
  ('3514', 20, 1, 'Base de calcul des acomptes (ligne 57 de la dernière déclaration annuelle)',
    'MONTANT', 'base', '< CA12:57_TAXE for instalment'),
  ('3514', 30, 1, 'Premier acompte après cette déclaration (55 %)', 'MONTANT', 'premier', '55% base'),
  ('3514', 40, 1, 'Second acompte après cette déclaration (40 %)', 'MONTANT', 'second', '40% base'),
  ('3514', 50, 1, 'Montant à payer', 'MONTANT', 'a_payer', '> instalment vat');
