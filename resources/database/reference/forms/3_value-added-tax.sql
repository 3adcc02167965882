INSERT INTO printed_cell VALUES
  ('CA3', 10, 0, 'Montant des opérations réalisées'),
  ('CA3', 20, 1, 'Opérations taxées (hors taxes)'),
  ('CA3', 130, 1, 'Opérations non taxées'),
  ('CA3', 300, 0, 'Décompte de la TVA à payer'),
  ('CA3', 310, 1, 'TVA brute'),
  ('CA3', 600, 1, 'TVA déductible'),
  ('CA3', 700, 1, 'Taxe à payer ou crédit'),
  ('CA12', 10, 0, 'TVA brute'),
  ('CA12', 20, 1, 'Opérations non imposables'),
  ('CA12', 100, 1, 'Opérations imposables'),
  ('CA12', 300, 0, 'TVA déductible'),
  ('CA12', 400, 0, 'TVA nette');

INSERT INTO printed_cell
SELECT form, place, 1, label, 'BASE_HT', box || '_BASE_HT', rule
FROM (VALUES
  ('CA3', 30, 'A1', 'Ventes, prestations de services', 'base -'),
  ('CA3', 40, 'A2', 'Autres opérations imposables',
    'base lasm_immo lasm_stock lasm_services sous_traitance_btp dechets_recuperation '
    'telecom_autoliq quotas_ges retenue_auteur'),
  ('CA3', 50, 'A3', 'Achats de prestations de services auprès d’un assujetti non établi en France '
    '(article 283-2)', 'base services_non_etabli_283_2 autoliquidation_283_2'),
  ('CA3', 60, 'A4', 'Importations (autres que les produits pétroliers)', 'base importation'),
  ('CA3', 70, 'A5', 'Sorties de régime fiscal suspensif', 'base sortie_regime_suspensif'),
  ('CA3', 80, 'B1', 'Mises à la consommation de produits pétroliers', 'base mac_petrole'),
  ('CA3', 90, 'B2', 'Acquisitions intracommunautaires', 'base acquisition_intracom'),
  ('CA3', 100, 'B3', 'Livraisons d’électricité, de gaz naturel, de chaleur ou de froid imposables '
    'en France', '?'),
  ('CA3', 110, 'B4', 'Achats de biens ou de services auprès d’un assujetti non établi en France '
    '(article 283-1)', 'base assujetti_non_etabli autoliquidation_283_1'),
  ('CA3', 120, 'B5', 'Régularisations', '?'),
  ('CA3', 140, 'E1', 'Exportations hors UE', 'base export_hors_ue /7'),
  ('CA3', 150, 'E2', 'Autres opérations non imposables',
    'base - autres_non_imposables franchise transmission_universalite prestation_etranger '
    'sous_traitance_btp dechets_recuperation telecom_autoliq quotas_ges /7'),
  ('CA3', 160, 'E3', 'Ventes à distance taxables dans un autre État membre', 'base vad_autre_em /7'),
  ('CA3', 170, 'E4', 'Importations non taxées', '?'),
  ('CA3', 180, 'E5', 'Sorties de régime fiscal suspensif non taxées', '?'),
  ('CA3', 190, 'E6', 'Importations placées sous régime fiscal suspensif', '?'),
  ('CA3', 200, 'F1', 'Acquisitions intracommunautaires non taxées', '?'),
  ('CA3', 210, 'F2', 'Livraisons intracommunautaires à un assujetti', 'base livraison_intracom /7'),
  ('CA3', 220, 'F3', 'Livraisons d’électricité, de gaz naturel, de chaleur ou de froid non '
    'imposables en France', 'base energie_non_imposable /7'),
  ('CA3', 230, 'F4', 'Mises à la consommation de produits pétroliers non taxées', '?'),
  ('CA3', 240, 'F5', 'Importations de produits pétroliers sous régime fiscal suspensif', '?'),
  ('CA3', 250, 'F6', 'Achats en franchise', '?'),
  ('CA3', 260, 'F7', 'Ventes d’un assujetti non établi en France (article 283-1)', '?'),
  ('CA3', 270, 'F8', 'Régularisations des opérations non taxées', '?'),
  ('CA12', 30, '01', 'Achats en franchise', '?'),
  ('CA12', 40, '02', 'Exportations hors UE', 'base export_hors_ue /7'),
  ('CA12', 50, '03', 'Autres opérations non imposables',
    'base - autres_non_imposables franchise transmission_universalite prestation_etranger '
    'sous_traitance_btp dechets_recuperation telecom_autoliq quotas_ges vad_autre_em /7'),
  ('CA12', 60, '04', 'Livraisons intracommunautaires', 'base livraison_intracom /7')
) AS line (form, place, box, label, rule);

INSERT INTO printed_cell
SELECT form, place + shift, 2, label, column_type, box || '_' || column_type, measure || ' ' || lines
FROM (VALUES ('BASE_HT', 'base', 0), ('TAXE', 'tax', 1)) AS column_of (column_type, measure, shift),
(VALUES
  ('CA3', 320, '08', 'Taux normal 20 %', '20.00 !importation !mac_petrole'),
  ('CA3', 330, '09', 'Taux réduit 5,5 %', '5.50 !importation'),
  ('CA3', 340, '9B', 'Taux réduit 10 %', '10.00 !importation'),
  ('CA3', 350, '10', 'Taux normal 8,5 % (DOM)', '8.50 !importation'),
  ('CA3', 360, '11', 'Taux réduit 2,1 % (DOM)', '2.10 @dom !importation'),
  ('CA3', 370, 'T1', 'Taux particulier 1,75 % (DOM)', '1.75'),
  ('CA3', 380, 'T2', 'Taux particulier 1,05 % (DOM)', '1.05 !importation'),
  ('CA3', 390, 'T4', 'Taux particulier 2,1 % (Corse)', '2.10 @corse !importation'),
  ('CA3', 400, 'T5', 'Taux particulier 0,9 % (Corse)', '0.90'),
  ('CA3', 410, 'T6', 'Taux particulier 2,1 % (France continentale)',
    '2.10 @france_continentale !importation'),
  ('CA3', 420, '13', 'Anciens taux et taux de 13 %', '13.00 !mac_petrole'),
  ('CA3', 440, 'P1', 'Produits pétroliers, taux normal 20 %', '20.00 mac_petrole'),
  ('CA3', 450, 'P2', 'Produits pétroliers, taux réduit 13 %', '13.00 mac_petrole'),
  ('CA3', 460, 'I1', 'Importations, taux normal 20 %', '20.00 importation'),
  ('CA3', 470, 'I2', 'Importations, taux réduit 10 %', '10.00 importation'),
  ('CA3', 480, 'I3', 'Importations, taux réduit 8,5 %', '8.50 importation'),
  ('CA3', 490, 'I4', 'Importations, taux réduit 5,5 %', '5.50 importation'),
  ('CA3', 500, 'I5', 'Importations, taux réduit 2,1 %', '2.10 importation'),
  ('CA3', 510, 'I6', 'Importations, taux réduit 1,05 %', '1.05 importation'),
  ('CA12', 110, '5A', 'Taux normal 20 %', '20.00 !acquisition_intracom'),
  ('CA12', 120, '06', 'Taux réduit 5,5 %', '5.50 !acquisition_intracom'),
  ('CA12', 130, '6C', 'Taux réduit 10 %', '10.00 !acquisition_intracom'),
  ('CA12', 140, '07', 'Taux normal 8,5 % (DOM)', '8.50 !acquisition_intracom'),
  ('CA12', 150, '08', 'Taux réduit 2,1 %', '2.10 !acquisition_intracom'),
  ('CA12', 160, '09', 'Taux particulier 1,75 %', '1.75 !acquisition_intracom'),
  ('CA12', 170, '9A', 'Taux particulier 1,05 %', '1.05 !acquisition_intracom'),
  ('CA12', 180, '9B', 'Taux particulier 0,9 %', '0.90 !acquisition_intracom'),
  ('CA12', 190, '10', 'Anciens taux et taux de 13 %', '13.00 !acquisition_intracom'),
  ('CA12', 200, '14', 'Acquisitions intracommunautaires', 'acquisition_intracom')
) AS line (form, place, box, label, lines);

INSERT INTO printed_cell
SELECT form, place, CASE form WHEN 'CA3' THEN 2 ELSE 1 END, label, 'TAXE', box || '_TAXE', rule
FROM (VALUES
  ('CA3', 430, '14', 'Opérations imposables à un taux particulier (annexe 3310-A)', '?'),
  ('CA3', 520, '15', 'TVA antérieurement déduite à reverser', '?'),
  ('CA3', 530, '5B', 'Sommes à ajouter, y compris acompte congés', '?'),
  ('CA3', 540, '16', 'Total de la TVA brute due (lignes 08 à 5B)',
    '= 08_TAXE + 09_TAXE + 9B_TAXE + 10_TAXE + 11_TAXE + T1_TAXE + T2_TAXE + T4_TAXE + T5_TAXE '
    '+ T6_TAXE + 13_TAXE + 14_TAXE + P1_TAXE + P2_TAXE + I1_TAXE + I2_TAXE + I3_TAXE + I4_TAXE '
    '+ I5_TAXE + I6_TAXE + 15_TAXE + 5B_TAXE'),
  ('CA3', 550, '17', 'Dont TVA sur acquisitions intracommunautaires', 'tax acquisition_intracom'),
  ('CA3', 560, '18', 'Dont TVA sur opérations à destination de Monaco', 'tax monaco'),
  ('CA3', 610, '19', 'Biens constituant des immobilisations', 'D 44562'),
  ('CA3', 620, '20', 'Autres biens et services', 'D 4456 !44562 !44567 !44568'),
  ('CA3', 630, '21', 'Autre TVA à déduire', '?'),
  ('CA3', 640, '22', 'Report du crédit de la précédente déclaration (ligne 27)', '< 27_TAXE'),
  ('CA3', 650, '2C', 'Sommes à imputer, y compris acompte congés', '?'),
  ('CA3', 660, '23', 'Total de la TVA déductible (lignes 19 à 2C)',
    '= 19_TAXE + 20_TAXE + 21_TAXE + 22_TAXE + 2C_TAXE'),
  ('CA3', 710, '25', 'Crédit de TVA (ligne 23 − ligne 16)', '= 23_TAXE - 16_TAXE min 0'),
  ('CA3', 720, '28', 'TVA nette due (ligne 16 − ligne 23)', '= 16_TAXE - 23_TAXE min 0'),
  ('CA3', 730, '26', 'Remboursement de crédit demandé (formulaire 3519)', '?'),
  ('CA3', 740, 'AA', 'Crédit transféré à la société tête de groupe', '?'),
  ('CA3', 750, '27', 'Crédit de TVA à reporter (ligne 25 − ligne 26 − ligne AA)',
    '= 25_TAXE - 26_TAXE - AA_TAXE min 0'),
  ('CA3', 760, '29', 'Taxes assimilées calculées sur l’annexe 3310-A', '?'),
  ('CA3', 770, 'AB', 'Total à payer acquitté par la société tête de groupe', '?'),
  ('CA3', 780, '32', 'Total à payer', '= 28_TAXE + 29_TAXE - AB_TAXE min 0'),
  ('CA12', 210, '16', 'Total de la TVA brute',
    '= 5A_TAXE + 06_TAXE + 6C_TAXE + 07_TAXE + 08_TAXE + 09_TAXE + 9A_TAXE + 9B_TAXE + 10_TAXE '
    '+ 14_TAXE'),
  ('CA12', 220, '18', 'TVA antérieurement déduite à reverser', '?'),
  ('CA12', 230, '19', 'Total de la TVA brute due', '= 16_TAXE + 18_TAXE'),
  ('CA12', 310, '20', 'Autres biens et services', 'D 4456 !44562 !44567 !44568'),
  ('CA12', 320, '23', 'Immobilisations', 'D 44562'),
  ('CA12', 330, '24', 'Crédit antérieur non imputé et non remboursé', '< 51_TAXE'),
  ('CA12', 340, '25', 'Omissions ou compléments de déductions', '?'),
  ('CA12', 350, '26', 'Total de la TVA déductible', '= 20_TAXE + 23_TAXE + 24_TAXE + 25_TAXE'),
  ('CA12', 410, '28', 'TVA due (ligne 19 − ligne 26)', '= 19_TAXE - 26_TAXE min 0'),
  ('CA12', 420, '29', 'Crédit de TVA (ligne 26 − ligne 19)', '= 26_TAXE - 19_TAXE min 0'),
  ('CA12', 430, '30', 'Acomptes payés au titre de la période', 'D+ 44551 44581 closing'),
  ('CA12', 440, '33', 'Solde à payer', '= 28_TAXE - 30_TAXE min 0'),
  ('CA12', 450, '34', 'Excédent de versement', '= 30_TAXE - 28_TAXE min 0'),
  ('CA12', 460, '35', 'Solde excédentaire', '= 29_TAXE + 34_TAXE'),
  ('CA12', 470, '50', 'Remboursement demandé', '?'),
  ('CA12', 480, '51', 'Crédit à reporter', '= 35_TAXE - 50_TAXE min 0'),
  ('CA12', 490, '53', 'Taxes assimilées', '?'),
  ('CA12', 500, '54', 'Total à payer', '= 33_TAXE + 53_TAXE')
) AS line (form, place, box, label, rule);
