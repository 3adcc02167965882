INSERT INTO printed_cell VALUES
  ('2033A', 10, 0, 'ACTIF'),
  ('2033A', 20, 1, 'Actif immobilisé'),
  ('2033A', 80, 1, 'Actif circulant'),
  ('2033A', 190, 0, 'PASSIF'),
  ('2033A', 200, 1, 'Capitaux propres'),
  ('2033A', 320, 1, 'Dettes (4)');

INSERT INTO gross_and_net VALUES
  ('2033A', 30, 2, 'Immobilisations incorporelles : Fonds commercial', '010', '012', 'D 207',
    'C 2807 2907'),
  ('2033A', 40, 2, 'Immobilisations incorporelles : Autres', '014', '016', 'D 20 232 237 !207',
    'C 280 290 2932 2937 !2807 !2907'),
  ('2033A', 50, 2, 'Immobilisations corporelles', '028', '030', 'D 21 22 23 !232 !237',
    'C 281 282 291 292 293 !2932 !2937'),
  ('2033A', 60, 2, 'Immobilisations financières (1)', '040', '042', 'D 26 27 !269 !279',
    'C 296 297'),
  ('2033A', 70, 2, 'Total I (5)', '044', '048', '== 010 + 014 + 028 + 040',
    '== 012 + 016 + 030 + 042'),
  ('2033A', 90, 2, 'Stocks : Matières premières, approvisionnements, en cours de production', '050',
    '052', 'D 31 32 33 34 35 36 38', 'C 39 !397'),
  ('2033A', 100, 2, 'Stocks : Marchandises', '060', '062', 'D 37', 'C 397'),
  ('2033A', 110, 2, 'Avances et acomptes versés sur commandes', '064', '066', 'D 4091', '?'),
  ('2033A', 120, 2, 'Créances (2) : Clients et comptes rattachés', '068', '070', 'D+ 41 !4191',
    'C 491'),
  ('2033A', 130, 2, 'Créances (2) : Autres (3)', '072', '074',
    'D+ 109 16 17 18 40 42 43 44 45 46 47 !4091 !475 !477', 'C 49 !491'),
  ('2033A', 140, 2, 'Charges constatées d’avance', '092', '094', 'D 481 486 488', '?'),
  ('2033A', 150, 2, 'Valeurs mobilières de placement', '080', '082', 'D 50 !509', 'C 590'),
  ('2033A', 160, 2, 'Disponibilités', '084', '086', 'D+ 51 52 53 54 58', 'C 59 !590'),
  ('2033A', 170, 2, 'Total II', '096', '098', '== 050 + 060 + 064 + 068 + 072 + 092 + 080 + 084',
    '== 052 + 062 + 066 + 070 + 074 + 094 + 082 + 086'),
  ('2033A', 180, 2, 'Total général (I + II)', '110', '112', '== 044 + 096', '== 048 + 098');

INSERT INTO printed_cell VALUES
  ('2033A', 210, 2, 'Capital social ou individuel', 'N', '120', 'C 101 102 103 104 108'),
  ('2033A', 220, 2, 'Écarts de réévaluation', 'N', '124', 'C 105 107'),
  ('2033A', 230, 2, 'Réserve légale', 'N', '126', 'C 1061'),
  ('2033A', 240, 2, 'Réserves réglementées', 'N', '130', 'C 1064'),
  ('2033A', 250, 2, 'Autres réserves', 'N', '132', 'C 106 !1061 !1064'),
  ('2033A', 260, 2, 'Report à nouveau', 'N', '134', 'C 11 12'),
  ('2033A', 270, 2, 'Résultat de l’exercice', 'N', '136', '> == 2033B:310'),
  ('2033A', 280, 2, 'Subventions d’investissement', 'N', '137', 'C 13'),
  ('2033A', 290, 2, 'Provisions réglementées', 'N', '140', 'C 14'),
  ('2033A', 300, 2, 'Total I', 'N', '142',
    '== 120 + 124 + 126 + 130 + 132 + 134 + 136 + 137 + 140'),
  ('2033A', 310, 2, 'Provisions pour risques et charges — Total II', 'N', '154', 'C 15'),
  ('2033A', 330, 2, 'Emprunts et dettes assimilées', 'N', '156', 'C+ 16 17 18 51 52 53 54 58'),
  ('2033A', 340, 2, 'Avances et acomptes reçus sur commandes en cours', 'N', '164', 'C 4191'),
  ('2033A', 350, 2, 'Fournisseurs et comptes rattachés', 'N', '166', 'C+ 40 !404 !405 !409'),
  ('2033A', 360, 2, 'Dettes fiscales et sociales (dont montant de la TVA indiqué dans la case 169)',
    'N', '172', 'C+ 42 43 44'),
  ('2033A', 370, 2, 'Comptes courants d’associés', 'N', '173', 'C+ 455'),
  ('2033A', 380, 2, 'Autres dettes', 'N', '175',
    'C+ 109 269 279 404 405 409 41 45 46 47 509 !4091 !4191 !455 !475 !477'),
  ('2033A', 390, 2, 'Produits constatés d’avance', 'N', '174', 'C 475 477 487'),
  ('2033A', 400, 2, 'Total III', 'N', '176', '== 156 + 164 + 166 + 172 + 173 + 175 + 174'),
  ('2033A', 410, 2, 'Total général (I + II + III)', 'N', '180', '== 142 + 154 + 176');

INSERT INTO printed_cell VALUES
  ('2033B', 10, 0, 'A – RÉSULTAT COMPTABLE'),
  ('2033B', 20, 1, 'Produits d’exploitation'),
  ('2033B', 110, 1, 'Charges d’exploitation');

INSERT INTO printed_cell VALUES
  ('2033B', 30, 2, 'Ventes de marchandises', 'N', '210', 'C 707 7097'),
  ('2033B', 40, 2, 'Production vendue : Biens', 'N', '214', 'C 701 702 703 7091 7092'),
  ('2033B', 50, 2, 'Production vendue : Services', 'N', '218',
    'C 70 !701 !702 !703 !707 !7091 !7092 !7097'),
  ('2033B', 60, 2,
    'Production stockée (Variation du stock en produits intermédiaires, produits finis et en '
    'cours de production)', 'N', '222', 'C 71'),
  ('2033B', 70, 2, 'Production immobilisée', 'N', '224', 'C 72'),
  ('2033B', 80, 2, 'Subventions d’exploitations reçues', 'N', '226', 'C 74'),
  ('2033B', 100, 2, 'Total des produits d’exploitation hors TVA (I)', 'N', '232',
    '== 210 + 214 + 218 + 222 + 224 + 226 + 230'),
  ('2033B', 120, 2, 'Achats de marchandises (y compris droits de douane)', 'N', '234',
    'D 607 6087 6097'),
  ('2033B', 130, 2, 'Variation de stocks (marchandises)', 'N', '236', 'D 6037'),
  ('2033B', 140, 2,
    'Achats de matières premières et autres approvisionnements (y compris droits de douane)', 'N',
    '238', 'D 601 602 6081 6082 6091 6092'),
  ('2033B', 150, 2, 'Variation de stock (matières premières et approvisionnements)', 'N', '240',
    'D 603 !6037'),
  ('2033B', 160, 2, 'Autres charges externes', 'N', '242',
    'D 60 61 62 !601 !602 !603 !607 !6081 !6082 !6087 !6091 !6092 !6097'),
  ('2033B', 170, 2, 'Impôts, taxes et versements assimilés', 'N', '244', 'D 63'),
  ('2033B', 180, 2, 'Rémunérations du personnel', 'N', '250', 'D 64 !645 !646 !647'),
  ('2033B', 190, 2, 'Cotisations sociales', 'N', '252', 'D 645 646 647'),
  ('2033B', 200, 2, 'Dotations aux amortissements', 'N', '254', 'D 6811 6812'),
  ('2033B', 210, 2, 'Dotations aux dépréciations', 'N', '256', 'D 681 !6811 !6812'),
  ('2033B', 230, 2, 'Total des charges d’exploitation (II)', 'N', '264',
    '== 234 + 236 + 238 + 240 + 242 + 244 + 250 + 252 + 254 + 256 + 262'),
  ('2033B', 240, 2, '1 – RÉSULTAT D’EXPLOITATION (I – II)', 'N', '270', '== 232 - 264'),
  ('2033B', 250, 2, 'Produits financiers (III)', 'N', '280', 'C 76 786 796'),
  ('2033B', 260, 2, 'Charges financières (V)', 'N', '294', 'D 66 686'),
  ('2033B', 290, 2, 'Impôt sur les bénéfices (VII)', 'N', '306', 'D 69'),
  ('2033B', 300, 2,
    '2 – BÉNÉFICES OU PERTES : Produits (I + III + IV) – Charges (II + V + VI + VII)', 'N', '310',
    '== 270 + 280 + 290 - 294 - 300 - 306');

-- Equipment that was sold was exceptional until the chart of accounts changed.
INSERT INTO printed_cell VALUES
  ('2033B', 90, 2, 'Autres produits', 'N', '230', 'C 75 781 791', 'since 2025'),
  ('2033B', 90, 2, 'Autres produits', 'N', '230', 'C 75 781 791 !757', 'until 2024'),
  ('2033B', 220, 2, 'Autres charges', 'N', '262', 'D 65', 'since 2025'),
  ('2033B', 220, 2, 'Autres charges', 'N', '262', 'D 65 !657', 'until 2024'),
  ('2033B', 270, 2, 'Produits exceptionnels (IV)', 'N', '290', 'C 77 787 797', 'since 2025'),
  ('2033B', 270, 2, 'Produits exceptionnels (IV)', 'N', '290', 'C 757 77 787 797', 'until 2024'),
  ('2033B', 280, 2, 'Charges exceptionnelles (VI)', 'N', '300', 'D 67 687', 'since 2025'),
  ('2033B', 280, 2, 'Charges exceptionnelles (VI)', 'N', '300', 'D 657 67 687', 'until 2024');

-- From the result of the books to the taxed one: profits stand on the left, losses on the right.
INSERT INTO printed_cell VALUES
  ('2033B', 400, 0, 'B – RÉSULTAT FISCAL'),
  ('2033B', 420, 1, 'Réintégrations'),
  ('2033B', 510, 1, 'Déductions'),
  ('2033B', 549, 1, 'Résultat');

INSERT INTO printed_cell
SELECT '2033B', place, 2, label, column_type, box, rule
FROM (VALUES
  (410, 'BENEFICE', '312', 'Report du bénéfice ou du déficit comptable', '> = 310 min 0'),
  (411, 'DEFICIT', '314', 'Report du bénéfice ou du déficit comptable', '> = 312 - 310'),
  (430, 'BENEFICE', '316', 'Rémunérations et avantages personnels non déductibles', 'IR: D 644 | ?'),
  (440, 'BENEFICE', '318',
    'Amortissements excédentaires (art. 39-4 du CGI) et autres amortissements '
    'non déductibles', '?'),
  (450, 'BENEFICE', '322', 'Provisions non déductibles', '> = 2033D:780'),
  (460, 'BENEFICE', '324', 'Impôts et taxes non déductibles',
    'IS: D 63514 695 696 698 699 | D 695 696 698 699'),
  (470, 'BENEFICE', '330', 'Divers, dont intérêts excédentaires des comptes courants d’associés et '
    'écarts de valeurs liquidatives sur OPC', '> = amendes + sans_piece + dons + 247 + 248 + divers'),
  (480, 'BENEFICE', '251',
    'Fraction des loyers à réintégrer dans le cadre d’un crédit-bail immobilier '
    'et de levée d’option', '?'),
  (490, 'BENEFICE', '998',
    'Charges afférentes à l’activité relevant du régime optionnel de taxation '
    'au tonnage', '?'),
  (500, 'BENEFICE', '999', 'Résultat fiscal afférent à l’activité relevant du régime optionnel de '
    'taxation au tonnage', '?'),
  (520, 'DEFICIT', '997',
    'Produits afférents à l’activité relevant du régime optionnel de taxation '
    'au tonnage', '?'),
  (530, 'DEFICIT', '342',
    'Exonérations (entreprises nouvelles, jeunes entreprises innovantes, zones '
    'aidées)', '> = 986 + 987 + 989 + 127 + 138 + 991 + 181 + 345 + 344 + 992 + 993'),
  (540, 'DEFICIT', '350', 'Divers, dont créance due au titre du report en arrière du déficit et '
    'déduction exceptionnelle',
    '> = 346 + 655 + 643 + 645 + 647 + 648 + 641 + 990 + 649 + filiales + autres_deductions'),
  (550, 'BENEFICE', '352', 'Résultat fiscal avant imputation des déficits antérieurs',
    '= 312 + 316 + 318 + 322 + 324 + 330 + 251 + 998 + 999 - 314 - 997 - 342 - 350 min 0'),
  (551, 'DEFICIT', '354', 'Résultat fiscal avant imputation des déficits antérieurs',
    '= 314 + 997 + 342 + 350 - 312 - 316 - 318 - 322 - 324 - 330 - 251 - 998 - 999 min 0'),
  (560, 'BENEFICE', '356', 'Déficit de l’exercice reporté en arrière', 'IS: ?'),
  (570, 'DEFICIT', '360', 'Déficits antérieurs reportables imputés sur le résultat',
    '> IS: losses 352 2033D:982 2033D:982bis'),
  (580, 'BENEFICE', '370', 'Résultat fiscal après imputation des déficits', '= 352 - 360 min 0'),
  (581, 'DEFICIT', '372', 'Résultat fiscal après imputation des déficits', '= 354 - 356 min 0')
) AS line (place, column_type, box, label, rule);

INSERT INTO printed_cell VALUES
  ('2033B', 900, 1, 'Amendes et pénalités', 'EDI', 'amendes', 'D 6582'),
  ('2033B', 901, 1, 'Dépenses sans justificatif', 'EDI', 'sans_piece', 'D 6589');
INSERT INTO printed_cell VALUES
  ('2033B', 472, 2, 'Dons ouvrant droit à une réduction d’impôt', 'BENEFICE', 'dons', '?', NULL,
    NULL, '{"contained_in": "330"}'),
  ('2033B', 474, 2, 'Autres charges non déductibles', 'BENEFICE', 'divers', '?', NULL, NULL,
    '{"contained_in": "330"}');

-- Parts of a line.
INSERT INTO printed_cell
SELECT form, place, 3, label, 'N', box, rule, NULL, box, jsonb_build_object('contained_in', whole)
FROM (VALUES
  ('2033A', 251, '131', '132',
    'Dont réserve relative à l’achat d’œuvres originales d’artistes vivants',
    '?'),
  ('2033A', 361, '169', '172', 'Dont montant de la TVA', 'C+ 445'),
  ('2033B', 31, '209', '210', 'Dont export et livraisons intracommunautaires',
    'net export_hors_ue livraison_intracom /707'),
  ('2033B', 41, '215', '214', 'Dont export et livraisons intracommunautaires (biens)',
    'net export_hors_ue livraison_intracom /701 /702 /703'),
  ('2033B', 51, '217', '218', 'Dont export et livraisons intracommunautaires (services)',
    'net export_hors_ue livraison_intracom prestation_etranger /704 /705 /706 /708'),
  ('2033B', 171, '243', '244', 'Dont CFE et CVAE', 'D 63511'),
  ('2033B', 191, '380', '252', 'Dont cotisations personnelles de l’exploitant', 'D 646'),
  ('2033B', 201, '255', '254', 'Dont amortissements du fonds de commerce', '?'),
  ('2033B', 221, '259', '262', 'Dont provisions fiscales pour implantations à l’étranger', '?'),
  ('2033B', 222, '260', '262', 'Dont cotisations syndicales et professionnelles', '?')
) AS line (form, place, box, whole, label, rule);

INSERT INTO printed_cell
SELECT '2033B', place, 3, label, CASE WHEN place < 480 THEN 'BENEFICE' ELSE 'DEFICIT' END, box, '?',
  NULL, CASE WHEN box ~ '^\d' THEN box END, jsonb_build_object('contained_in', whole)
FROM (VALUES
  (471, '330', '247', 'Dont intérêts excédentaires des comptes courants d’associés'),
  (473, '330', '248', 'Dont écarts de valeurs liquidatives sur OPC'),
  (531, '342', '986', 'Entreprises nouvelles'),
  (532, '342', '987', 'ZFU-TE'),
  (533, '342', '989', 'JEI'),
  (534, '342', '127', 'ZRD'),
  (535, '342', '138', 'ZRR'),
  (536, '342', '991', 'Bassins d’emploi à redynamiser'),
  (537, '342', '181', 'FRR'),
  (538, '342', '345', 'ZFANG'),
  (539, '342', '344', 'Investissements et souscriptions outre-mer'),
  (539, '342', '992', 'BUD'),
  (539, '342', '993', 'Zone de développement prioritaire'),
  (541, '350', '346', 'Créance due au titre du report en arrière du déficit'),
  (542, '350', '655', 'Déduction exceptionnelle (art. 39 decies)'),
  (543, '350', '643', 'Déduction exceptionnelle (art. 39 decies A)'),
  (544, '350', '645', 'Déduction exceptionnelle (art. 39 decies B)'),
  (545, '350', '647', 'Déduction exceptionnelle (art. 39 decies C)'),
  (546, '350', '648', 'Déduction exceptionnelle (art. 39 decies D)'),
  (547, '350', '641', 'Déduction exceptionnelle (art. 39 decies E)'),
  (548, '350', '990', 'Déduction exceptionnelle (art. 39 decies F)'),
  (549, '350', '649', 'Déduction exceptionnelle (art. 39 decies G)'),
  (549, '350', 'filiales', 'Régime des sociétés mères et des filiales'),
  (549, '350', 'autres_deductions', 'Autres déductions')
) AS part (place, whole, box, label);

INSERT INTO printed_cell VALUES
  ('2033A', 500, 0, 'Renvois');
INSERT INTO printed_cell VALUES
  ('2033A', 510, 1, '(1) Dont immobilisations financières à moins d’un an', 'N', '193', '?'),
  ('2033A', 520, 1, '(2) Dont créances à plus d’un an', 'N', '197', '?'),
  ('2033A', 530, 1, '(3) Dont comptes courants d’associés débiteurs', 'N', '199', 'D+ 455'),
  ('2033A', 540, 1, '(4) Dont dettes à plus d’un an', 'N', '195', '> instalment loans'),
  ('2033A', 550, 1, '(5) Coût de revient des immobilisations acquises ou créées au cours de '
    'l’exercice', 'N', '182', 'D 2 !28 !29 entries'),
  ('2033A', 560, 1,
    '(5) Prix de vente hors TVA des immobilisations cédées au cours de l’exercice', 'N',
    '184', 'C 757 7671 period');
