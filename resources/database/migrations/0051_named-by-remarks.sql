-- The pieces and movements that its remarks name: a click on a name opens it.
ALTER TABLE fiscal_declaration ADD COLUMN named jsonb NOT NULL DEFAULT '[]';
