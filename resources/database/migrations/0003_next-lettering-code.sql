-- The last code of an account gives the next one.
CREATE INDEX ON lettering_group (account_code, length(code), code);
