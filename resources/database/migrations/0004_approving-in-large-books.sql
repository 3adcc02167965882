-- Settlements without a movement know their entry.
CREATE INDEX ON reconciliation_group ((metadata ->> 'entry_id'))
  WHERE metadata ->> 'entry_id' IS NOT NULL;

-- Which entries bear VAT.
CREATE INDEX ON journal_entry_line (header_id) WHERE account_code LIKE '445%';
