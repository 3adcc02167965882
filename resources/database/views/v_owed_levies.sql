-- What the accounts owe for wages, contributions and taxes, before and after their notices come. No account bears all
-- of the VAT before its return is filed, though it may be paid by then.
CREATE VIEW v_owed_levies AS
SELECT told.code, told.label, sum(credit - debit) AS amount
FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
JOIN ref_account account ON account.code = account_code
CROSS JOIN LATERAL (SELECT CASE WHEN account_code !~ '^445' THEN account_code END AS code,
  CASE WHEN account_code ~ '^445' THEN 'TVA, déclarée ou non' ELSE account.label END AS label) AS told
WHERE account_code ~ '^(42|43|442|444|445[2567]|44581|447)' AND decision <> 'REJECTED'
  AND header.id NOT IN (SELECT repeated_balances())
GROUP BY told.code, told.label HAVING sum(credit - debit) > 0;
