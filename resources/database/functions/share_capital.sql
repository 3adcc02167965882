-- What the company told, else what its books hold on 101. A sole trader's own capital is nobody's business.
CREATE FUNCTION share_capital() RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT coalesce(capital, (
    SELECT nullif(sum(credit - debit), 0) FROM journal_entry_line
    JOIN journal_entry_header header ON header.id = header_id
    WHERE account_code LIKE '101%' AND decision = 'APPROVED'
      AND header.id NOT IN (SELECT repeated_balances())))
  FROM company WHERE NOT is_sole_trader()
$$;
