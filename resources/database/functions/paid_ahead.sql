-- What an exercise paid or got for invoices of the next one: deposits, though no bill of theirs told so. What stands
-- on 401 or 411 for them belongs on 4091 or 4191 in its balance sheet, and what else the same party is owed stays a
-- debt. Two rows for each, debit positive.
CREATE FUNCTION paid_ahead(period_id text)
RETURNS TABLE (account_code text, third_party_id text, balance numeric) LANGUAGE sql STABLE AS $$
  WITH paid AS (
    SELECT invoice.third_party_id, line.account_code, -sign(txn.amount) * item.amount AS held
    FROM public.period
    JOIN public.document invoice ON invoice.nature IN ('FACTURE_FOURNISSEUR', 'FACTURE_CLIENT')
      AND invoice.doc_date BETWEEN end_date + 1 AND end_date + 366 AND public.counts(invoice)
    JOIN public.reconciliation_item item ON item.doc_id = invoice.id
      -- What was told since the annual return was prepared that was sent would only move it to another box.
      AND item.created_at <= coalesce((
        SELECT min(paper.created_at) FROM public.fiscal_declaration sent
        JOIN public.source_file paper ON paper.id = sent.source_file_id
        WHERE sent.period_id = period.id AND sent.form_code LIKE 'LIASSE%' AND sent.submitted_at IS NOT NULL),
        'infinity')
    JOIN public.reconciliation_group recon ON recon.id = item.group_id
    JOIN public.bank_transaction txn ON txn.id = recon.txn_id AND txn.value_date <= end_date
    CROSS JOIN LATERAL (
      SELECT booked.account_code FROM public.standing_entries() entry
      JOIN public.journal_entry_line booked ON booked.header_id = entry.id
      WHERE entry.source_txn_id = txn.id AND entry.decision = 'APPROVED' AND entry.entry_date <= end_date
        AND booked.account_code ~ '^4[01]1' AND booked.third_party_id = invoice.third_party_id
      LIMIT 1) AS line
    WHERE period.id = $1 AND period.type = 'EXERCICE')
  SELECT account_code, third_party_id, -held FROM paid
  UNION ALL SELECT CASE WHEN account_code LIKE '40%' THEN '4091' ELSE '4191' END, third_party_id, held FROM paid
$$;
