INSERT INTO printed_cell VALUES
  ('2571', 10, 0, 'Calcul de l’acompte'),
  ('2571', 100, 0, 'Acompte d’impôt sur les sociétés'),
  ('2572', 10, 0, 'Liquidation de l’impôt sur les sociétés'),
  ('2572', 300, 0, 'Solde'),
  ('2065', 10, 0, 'C – Récapitulation des éléments d’imposition'),
  ('2065', 20, 1, '1. Résultat fiscal'),
  ('2065', 100, 1, '2. Plus-values'),
  ('2065', 200, 1, '3. Abattements et exonérations'),
  ('2065', 300, 0, 'D – Imputations'),
  ('2065', 400, 0, 'E – Contribution annuelle sur les revenus locatifs'),
  ('2065', 500, 0, 'F – Comptabilité informatisée'),
  ('2065BIS', 10, 0, 'G – Répartition des produits des actions et parts sociales'),
  ('2065BIS', 100, 0, 'H – Rémunérations des dirigeants et associés'),
  ('2065BIS', 200, 0, 'J – Divers');

-- Boxes that nobody has read on the current form have no code: a wrong one gets a return refused.
INSERT INTO printed_cell
SELECT form, place, 1, label, 'MONTANT', ref, rule, NULL, code
FROM (VALUES
  ('2571', 20, 'rang', NULL, 'Rang de l’acompte dans l’exercice', 'instalment rank'),
  ('2571', 30, 'impot_reference', NULL, 'Impôt du dernier exercice clos, ramené à douze mois',
    'instalment last_tax'),
  ('2571', 40, 'impot_precedent', NULL, 'Impôt de l’exercice précédent, ramené à douze mois',
    'instalment former_tax'),
  ('2571', 50, 'acompte', NULL, 'Acompte calculé', 'instalment due'),
  ('2571', 110, '21', '21', 'Dont report en arrière de déficit', '?'),
  ('2571', 120, '23', '23', 'Dont crédit d’impôt recherche', '?'),
  ('2571', 130, '24', '24', 'Dont mécénat', '?'),
  ('2571', 140, '25', '25', 'Dont excédent du précédent exercice', '> instalment excess'),
  ('2571', 150, '01', '01', 'Impôt sur les sociétés : imputations', '= 21 + 23 + 24 + 25'),
  ('2571', 160, '03', '03', 'Impôt sur les sociétés : montant à payer', '> = acompte - 01 min 0'),
  ('2571', 170, '07', '07', 'Contribution annuelle sur les revenus locatifs', '?'),
  ('2571', 180, '08', '08', 'Contribution sociale', '?'),
  ('2571', 190, '11', '11', 'Autre contribution', '?'),
  ('2571', 200, '10', '10', 'Montant IS et contributions assimilées à payer '
    '(case 03 + case 07 + case 08 + case 11)', '= 03 + 07 + 08 + 11'),
  ('2571', 210, '12', '12', 'Montant total à payer', '= 10'),
  ('2572', 20, 'benefice', NULL, 'Résultat fiscal imposable', 'RN: = 2058A:XN | = 2033B:370'),
  ('2572', 30, 'base_25', NULL, 'Impôt sur les sociétés (taux normal à {corporate_tax} %) : base',
    '> = benefice - 103'),
  ('2572', 40, 'impot_25', NULL, 'Impôt sur les sociétés (taux normal à {corporate_tax} %) : impôt',
    '> corporate_tax% base_25 after reduced_corporate_tax% 103'),
  ('2572', 50, '103', '103', 'Impôt sur les sociétés (taux réduit) : base',
    '> reduced_rate benefice'),
  ('2572', 60, '104', '104', 'Impôt sur les sociétés (taux réduit) : impôt', '> reduced_corporate_tax% 103'),
  ('2572', 70, '105', '105', 'Impôt sur les plus-values nettes', '?'),
  ('2572', 80, '106', '106', 'Autre impôt à taux particulier', '?'),
  ('2572', 90, '15', '15', 'Total de l’IS brut', '= impot_25 + 104 + 105 + 106'),
  ('2572', 100, '107', '107', 'Créances non reportables et non restituables', '?'),
  ('2572', 110, '108', '108', 'IS dû après imputation des créances non reportables et non '
    'restituables', '= 15 - 107 min 0'),
  ('2572', 120, '35', '35', 'Réduction d’impôt mécénat de l’exercice', '?'),
  ('2572', 130, '109', '109', 'Réduction d’impôt mécénat : solde antérieur', '?'),
  ('2572', 140, '111', '111', 'Crédit d’impôt pour investissement en Corse', '?'),
  ('2572', 150, '112', '112', 'Créance de report en arrière de déficit', '?'),
  ('2572', 160, '113', '113', 'Crédit d’impôt recherche', '?'),
  ('2572', 170, '50', '50', 'Autres créances reportables', '?'),
  ('2572', 180, '115', '115', 'Sous-total', '= 35 + 109 + 111 + 112 + 113 + 50'),
  ('2572', 190, '116', '116', 'IS dû après imputation (108 – 115)', '= 108 - 115 min 0'),
  ('2572', 200, '118', '118', 'Créances non reportables et restituables', '?'),
  ('2572', 210, '119', '119', 'IS dû après imputation (116 – 118)', '= 116 - 118'),
  ('2572', 230, '69', '69', 'Versements effectués (acomptes et / ou soldes), moins remboursements '
    'déjà obtenus', '> = solde_444 + charge_695 + dernier_acompte + deja_verse min 0'),
  ('2572', 240, '38', '38', 'Montant d’impôt exclu du calcul des acomptes', '?'),
  ('2572', 310, '01', '01', 'Impôt sur les sociétés : restant à payer', '= 119 - 69 min 0'),
  ('2572', 320, '06', '06', 'Impôt sur les sociétés : excédent', '= 69 - 119 min 0'),
  ('2572', 330, '03', '03', 'Contributions sociales : restant à payer', '?'),
  ('2572', 340, '08', '08', 'Contributions sociales : excédent', '?'),
  ('2572', 350, '04', '04', 'Contribution sur les revenus locatifs : restant à payer', '?'),
  ('2572', 360, '09', '09', 'Contribution sur les revenus locatifs : excédent', '?'),
  ('2572', 370, '05', '05', 'Total restant à payer', '= 01 + 03 + 04'),
  ('2572', 380, '10', '10', 'Total des excédents', '= 06 + 08 + 09'),
  ('2572', 390, '11', '11', 'Montant total à payer', '= 05 - 10 min 0'),
  ('2572', 400, '12', '12', 'Montant total de l’excédent', '= 10 - 05 min 0'),
  ('2572', 410, '13', '13', 'Montant de l’excédent imputé sur le premier acompte de l’exercice '
    'suivant', '?'),
  ('2572', 420, '14', '14', 'Remboursement d’excédent de versement demandé', '= 12 - 13 min 0'),
  ('2065', 30, 'benefice_25', NULL, 'Bénéfice imposable au taux normal',
    '> = benefice - benefice_15'),
  ('2065', 40, 'benefice_15', NULL, 'Bénéfice imposable à {reduced_corporate_tax} %', '> reduced_rate benefice'),
  ('2065', 50, 'deficit', NULL, 'Déficit', '> RN: = 2058A:XO | = 2033B:372'),
  ('2065', 60, 'brevets_10', NULL,
    'Résultat net de cession, de concession ou de sous-concession des '
    'brevets et droits assimilés imposable au taux de 10 %', '?'),
  ('2065', 110, 'pv_15', NULL, 'Plus-values à long terme imposables à 15 %', '?'),
  ('2065', 120, 'pv_19', NULL, 'Plus-values à long terme imposables à 19 %', '?'),
  ('2065', 130, 'autres_pv_19', NULL, 'Autres plus-values imposables à 19 %', '?'),
  ('2065', 140, 'pv_0', NULL, 'Plus-values à long terme imposables à 0 %', '?'),
  ('2065', 150, 'pv_exonerees', NULL, 'Plus-values exonérées (art. 238 quindecies)', '?'),
  ('2065', 210, 'exonerations', NULL, 'Bénéfice exonéré ou abattement', '?'),
  ('2065', 310, 'revenus_mobiliers', NULL, 'Au titre des revenus mobiliers de source française ou '
    'étrangère, ayant donné lieu à la délivrance d’un certificat de crédit d’impôt', '?'),
  ('2065', 320, 'credit_etranger', NULL,
    'Au titre des revenus auxquels est attaché, en vertu d’une '
    'convention fiscale, un crédit d’impôt représentatif de l’impôt étranger', '?'),
  ('2065', 410, 'recettes_locatives', NULL,
    'Recettes nettes soumises à la contribution de {rents_contribution} %', '?'),
  ('2065BIS', 20, 'dividendes', NULL, 'Dividendes décidés par les assemblées', 'C 457 lines'),
  ('2065BIS', 30, 'interets_comptes_courants', NULL, 'Intérêts des comptes courants d’associés',
    '?'),
  ('2065BIS', 110, 'remunerations', NULL, 'Rémunérations nettes versées aux associés et gérants',
    '?'),
  ('2065BIS', 210, 'salaires', NULL, 'Rémunérations portées sur la déclaration des salaires',
    'D 641'),
  ('2065BIS', 220, 'mv_long_terme', NULL, 'Moins-values à long terme', '?'),
  ('2065BIS', 230, 'dons', NULL, 'Dons et subventions ouvrant droit à la réduction d’impôt', '?')
) AS line (form, place, ref, code, label, rule);

-- What was paid is what stands on 444 once the year's own tax is taken out of it.
INSERT INTO printed_cell VALUES
  ('2572', 900, 1, 'Solde du compte 444', 'EDI', 'solde_444', 'D 444 closing'),
  ('2572', 901, 1, 'Charge d’impôt de l’exercice', 'EDI', 'charge_695', 'D 695 699'),
  ('2572', 902, 1, 'Dernier acompte, payé après la clôture', 'EDI', 'dernier_acompte',
    'instalment late'),
  ('2572', 903, 1, 'Versé avec la déclaration que celle-ci corrige', 'EDI', 'deja_verse',
    'paid_before'),
  ('2065', 900, 1, 'Résultat fiscal imposable', 'EDI', 'benefice', 'RN: = 2058A:XN | = 2033B:370'),
  ('2572', 25, 1,
    'Droit au taux réduit de {reduced_corporate_tax} % (capital entièrement versé et détenu à 75 % au moins '
    'par des personnes physiques)', 'CHECKBOX', 'taux_reduit', 'reduced_rate'),
  ('2065', 70, 1,
    'Droit au taux réduit de {reduced_corporate_tax} % (capital entièrement versé et détenu à 75 % au moins '
    'par des personnes physiques)', 'CHECKBOX', 'taux_reduit', 'reduced_rate'),
  ('2065', 510, 1, 'Comptabilité informatisée : logiciel utilisé', 'TEXT', 'logiciel', '"Oui, Tolvo"');
INSERT INTO printed_cell VALUES
  ('2571', 60, 1, 'Minoration (art. 1668 du CGI) : cochez la case 04 si vous versez moins que '
    'l’acompte calculé', 'CHECKBOX', 'minoration', '?', NULL, '04');
