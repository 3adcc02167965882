CREATE VIEW v_commitment_summary AS
SELECT c.id, c.type, c.label, c.third_party_id, tp.name AS third_party_name, c.source_doc_id,
  c.start_date, c.end_date, c.total_amount, c.period_amount, c.frequency, c.status,
  coalesce(plan.echeances, '[]') AS echeances,
  coalesce(plan.total_paid, 0) AS total_paid,
  coalesce(plan.total_remaining, 0) AS total_remaining,
  coalesce(plan.overdue_amount, 0) AS overdue_amount,
  coalesce(plan.due_30d_amount, 0) AS due_30d_amount,
  coalesce(plan.current_month_cash_impact, 0) AS current_month_cash_impact,
  plan.next_due_date
FROM commitment c
LEFT JOIN third_party tp ON tp.id = c.third_party_id
LEFT JOIN LATERAL (
  SELECT
    jsonb_agg(jsonb_build_object('due_date', due_date, 'amount', amount, 'paid_at', paid_at)
      ORDER BY due_date, id) AS echeances,
    sum(amount) FILTER (WHERE paid_at IS NOT NULL) AS total_paid,
    sum(amount) FILTER (WHERE is_due) AS total_remaining,
    sum(amount) FILTER (WHERE is_due AND due_date < current_date) AS overdue_amount,
    sum(amount) FILTER (WHERE is_due AND due_date BETWEEN current_date AND current_date + 30)
      AS due_30d_amount,
    sum(amount) FILTER (
      WHERE is_due AND date_trunc('month', due_date) = date_trunc('month', current_date)
    ) AS current_month_cash_impact,
    min(due_date) FILTER (WHERE is_due AND due_date >= current_date) AS next_due_date
  FROM (
    SELECT *, paid_at IS NULL AND c.status = 'ACTIVE' AS is_due
    FROM commitment_schedule WHERE commitment_id = c.id
  ) AS instalment
) plan ON true;
