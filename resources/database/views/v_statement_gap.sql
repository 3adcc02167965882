-- Where the last balance that the bank printed in an ended exercise isn't that of the books (512) on its day.
CREATE VIEW v_statement_gap AS
SELECT period.id AS exercise_id, account_name(account) AS label, day, told, booked
FROM period JOIN bank_account account ON true
CROSS JOIN LATERAL (
  SELECT day, sum(told) AS told FROM (
    -- The postes of one statement share its account.
    SELECT DISTINCT ON (day, document.id, poste) document.id, place, day, poste, balance.amount AS told
    FROM document JOIN source_file file ON file.id = source_file_id
    JOIN v_printed_balance balance ON balance.document_id = document.id
    WHERE nature = 'RELEVE_BANCAIRE' AND counts(document)
      AND doc_date BETWEEN start_date AND end_date + 31
      AND balance.currency = 'EUR' AND day BETWEEN start_date AND end_date
      AND (replace(extract_json->>'iban', ' ', '') = account.iban OR EXISTS (
        SELECT 1 FROM bank_transaction txn
        WHERE txn.document_id = document.id AND txn.bank_account_id = account.id))
    ORDER BY day DESC, document.id, poste, place DESC) last
  GROUP BY id, day ORDER BY day DESC, max(place) DESC LIMIT 1) statement
CROSS JOIN LATERAL (
  SELECT coalesce(sum(debit - credit), 0) AS booked
  FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
  WHERE exercise_id = period.id AND decision <> 'REJECTED' AND entry_date <= day
    AND account_code LIKE '512%' AND (bank_account_id = account.id
      -- Opening balances name an account of the books alone.
      OR bank_account_id IS NULL AND (rtrim(account_code, '0') = rtrim(coalesce(fec_account, '512'), '0')
        OR (SELECT count(*) FROM bank_account) = 1))) ledger
WHERE type = 'EXERCICE' AND period.stage = 'open' AND end_date < current_date AND told <> booked;
