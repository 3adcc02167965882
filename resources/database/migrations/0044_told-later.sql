-- By box, what came to an untaxed one after the return of VAT was sent: the next return tells it.
ALTER TABLE fiscal_declaration ADD COLUMN told_later jsonb;
