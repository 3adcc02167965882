-- Returns that were filed, and whose correction was not. After a mere reopening none is needed: once its period closes
-- it is what it was. What a paid instalment lacks is paid with the balance.
CREATE VIEW v_return_to_correct AS
SELECT o.period_id, o.form_code
FROM fiscal_obligation o
JOIN period p ON p.id = o.period_id
CROSS JOIN LATERAL (
  SELECT id, state FROM fiscal_declaration
  WHERE period_id = o.period_id AND form_code = o.form_code AND state <> 'ARCHIVED'
  ORDER BY created_at DESC, id DESC LIMIT 1) newest
CROSS JOIN LATERAL (SELECT p.metadata->'reopens'->-1 AS reopening) last
WHERE o.status = 'FILED' AND o.form_code NOT IN ('2571', '3514')
  AND CASE newest.state
    WHEN 'PREPARED' THEN true
    -- Entries are slow to look through: only a period that was reopened needs them.
    WHEN 'NEEDS_REVISION' THEN coalesce(reopening->'unrevised' ? newest.id, false) IS FALSE
      OR EXISTS (SELECT 1 FROM journal_entry_header
        WHERE entry_date BETWEEN p.start_date AND p.end_date
          AND approved_at > (reopening->>'at')::timestamptz)
    ELSE false END;
