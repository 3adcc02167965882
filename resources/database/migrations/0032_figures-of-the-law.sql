-- Figures of the law with the day from which each holds.
CREATE TABLE ref_law (
  name text NOT NULL,
  valid_from date NOT NULL,
  value numeric NOT NULL,
  PRIMARY KEY (name, valid_from)
);

-- Without an own choice a meal is judged by the law of its day. These were copied with each choice on another field.
UPDATE qualification_rule SET bracket_floor = NULL, bracket_ceiling = NULL
WHERE key = 'repas_seul' AND bracket_floor = 5.45 AND bracket_ceiling = 21.10;
