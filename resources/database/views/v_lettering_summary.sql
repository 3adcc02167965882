CREATE VIEW v_lettering_summary AS
SELECT l.account_code, a.label AS account_label,
  count(*)::integer AS total_lines,
  count(*) FILTER (WHERE lettered.amount >= l.debit + l.credit)::integer AS lettered_lines,
  count(*) FILTER (WHERE lettered.amount < l.debit + l.credit)::integer AS partial_lines,
  count(*) FILTER (WHERE lettered.amount IS NULL)::integer AS unlettered_lines,
  sum(greatest(l.debit - coalesce(lettered.amount, 0), 0)) AS unlettered_debit,
  sum(greatest(l.credit - coalesce(lettered.amount, 0), 0)) AS unlettered_credit
FROM journal_entry_line l
JOIN journal_entry_header h ON h.id = l.header_id AND h.decision = 'APPROVED'
JOIN ref_account a ON a.code = l.account_code
LEFT JOIN (
  SELECT entry_line_id, sum(amount) AS amount FROM lettering_item GROUP BY entry_line_id
) lettered ON lettered.entry_line_id = l.id
WHERE l.account_code ~ '^(40|41|42|455|467)'
  -- What they repeat is lettered where it stands.
  AND h.id NOT IN (SELECT repeated_balances())
GROUP BY l.account_code, a.label;
