(entry_date BETWEEN '{{start_date}}' AND '{{end_date}}'
      -- Until the year before is closed, nothing repeats what it left.
      OR entry_date < '{{start_date}}' AND header_id NOT IN (SELECT repeated_balances())
        AND NOT EXISTS (
          SELECT FROM journal_entry_header
          WHERE journal_code = 'AN' AND decision = 'APPROVED'
            AND entry_date BETWEEN '{{start_date}}' AND '{{end_date}}'
        ))
