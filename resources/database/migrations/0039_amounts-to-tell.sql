-- What the books can't know of a return, with its boxes: it is asked for beside the return until it is filed.
ALTER TABLE fiscal_declaration ADD COLUMN to_tell jsonb NOT NULL DEFAULT '[]';
