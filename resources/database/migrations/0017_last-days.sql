-- An account that was closed had statements until then, and staff that left owed contributions.
ALTER TABLE bank_account ADD COLUMN off_since date;
ALTER TABLE fiscal_settings ADD COLUMN salaries_jusqu_au date;
