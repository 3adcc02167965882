-- The VAT in a part of an invoice, by the account that holds it. Who owes the VAT of a purchase himself still owes
-- all of it, whatever he pays of the price. Opening balances hold the VAT of many debts.
CREATE FUNCTION vat_within(invoice text, part numeric)
RETURNS TABLE (account text, amount numeric) LANGUAGE sql STABLE AS $$
  WITH held AS (
    SELECT account_code, abs(sum(debit - credit)) AS vat, max(document.amount) AS total
    FROM document JOIN standing_entries() h ON source_doc_id = document.id
    JOIN journal_entry_line ON header_id = h.id AND account_code LIKE '445%'
    WHERE document.id = $1 AND document.amount <> 0 AND nature <> 'OPENING_BALANCES'
    GROUP BY account_code HAVING sum(debit - credit) <> 0)
  SELECT account_code, round(vat * $2 / total, 2) FROM held
  WHERE NOT EXISTS (SELECT FROM held WHERE account_code ~ '^445(2|78)')
$$;
