-- What the company has in the bank at the end of a day: what each account's last statement says, and what the
-- books tell since. Without a printed balance what they hold.
CREATE FUNCTION bank_balance(day date) RETURNS numeric LANGUAGE sql STABLE AS $$
  WITH printed AS (
    SELECT account.id AS account, told.day, told.amount + coalesce(elsewhere.amount, 0) + coalesce(later.amount, 0)
      + coalesce(evening.amount, 0) AS amount
    FROM public.bank_account account
    CROSS JOIN LATERAL (
      SELECT statement.id, created_at FROM public.document statement
      WHERE nature = 'RELEVE_BANCAIRE' AND public.counts(statement)
        AND doc_date <= $1 + 31
        AND EXISTS (SELECT FROM public.bank_transaction
          WHERE document_id = statement.id AND bank_account_id = account.id)
        AND EXISTS (SELECT FROM public.v_printed_balance
          WHERE document_id = statement.id AND v_printed_balance.day <= $1 AND currency = 'EUR')
      ORDER BY doc_date DESC, created_at DESC LIMIT 1) last
    CROSS JOIN LATERAL (
      -- The postes of one statement share its account, and may end on days of their own: 1 100 on the 31st, and
      -- 5 010 of savings on the 30th, are 6 110.
      SELECT max(balance.day) AS day, sum(balance.amount) AS amount, array_agg(poste) AS postes FROM (
        SELECT DISTINCT ON (poste) poste, printed.day, printed.amount
        FROM public.v_printed_balance printed
        WHERE document_id = last.id AND printed.day <= $1 AND currency = 'EUR'
        ORDER BY poste, printed.day DESC, place DESC) balance) told
    -- It may hold the savings alone: the other postes stand as they were last told. One statement has to name
    -- them beside each other, else the same money may bear two names.
    LEFT JOIN LATERAL (
      WITH former AS (
        SELECT poste, printed.day, place, printed.amount, array_agg(poste) OVER (PARTITION BY document_id) AS postes
        FROM public.document statement JOIN public.v_printed_balance printed ON document_id = statement.id
        WHERE nature = 'RELEVE_BANCAIRE' AND public.counts(statement)
          AND EXISTS (SELECT FROM public.bank_transaction
            WHERE document_id = statement.id AND bank_account_id = account.id)
          AND printed.day <= told.day AND currency = 'EUR'
          -- A statement that names no poste may be of any.
          AND 'PRINCIPAL' <> ALL (told.postes)
      )
      SELECT sum(amount) AS amount FROM (
        SELECT DISTINCT ON (poste) amount FROM former
        WHERE poste = ANY ((SELECT postes FROM former WHERE postes @> told.postes AND NOT postes <@ told.postes
            ORDER BY former.day DESC LIMIT 1)::text[])
          AND poste <> ALL (told.postes) AND NOT postes <@ ARRAY['PRINCIPAL']
        ORDER BY poste, former.day DESC, place DESC) balance) elsewhere ON true
    -- A statement's opening balance is that of the morning: what moved on its day comes on top.
    LEFT JOIN LATERAL (
      SELECT sum(txn.amount) AS amount
      FROM public.bank_transaction txn
      LEFT JOIN public.journal_entry_header entry ON entry.id = txn.header_id AND decision = 'APPROVED'
      WHERE document_id = last.id AND txn.bank_account_id = account.id AND value_date = told.day
        -- Booked on a later day it is among what the books tell since.
        AND (entry_date > told.day) IS NOT TRUE) later ON public.opens_day(last.id, told.day)
    -- An export of the same evening prints no balance: what it alone tells of the day came after the statement.
    LEFT JOIN LATERAL (
      SELECT sum(amount) AS amount FROM (
        SELECT txn.amount, export.metadata #> '{answers,duplicate_movements}' IS NOT NULL AS is_told,
          row_number() OVER (PARTITION BY export.id, txn.amount ORDER BY extract_index) AS place
        FROM public.bank_transaction txn
        JOIN public.document export ON export.id = txn.document_id
          AND public.counts(export) AND export.created_at > last.created_at
        LEFT JOIN public.journal_entry_header entry ON entry.id = txn.header_id AND decision = 'APPROVED'
        WHERE txn.bank_account_id = account.id AND txn.value_date = told.day
          AND (entry_date > told.day) IS NOT TRUE
          AND NOT EXISTS (SELECT FROM public.v_printed_balance WHERE document_id = export.id)) AS told_later
      -- Banks word a movement otherwise in their exports, and may date it otherwise: each known one explains one
      -- of these, unless somebody has said which of them the statement holds.
      WHERE is_told OR place > (
        SELECT count(*) FROM public.bank_transaction known
        WHERE known.document_id = last.id AND known.amount = told_later.amount
          AND known.value_date BETWEEN told.day - 7 AND told.day + 7)
    ) evening ON NOT EXISTS (
      SELECT FROM public.v_printed_balance ends WHERE ends.document_id = last.id AND ends.day > told.day)
  )
  SELECT sum(amount) FROM (
    SELECT amount FROM printed
    UNION ALL
    SELECT held.amount FROM public.bank_held($1) held
    LEFT JOIN printed ON printed.account = held.account AND printed.day >= held.day
    WHERE printed.account IS NULL) known
$$;
