import type { Reader } from "../core/database";
import { formatAmount, toCents } from "../records/money";

/** Wages, contributions and taxes are owed before their notices come: until then no third party shows them. */
export async function remarksOnLevies(tx: Reader): Promise<string[]> {
  const owed = await tx.all<{ account: string; label: string; amount: number }>(
    `SELECT account_code AS account, account.label, sum(credit - debit) AS amount
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     JOIN ref_account account ON account.code = account_code
     WHERE account_code ~ '^(42|43|442|444|4455|447)' AND decision <> 'REJECTED'
       AND header.id NOT IN (SELECT repeated_balances())
     GROUP BY account_code, account.label HAVING sum(credit - debit) > 0 ORDER BY account_code`,
  );
  if (owed.length === 0) return [];
  const debts = owed.map(
    ({ account, label, amount }) => `${formatAmount(toCents(amount))} au ${account} (${label})`,
  );
  return [
    `Aux salariés, aux organismes sociaux et aux impôts, la société doit ce que disent les comptes, avis reçu ou non\u00a0: ${debts.join(", ")}.`,
  ];
}
