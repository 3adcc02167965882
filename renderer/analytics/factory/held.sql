(entry_date <= '{{end_date}}' AND entry_date >= coalesce((
      -- Each year that was closed handed on what stood before: only since then everything counts.
      SELECT max(start_date) FROM journal_entry_header JOIN period ON period.id = exercise_id
      WHERE journal_code = 'AN' AND decision = 'APPROVED' AND entry_date <= '{{end_date}}'
    ), '-infinity'))
