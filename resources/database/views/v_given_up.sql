-- What entries written by hand ended of an invoice without a payment: 480 of a debt that was given up, or a
-- discount of 20.
CREATE VIEW v_given_up AS
SELECT settled_doc_id AS doc_id, sum(l.debit - l.credit) AS debited
FROM journal_entry_line l
JOIN journal_entry_header h ON h.id = l.header_id
WHERE settled_doc_id IS NOT NULL AND h.decision <> 'REJECTED' AND h.reversal_of_header_id IS NULL
  AND NOT EXISTS (
    SELECT FROM journal_entry_header back
    WHERE back.reversal_of_header_id = h.id AND back.decision = 'APPROVED')
GROUP BY settled_doc_id;
