-- Where the last balance that the bank printed in an ended exercise isn't that of the books (512) on its day.
CREATE VIEW v_statement_gap AS
-- Each statement is read once, and not for each account: large books have many of both.
WITH statement AS MATERIALIZED (
  SELECT period.id AS exercise_id, document.id, place, day, poste, balance.amount AS told,
    document.metadata->>'bank_account_id' AS account_id
  FROM period JOIN document ON doc_date BETWEEN start_date AND end_date + 31
  JOIN v_printed_balance balance ON balance.document_id = document.id
  WHERE period.type = 'EXERCICE' AND period.stage = 'open' AND end_date < current_date
    AND nature = 'RELEVE_BANCAIRE' AND counts(document)
    AND balance.currency = 'EUR' AND day BETWEEN start_date AND end_date
), printed AS (
  -- The postes of one statement share its account.
  SELECT DISTINCT ON (exercise_id, account_id, day, id, poste) exercise_id, account_id, id, place, day, told
  FROM statement WHERE account_id IS NOT NULL
  ORDER BY exercise_id, account_id, day, id, poste, place DESC
), last AS MATERIALIZED (
  SELECT DISTINCT ON (exercise_id, account_id) exercise_id, account_id, day, sum(told) AS told
  FROM printed GROUP BY exercise_id, account_id, id, day
  ORDER BY exercise_id, account_id, day DESC, max(place) DESC
), moved AS MATERIALIZED (
  SELECT exercise_id, entry_date, bank_account_id, rtrim(account_code, '0') AS code, sum(debit - credit) AS amount
  FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
  WHERE exercise_id IN (SELECT exercise_id FROM last) AND decision <> 'REJECTED' AND account_code LIKE '512%'
  GROUP BY exercise_id, entry_date, bank_account_id, code
), held AS (
  SELECT last.exercise_id, account_id, sum(amount) AS own
  FROM last JOIN moved ON moved.exercise_id = last.exercise_id AND bank_account_id = account_id AND entry_date <= day
  GROUP BY last.exercise_id, account_id
), nobodys AS MATERIALIZED (
  -- Opening balances name an account of the books alone.
  SELECT * FROM moved WHERE bank_account_id IS NULL
)
SELECT exercise_id, label, day, told, own + shared AS booked FROM (
  SELECT last.exercise_id, account_name(account) AS label, day, told, coalesce(held.own, 0) AS own, shared,
    sum(told - coalesce(held.own, 0)) OVER (PARTITION BY last.exercise_id, number) AS untold
  FROM last JOIN bank_account account ON account.id = account_id
  LEFT JOIN held ON held.exercise_id = last.exercise_id AND held.account_id = account.id
  CROSS JOIN LATERAL (SELECT rtrim(coalesce(fec_account, '512'), '0') AS number) AS known
  CROSS JOIN LATERAL (
    SELECT coalesce(sum(amount), 0) AS shared FROM nobodys
    WHERE nobodys.exercise_id = last.exercise_id AND entry_date <= day
      AND (code = number OR (SELECT count(*) FROM bank_account) = 1)) taken_over) compared
-- Banks without a number of their own share what was taken over.
WHERE told <> own + shared AND (shared = 0 OR untold <> shared);
