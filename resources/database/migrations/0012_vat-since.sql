-- A company that leaves the franchise in the course of a year charged no VAT before that day.
ALTER TABLE fiscal_settings ADD COLUMN tva_depuis date;
