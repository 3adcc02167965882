SELECT count(*) AS en_attente
  FROM journal_entry_header
  WHERE decision = 'PENDING'