CREATE VIEW v_fixed_asset_summary AS
SELECT f.id, f.label, f.source_doc_id, f.account_code, a.label AS account_label,
  f.acquisition_date, f.acquisition_amount, f.residual_value, f.depreciation_method,
  f.useful_life_months, f.status, f.disposal_date, f.disposal_amount,
  plan.total_depreciation, plan.depreciation_unposted, plan.next_unposted_period_end,
  CASE WHEN f.disposal_date <= current_date THEN 0
    ELSE f.acquisition_amount - plan.total_depreciation END AS net_book_value,
  plan.annual_depreciation_current_year, plan.annual_depreciation_posted,
  f.source_doc_id IS NULL AS missing_source_doc,
  plan.total_depreciation >= f.acquisition_amount - f.residual_value AS is_fully_depreciated
FROM fixed_asset f
JOIN ref_account a ON a.code = f.account_code
CROSS JOIN LATERAL (
  SELECT
    coalesce(sum(amount) FILTER (WHERE period_end <= current_date), 0) AS total_depreciation,
    coalesce(sum(to_post) FILTER (WHERE period_end <= current_date), 0)
      AS depreciation_unposted,
    min(period_end) FILTER (WHERE to_post > 0) AS next_unposted_period_end,
    coalesce(sum(amount) FILTER (WHERE period_start <= current_date AND period_end >= current_date),
      0) AS annual_depreciation_current_year,
    coalesce(sum(amount) FILTER (
      WHERE period_start <= current_date AND period_end >= current_date
        AND posted_header_id IS NOT NULL), 0) AS annual_depreciation_posted
  FROM (
    SELECT *, depreciation_left(depreciation_schedule) AS to_post
    FROM depreciation_schedule WHERE fixed_asset_id = f.id
  ) AS part
) plan;
