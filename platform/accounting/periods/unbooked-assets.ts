/** Condition in SQL on `asset`: its purchase wasn't taken back. */
export const isBought = `NOT EXISTS (
  SELECT 1 FROM document purchase
  WHERE purchase.id = asset.source_doc_id AND NOT counts(purchase))`;

/** What assets lost, and no entry tells yet. */
export const dueDepreciation = `
  SELECT part.id, asset.id AS asset, asset.label, account_code, left_over AS amount, period_end,
    acquisition_date
  FROM depreciation_schedule part JOIN fixed_asset asset ON asset.id = fixed_asset_id
  CROSS JOIN LATERAL depreciation_left(part) AS left_over
  WHERE posted_header_id IS NULL AND left_over > 0 AND ${isBought}`;

/** Condition in SQL on `asset`: it went back to its seller, whose credit note took its price off the accounts already. */
export const isRefunded = `EXISTS (
  SELECT 1 FROM document note WHERE note.id = asset.metadata->>'sold_by' AND note.nature = 'AVOIR_FOURNISSEUR')`;

/** Assets that were sold or scrapped, and still stand in the books. */
export const leavingAssets = `
  SELECT asset.id, label, account_code, disposal_date AS day,
    CASE WHEN ${isRefunded} THEN 0 ELSE acquisition_amount END AS price,
    coalesce((SELECT sum(amount) FROM depreciation_schedule WHERE fixed_asset_id = asset.id), 0)
      AS written_off
  FROM fixed_asset asset
  WHERE disposal_date > (SELECT books_begin()) AND ${isBought} AND NOT EXISTS (
    SELECT 1 FROM document WHERE metadata->>'removes' = asset.id
      AND counts(document))`;

/** Both by the first ended exercise that can still take them: its id and last day, the sum, and names of what left. */
export const unbookedAssets = `
  SELECT exercise.id, end_date, sum(amount) AS amount,
    coalesce(string_agg(leaving, ', ' ORDER BY day), '') AS leaving
  FROM (
    -- Said here too, or each part of all plans to come would be worked out first.
    SELECT period_end AS day, amount, NULL AS leaving FROM (${dueDepreciation}) due
    WHERE period_end < current_date
    UNION ALL SELECT day, 0, label FROM (${leavingAssets}) leaving) unbooked
  CROSS JOIN LATERAL (
    SELECT * FROM period
    WHERE type = 'EXERCICE' AND stage = 'open' AND NOT managed_externally
      AND end_date >= day AND end_date < current_date
    ORDER BY end_date LIMIT 1) exercise
  WHERE NOT is_unclaimed(exercise)
  GROUP BY exercise.id, end_date`;
