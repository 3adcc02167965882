-- What only the user can check: whoever files a return reads it then, also when the agent has prepared it.
ALTER TABLE fiscal_declaration ADD COLUMN to_check text[] NOT NULL DEFAULT '{}';
