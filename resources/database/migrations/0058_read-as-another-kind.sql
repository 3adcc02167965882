-- As which other kinds its papers are read: its owner put the kind right, or said that two of them are one.
ALTER TABLE sales_source ADD COLUMN known_kinds text[] NOT NULL DEFAULT '{}';
