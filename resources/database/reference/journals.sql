INSERT INTO ref_journal (code, label) VALUES
  ('AC', 'Achats'),
  ('VE', 'Ventes'),
  ('BQ', 'Banque'),
  ('CA', 'Caisse'),
  ('OD', 'Opérations diverses'),
  ('PA', 'Paie'),
  ('AN', 'À-nouveaux');
