-- By box, what an update counts otherwise than the version by which a return was filed: no change of its books.
ALTER TABLE fiscal_declaration ADD COLUMN recounted jsonb;
