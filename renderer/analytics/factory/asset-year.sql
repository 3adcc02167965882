CROSS JOIN LATERAL (
    SELECT coalesce(sum(amount) FILTER (WHERE period_end >= exercise.start_date), 0) AS dotation,
      coalesce(sum(amount) FILTER (
        WHERE period_end >= exercise.start_date AND posted_header_id IS NOT NULL), 0) AS posted,
      coalesce(sum(amount) FILTER (WHERE period_end <= current_date), 0) AS lost,
      coalesce(disposal_date <= least(exercise.end_date, current_date), false) AS is_gone
    FROM depreciation_schedule
    WHERE fixed_asset_id = asset.id AND period_end <= exercise.end_date
  ) year
