-- What customers owe for their invoices of each paper of a till, which counts these sales: account 411 holds them there, and
-- nobody owes them twice. An invoice comes off its own paper as far as that one is open, else off the youngest that is. What
-- no paper has room for the till doesn't count, whatever was said of it.
CREATE VIEW v_open_for_customers AS
WITH owed AS MATERIALIZED (
  SELECT sales_source_id, paper_id, sum(open_balance) AS amount FROM v_counted_invoice
  WHERE open_balance <> 0 GROUP BY sales_source_id, paper_id
), paper AS (
  SELECT piece.id, piece.third_party_id AS source_id, piece.sales_source_id, piece.doc_date, coalesce(owed.amount, 0) AS owed,
    greatest(once.left_to_pay, 0) AS room
  FROM document piece JOIN v_open_doc_balance balance ON balance.id = piece.id
  CROSS JOIN LATERAL (SELECT balance.left_to_pay OFFSET 0) AS once
  LEFT JOIN owed ON owed.paper_id = piece.id
  WHERE piece.sales_source_id = ANY (ARRAY(SELECT sales_source_id FROM owed))
), own AS (
  SELECT *, least(owed, room) AS amount, room - greatest(least(owed, room), 0) AS free FROM paper
), running AS (
  SELECT *, sum(owed - amount) OVER (PARTITION BY sales_source_id) AS others,
    sum(free) OVER (PARTITION BY sales_source_id ORDER BY doc_date DESC, id) - free AS free_before
  FROM own
)
SELECT id, source_id, amount + greatest(least(free, others - free_before), 0) AS amount FROM running;
