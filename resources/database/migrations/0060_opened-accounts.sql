-- A new account has no statements from before its first day, which nobody could say.
ALTER TABLE bank_account ADD COLUMN open_since date;
