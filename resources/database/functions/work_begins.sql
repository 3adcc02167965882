-- The day from which work can be late here. A company of 2019 that came here in 2026 begins with 2026, or with 2024
-- once a piece of that year is here. Older exercises only stand in the calendar, until the owner says who kept them.
CREATE FUNCTION work_begins() RETURNS date LANGUAGE sql STABLE AS $$
  SELECT greatest(public.books_begin(), coalesce(min(start_date),
    -- Where somebody else finishes today's exercise, the work begins with the next.
    (SELECT max(end_date) + 1 FROM public.period WHERE type = 'EXERCICE')))
  FROM public.period exercise
  WHERE type = 'EXERCICE' AND NOT managed_externally AND (
    stage = 'closed' OR end_date >= current_date OR end_date <@ public.kept_here()
    OR end_date >= (SELECT created_at::date FROM public.company)
    -- What was booked into a wrong year, and taken back, happened elsewhere.
    OR EXISTS (SELECT 1 FROM public.journal_entry_header header
      WHERE exercise_id = exercise.id AND reversal_of_header_id IS NULL AND NOT EXISTS (
        SELECT 1 FROM public.journal_entry_header reversal
        WHERE reversal.reversal_of_header_id = header.id AND reversal.decision = 'APPROVED'))
    OR EXISTS (SELECT 1 FROM public.document WHERE doc_date BETWEEN start_date AND end_date
      AND NOT EXISTS (SELECT 1 FROM public.document_link
        WHERE child_id = document.id AND kind = 'REVERSAL'))
    OR EXISTS (SELECT 1 FROM public.fiscal_declaration
      JOIN public.period declared ON declared.id = period_id
      WHERE declared.end_date BETWEEN exercise.start_date AND exercise.end_date))
$$;
