SELECT CASE WHEN count(*) = 1 THEN sum((
    SELECT count(*) FROM period former
    WHERE former.type = 'EXERCICE' AND former.stage = 'open' AND former.end_date < period.start_date
      AND EXISTS (SELECT FROM journal_entry_header WHERE exercise_id = former.id AND decision = 'APPROVED')
      AND NOT EXISTS (SELECT FROM journal_entry_header WHERE exercise_id = period.id AND journal_code = 'AN')
  )) END AS avant
  FROM period
  WHERE type = 'EXERCICE'