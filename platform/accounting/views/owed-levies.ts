import type { Reader } from "../core/database";
import { formatAmount, toCents } from "../records/money";

/** Wages, contributions and taxes are owed before their notices come: until then no third party shows them. */
export async function remarksOnLevies(tx: Reader): Promise<string[]> {
  const owed = await tx.all<{ place: string; amount: number }>(
    `SELECT place, sum(credit - debit) AS amount
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     JOIN ref_account account ON account.code = account_code
     -- No account bears all of the VAT before its return is filed, though it may be paid by then.
     CROSS JOIN LATERAL (SELECT CASE WHEN account_code ~ '^445' THEN 'de TVA, déclarée ou non'
       ELSE format('au %s (%s)', account_code, account.label) END AS place) AS told
     WHERE account_code ~ '^(42|43|442|444|445[2567]|44581|447)' AND decision <> 'REJECTED'
       AND header.id NOT IN (SELECT repeated_balances())
     GROUP BY place HAVING sum(credit - debit) > 0 ORDER BY min(account_code)`,
  );
  if (owed.length === 0) return [];
  const debts = owed.map(({ place, amount }) => `${formatAmount(toCents(amount))} ${place}`);
  return [
    `Aux salariés, aux organismes sociaux et aux impôts, la société doit ce que disent les comptes, avis reçu ou non\u00a0: ${debts.join(", ")}.`,
  ];
}
