-- Fixed assets and what they lost: the beginning, what came, what went, the end.
INSERT INTO printed_cell VALUES
  ('2033C', 10, 0, 'I – Immobilisations'),
  ('2033C', 200, 0, 'II – Amortissements'),
  ('2033C', 400, 0, 'III – Plus-values, moins-values'),
  ('2033D', 10, 0, 'I – Relevé des provisions et amortissements dérogatoires'),
  ('2033D', 200, 0, 'Provisions et charges non déductibles'),
  ('2033D', 300, 0, 'II – Déficits reportables'),
  ('2033D', 400, 0, 'III – Divers');

INSERT INTO printed_cell
SELECT form, place + shift, 1, label, CASE column_type WHEN 'AUGMENT' THEN more ELSE column_type END,
  (string_to_array(boxes, ' '))[shift + 1],
  CASE column_type
    WHEN 'DEBUT' THEN side || accounts || ' opening'
    WHEN 'AUGMENT' THEN side || accounts || ' lines'
    WHEN 'DIMINUT' THEN translate(side, 'DC', 'CD') || accounts || ' lines'
    ELSE side || accounts || ' closing' END
FROM (VALUES ('DEBUT', 0), ('AUGMENT', 1), ('DIMINUT', 2), ('FIN', 3)) AS column_of (column_type, shift),
(VALUES
  ('2033C', 20, 'AUGMENT', 'D ', '400 402 404 406', '207',
    'Immobilisations incorporelles : Fonds commercial'),
  ('2033C', 30, 'AUGMENT', 'D ', '410 412 414 416', '20 232 237 !207',
    'Immobilisations incorporelles : Autres'),
  ('2033C', 40, 'AUGMENT', 'D ', '420 422 424 426', '211 212', 'Terrains'),
  ('2033C', 50, 'AUGMENT', 'D ', '430 432 434 436', '213 214', 'Constructions'),
  ('2033C', 60, 'AUGMENT', 'D ', '440 442 444 446', '215',
    'Installations techniques, matériel et outillage industriels'),
  ('2033C', 70, 'AUGMENT', 'D ', '450 452 454 456', '2181',
    'Installations générales, agencements, aménagements divers'),
  ('2033C', 80, 'AUGMENT', 'D ', '460 462 464 466', '2182', 'Matériel de transport'),
  ('2033C', 90, 'AUGMENT', 'D ', '470 472 474 476',
    '21 22 23 !211 !212 !213 !214 !215 !2181 !2182 !232 !237',
    'Autres immobilisations corporelles'),
  ('2033C', 100, 'AUGMENT', 'D ', '480 482 484 486', '26 27 !269 !279',
    'Immobilisations financières'),
  ('2033C', 110, 'AUGMENT', 'D ', '490 492 494 496', '2 !269 !279 !28 !29', 'TOTAL'),
  ('2033C', 210, 'DOTATIONS', 'C ', '495 497 498 499', '2807', 'Fonds commercial'),
  ('2033C', 220, 'DOTATIONS', 'C ', '500 502 504 506', '280 !2807',
    'Autres immobilisations incorporelles'),
  ('2033C', 230, 'DOTATIONS', 'C ', '510 512 514 516', '2811 2812', 'Terrains'),
  ('2033C', 240, 'DOTATIONS', 'C ', '520 522 524 526', '2813 2814', 'Constructions'),
  ('2033C', 250, 'DOTATIONS', 'C ', '530 532 534 536', '2815',
    'Installations techniques, matériel et outillage industriels'),
  ('2033C', 260, 'DOTATIONS', 'C ', '540 542 544 546', '28181',
    'Installations générales, agencements, aménagements divers'),
  ('2033C', 270, 'DOTATIONS', 'C ', '550 552 554 556', '28182', 'Matériel de transport'),
  ('2033C', 280, 'DOTATIONS', 'C ', '560 562 564 566',
    '281 282 !2811 !2812 !2813 !2814 !2815 !28181 !28182', 'Autres immobilisations corporelles'),
  ('2033C', 290, 'DOTATIONS', 'C ', '570 572 574 576', '28', 'TOTAL'),
  ('2033D', 20, 'DOTATIONS', 'C ', '600 602 604 606', '145', 'Amortissements dérogatoires'),
  ('2033D', 40, 'DOTATIONS', 'C ', '610 612 614 616', '14 !145', 'Autres provisions réglementées'),
  ('2033D', 50, 'DOTATIONS', 'C ', '620 622 624 626', '15', 'Provisions pour risques et charges'),
  ('2033D', 60, 'DOTATIONS', 'C ', '630 632 634 636', '29', 'Dépréciations : sur immobilisations'),
  ('2033D', 70, 'DOTATIONS', 'C ', '640 642 644 646', '39',
    'Dépréciations : sur stocks et en cours'),
  ('2033D', 80, 'DOTATIONS', 'C ', '650 652 654 656', '491', 'Dépréciations : sur comptes clients'),
  ('2033D', 90, 'DOTATIONS', 'C ', '660 662 664 666', '49 59 !491', 'Autres dépréciations'),
  ('2033D', 100, 'DOTATIONS', 'C ', '680 682 684 686', '14 15 29 39 49 59', 'TOTAL')
) AS line (form, place, more, side, boxes, accounts, label);

-- Columns add up as they are printed.
UPDATE printed_cell total SET rule = (
  SELECT CASE total.form WHEN '2033C' THEN '== ' ELSE '= ' END
    || string_agg(ref, ' + ' ORDER BY place)
  FROM printed_cell line
  WHERE line.form = total.form AND line.column_type = total.column_type
    AND line.place BETWEEN total.place - 95 AND total.place - 5
    AND line.place % 10 = total.place % 10)
WHERE label = 'TOTAL' AND form IN ('2033C', '2033D');

-- What stands in the accounts too has the same euros there: nothing lies between.
INSERT INTO printed_cell
SELECT form, 900 + place, 1, label, 'EDI', 'ecart_' || place, '== ' || rule
FROM (VALUES
  ('2033C', 1, 'Immobilisations', '2033A:044 - 496'),
  ('2033C', 6, 'Dotations aux amortissements', '2033B:254 - 572'),
  ('2033D', 2, 'Amortissements et dépréciations', '2033A:048 - 2033C:576 - 636'),
  ('2033D', 3, 'Provisions pour risques et charges', '2033A:154 - 626'),
  ('2033D', 4, 'Dépréciations des stocks', '2033A:052 + 2033A:062 - 646'),
  ('2033D', 5, 'Dépréciations des comptes clients', '2033A:070 - 656')
) AS pair (form, place, label, rule);

INSERT INTO printed_cell
SELECT form, place, 1, label, 'MONTANT', ref, rule, NULL, code
FROM (VALUES
  ('2033C', 410, '596', NULL, 'Total des plus et moins-values à court terme', '?'),
  ('2033C', 420, '585', NULL, 'Total des plus et moins-values à long terme à 19 %', '?'),
  ('2033C', 430, '597', NULL, 'Total des plus et moins-values à long terme à 15 %', '?'),
  ('2033C', 440, '599', NULL, 'Total des plus et moins-values à long terme à 0 %', '?'),
  ('2033D', 210, '780', NULL, 'Total à reporter ligne 322 du tableau 2033-B', '?'),
  ('2033D', 310, '982', NULL, 'Déficits restant à reporter au titre de l’exercice précédent',
    '> IS: < 870 2058A:deficits_restants'),
  ('2033D', 320, '982bis', '982 bis', 'Déficits transférés de plein droit', 'IS: ?'),
  ('2033D', 330, '983', NULL, 'Déficits imputés', '> IS: = 2033B:360'),
  ('2033D', 340, '984', NULL, 'Déficits reportables', 'IS: = 982 + 982bis - 983 min 0'),
  ('2033D', 350, '860', NULL, 'Déficit de l’exercice', '> IS: = 2033B:372'),
  ('2033D', 360, '870', NULL, 'Total des déficits restant à reporter', 'IS: = 984 + 860'),
  ('2033D', 410, '381', NULL, 'Primes et cotisations complémentaires facultatives', '?'),
  ('2033D', 420, '374', NULL, 'Montant de la TVA collectée', 'C 4452 4457 !44578 lines'),
  ('2033D', 430, '378', NULL, 'Montant de la TVA déductible sur biens et services (sauf '
    'immobilisations)', 'D 44566 lines'),
  ('2033D', 440, '399', NULL, 'Montant des prélèvements personnels de l’exploitant',
    'IR: D 108 lines | ?'),
  ('2033D', 450, '398', NULL, 'Aides perçues ayant donné droit à la réduction d’impôt', '?'),
  ('2033D', 460, '397', NULL, 'Montant de l’investissement reçu', '?')
) AS line (form, place, ref, code, label, rule);

INSERT INTO printed_cell VALUES
  ('2033E', 10, 0, 'Renseignements sur le personnel'),
  ('2033E', 100, 0, 'I – Production de l’entreprise'),
  ('2033E', 200, 0, 'II – Autres produits à retenir'),
  ('2033E', 300, 0, 'III – Consommation de biens et services en provenance de tiers'),
  ('2033E', 400, 0, 'IV – Valeur ajoutée produite'),
  ('2033F', 10, 0, 'Composition du capital social'),
  ('2033G', 10, 0, 'Filiales et participations');

INSERT INTO printed_cell
SELECT form, place, 1, label, column_type, box, rule
FROM (VALUES
  ('2033E', 20, 'NOMBRE', '376', 'Effectif moyen du personnel', '?'),
  ('2033E', 30, 'NOMBRE', '657', 'Dont apprentis', '?'),
  ('2033E', 40, 'NOMBRE', '651', 'Dont handicapés', '?'),
  ('2033E', 50, 'NOMBRE', '861', 'Effectifs affectés à l’activité artisanale', '?'),
  ('2033E', 110, 'MONTANT', '108', 'Ventes de produits fabriqués, prestations de services et '
    'marchandises', 'C 70'),
  ('2033E', 120, 'MONTANT', '118', 'Redevances pour concessions, brevets, licences et assimilées',
    'C 751'),
  ('2033E', 130, 'MONTANT', '119', 'Plus-values de cession rattachées à une activité normale et '
    'courante', '?'),
  ('2033E', 140, 'MONTANT', '106', 'TOTAL 1', '= 108 + 118 + 119'),
  ('2033E', 210, 'MONTANT', '115', 'Autres produits de gestion courante',
    '> = courants + gains'),
  ('2033E', 220, 'MONTANT', '143',
    'Production immobilisée à hauteur des seules charges déductibles',
    '?'),
  ('2033E', 230, 'MONTANT', '113', 'Subventions d’exploitation reçues', 'C 741 742'),
  ('2033E', 240, 'MONTANT', '111', 'Variation positive des stocks', '> = stocks min 0'),
  ('2033E', 250, 'MONTANT', '153', 'Rentrées sur créances amorties', '?'),
  ('2033E', 260, 'MONTANT', '144', 'TOTAL 2', '= 115 + 143 + 113 + 111 + 153'),
  ('2033E', 310, 'MONTANT', '121', 'Achats', 'D 60 !603'),
  ('2033E', 320, 'MONTANT', '145', 'Variation négative des stocks', '> = 111 - stocks'),
  ('2033E', 330, 'MONTANT', '125',
    'Services extérieurs, à l’exception des loyers et des redevances',
    'D 61 62 !612 !613'),
  ('2033E', 340, 'MONTANT', '310', 'Loyers et redevances, à l’exception de ceux afférents à des '
    'immobilisations corporelles mises à disposition pour plus de 6 mois', '?'),
  ('2033E', 350, 'MONTANT', '133', 'Taxes déductibles de la valeur ajoutée', '?'),
  ('2033E', 360, 'MONTANT', '148', 'Autres charges de gestion courante', 'D 65 !655 !657'),
  ('2033E', 370, 'MONTANT', '128', 'Charges déductibles de la valeur ajoutée afférente à la '
    'production immobilisée déclarée', '?'),
  ('2033E', 380, 'MONTANT', '135', 'Fraction déductible des dotations aux amortissements de biens '
    'donnés en location', '?'),
  ('2033E', 390, 'MONTANT', '150', 'Moins-values de cession rattachées à une activité normale et '
    'courante', '> = gains - cessions'),
  ('2033E', 395, 'MONTANT', '152', 'TOTAL 3',
    '= 121 + 145 + 125 + 310 + 133 + 148 + 128 + 135 + 150'),
  ('2033E', 410, 'MONTANT', '137', 'Valeur ajoutée (TOTAL 1 + TOTAL 2 – TOTAL 3)',
    '= 106 + 144 - 152'),
  ('2033E', 420, 'MONTANT', '117', 'Valeur ajoutée assujettie à la CVAE', '> = 137'),
  ('2033E', 900, 'EDI', 'stocks', 'Variation des stocks', 'C 603 713'),
  ('2033E', 910, 'EDI', 'courants', 'Autres produits, hors cessions', 'C 752 753 754 756 758'),
  ('2033E', 920, 'EDI', 'cessions', 'Plus ou moins-values de cession', 'C 757 657'),
  ('2033E', 930, 'EDI', 'gains', 'Plus-values de cession', '= cessions min 0'),
  ('2033F', 20, 'NOMBRE', '901', 'Nombre total d’associés ou actionnaires personnes morales', '? kept'),
  ('2033F', 30, 'NOMBRE', '902', 'Nombre total de parts ou d’actions correspondantes', '? kept'),
  ('2033F', 40, 'NOMBRE', '903', 'Nombre total d’associés ou actionnaires personnes physiques',
    '? kept'),
  ('2033F', 50, 'NOMBRE', '904', 'Nombre total de parts ou d’actions correspondantes', '? kept'),
  ('2033F', 60, 'NOMBRE', '905', 'Nombre total d’associés ou actionnaires', '= 901 + 903'),
  ('2033F', 70, 'NOMBRE', '906', 'Nombre total de parts ou d’actions', '= 902 + 904'),
  ('2033G', 20, 'NOMBRE', '905', 'Nombre total de filiales détenues par l’entreprise', '? kept')
) AS line (form, place, column_type, box, label, rule);
