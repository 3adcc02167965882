-- The law tells it, with the day from which it holds.
ALTER TABLE qualification_rule DROP COLUMN vat_share;
