-- What entries written by hand ended of an invoice without a payment: 480 of a debt that was given up, or a
-- discount of 20.
CREATE VIEW v_given_up AS
SELECT settled_doc_id AS doc_id, sum(l.debit - l.credit) AS debited
FROM journal_entry_line l
JOIN standing_entries() h ON h.id = l.header_id
WHERE settled_doc_id IS NOT NULL
GROUP BY settled_doc_id;
