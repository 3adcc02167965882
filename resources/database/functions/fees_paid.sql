-- Fees, commissions and brokerage paid in an exercise, with their VAT, by recipient: an invoice counts
-- with what was paid of it in these days. What no invoice stands behind counts when it is booked, but for
-- invoices still to come. Opening balances tell who got theirs by the names of their lines at best, and not with
-- which VAT: whoever is paid since may be one of them.
CREATE FUNCTION fees_paid(period_id text)
RETURNS TABLE (third_party_id text, name text, number text, amount numeric, is_taken_over boolean)
LANGUAGE sql STABLE AS $$
  WITH exercise AS (SELECT start_date, end_date FROM public.period WHERE id = $1),
  booked AS (
    SELECT h.id AS entry, h.entry_date, d.id AS piece, d.amount AS billed,
      CASE d.nature WHEN 'OPENING_BALANCES' THEN nullif(l.label, h.label) ELSE h.label END AS subject,
      d.nature IS NOT DISTINCT FROM 'OPENING_BALANCES' AS is_taken_over,
      -- Another program's entries name him where they owe him the sum.
      coalesce(l.third_party_id, d.third_party_id, (
        SELECT min(owed.third_party_id) FROM public.journal_entry_line owed
        WHERE owed.header_id = h.id AND owed.account_code LIKE '40%')) AS party,
      d.nature NOT IN ('OD', 'RELEVE_BANCAIRE', 'OPENING_BALANCES') AS is_bill,
      (l.debit - l.credit)
        * CASE d.nature WHEN 'OPENING_BALANCES' THEN 1 ELSE public.with_vat(h.id) END AS fees
    FROM public.journal_entry_line l
    JOIN public.standing_entries() h ON h.id = l.header_id
    LEFT JOIN public.document d ON d.id = h.source_doc_id
    WHERE l.account_code ~>=~ '622' AND l.account_code ~<~ '623'
  ),
  paid AS (
    SELECT party, subject, is_taken_over, entry, fees * payment.amount / nullif(billed, 0) AS amount
    FROM booked JOIN public.v_doc_payment payment ON payment.doc_id = piece
    JOIN public.reconciliation_group settled ON settled.id = payment.group_id
    LEFT JOIN public.bank_transaction txn ON txn.id = settled.txn_id, exercise
    -- Paid in cash or by the manager, it was paid on its own day.
    WHERE is_bill AND coalesce(txn.value_date, entry_date)
      BETWEEN start_date AND end_date
    UNION ALL
    SELECT party, subject, is_taken_over, entry, fees
    FROM booked, exercise
    WHERE is_bill IS NOT TRUE AND entry_date BETWEEN start_date AND end_date AND NOT EXISTS (
      SELECT FROM public.journal_entry_line accrued
      WHERE accrued.header_id = entry AND accrued.account_code LIKE '408%')
  )
  SELECT party, coalesce(tp.name, min(subject)), tp.registration_number, round(sum(paid.amount), 2),
    bool_or(paid.is_taken_over)
  FROM paid LEFT JOIN public.third_party tp ON tp.id = party
  GROUP BY party, tp.name, tp.registration_number, CASE WHEN party IS NULL THEN entry END,
    CASE WHEN party IS NULL THEN subject END
$$;
