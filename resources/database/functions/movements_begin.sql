-- Movements before this day are in the books without their statement: in the opening balances, or in what another
-- program had booked up to its last payment. What founders paid before the company's first day is in neither.
CREATE FUNCTION movements_begin() RETURNS date LANGUAGE sql STABLE AS $$
  SELECT greatest(
    CASE WHEN public.founding_day() IS NULL THEN public.books_begin() ELSE '-infinity' END,
    (SELECT max(last.entry_date) + 1
     FROM public.document file
     JOIN public.period exercise ON exercise.type = 'EXERCICE' AND exercise.end_date = file.doc_date
     CROSS JOIN LATERAL (
       SELECT entry_date FROM public.journal_entry_header h
       WHERE entry_date BETWEEN exercise.start_date AND least(exercise.end_date, file.created_at::date)
         AND created_at <= file.created_at AND source_doc_id IS NULL AND source_txn_id IS NULL
         AND journal_code <> 'AN' AND EXISTS (
           SELECT FROM public.journal_entry_line WHERE header_id = h.id AND account_code LIKE '512%')
       ORDER BY entry_date DESC LIMIT 1) last
     WHERE file.nature IN ('FEC_IMPORT_MANIFEST', 'FEC_IMPORT_UPDATE')
       AND public.counts(file)
       -- A newer file may also hold a correction alone, for days whose movements are booked here.
       AND (file.nature = 'FEC_IMPORT_MANIFEST' OR NOT EXISTS (
         SELECT FROM public.bank_transaction
         WHERE header_id IS NOT NULL
           AND value_date BETWEEN exercise.start_date AND last.entry_date))))
$$;
