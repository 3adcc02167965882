/**
 * What an entry is about, in SQL: of an invoice or payslip what its paper asks for, without the deposits that it takes
 * off, the VAT that a buyer owes himself, or what the employer pays besides. A payment that makes waiting VAT (4458) due
 * holds this VAT too, and one that settles a return names all that was collected beside what is to pay (44551). Balances
 * that are brought forward (AN) are about all they hold.
 */
export const entryAmount = (header: string) => `coalesce((
  SELECT coalesce(
    CASE WHEN ${header}.journal_code IN ('AC', 'VE', 'PA') THEN
      nullif(abs(sum(debit - credit) FILTER (WHERE account_code ~ '^(40[14]|411|421)')), 0) END,
    nullif(sum(credit) FILTER (WHERE account_code = '44551'), 0),
    CASE WHEN bool_or(account_code LIKE '4458%') THEN nullif(greatest(
      sum(debit) FILTER (WHERE account_code NOT LIKE '445%'),
      sum(credit) FILTER (WHERE account_code NOT LIKE '445%')), 0) END)
  FROM journal_entry_line WHERE header_id = ${header}.id AND ${header}.journal_code <> 'AN'), ${header}.total_debit)`;
