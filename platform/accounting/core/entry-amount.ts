/** What an entry is about, in SQL: a payment that makes waiting VAT (4458) due holds this VAT too. */
export const entryAmount = (header: string) => `coalesce((
  SELECT CASE WHEN bool_or(account_code LIKE '4458%') THEN nullif(greatest(
    sum(debit) FILTER (WHERE account_code NOT LIKE '445%'),
    sum(credit) FILTER (WHERE account_code NOT LIKE '445%')), 0) END
  FROM journal_entry_line WHERE header_id = ${header}.id), ${header}.total_debit)`;
