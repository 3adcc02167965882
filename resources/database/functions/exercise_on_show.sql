-- The exercise whose figures tell how the company does: that of today, from its first approved sale or cost on. In
-- January the one before is still worked on.
CREATE FUNCTION exercise_on_show() RETURNS text LANGUAGE sql STABLE AS $$
  SELECT id FROM (
    SELECT * FROM public.period WHERE type = 'EXERCICE'
    ORDER BY start_date <= current_date DESC, end_date DESC LIMIT 2) latest
  ORDER BY EXISTS (
    SELECT FROM public.journal_entry_header entry
    JOIN public.journal_entry_line ON header_id = entry.id
    LEFT JOIN public.document ON document.id = source_doc_id
    WHERE entry_date BETWEEN latest.start_date AND latest.end_date AND decision = 'APPROVED'
      AND account_code >= '6' AND account_code < '8'
      -- What takes back the accruals of the year before is no sale or cost of its own, nor is its closing.
      AND (metadata ? 'mirrors' OR metadata->>'type_od' = 'cloture_resultat') IS NOT TRUE
  ) DESC, start_date <= current_date DESC, end_date DESC LIMIT 1
$$;
