import type { Reader } from "../core/database";
import { formatAmount, toCents } from "../records/money";

/** Wages, contributions and taxes are owed before their notices come: until then no third party shows them. */
export async function remarksOnLevies(tx: Reader): Promise<string[]> {
  const owed = await tx.all<{ code: string | null; label: string; amount: number }>(
    "SELECT code, label, amount FROM v_owed_levies ORDER BY coalesce(code, '445')",
  );
  if (owed.length === 0) return [];
  const debts = owed.map(({ code, label, amount }) => {
    const place = code ? `au ${code} (${label})` : `de ${label}`;
    return `${formatAmount(toCents(amount))} ${place}`;
  });
  return [
    `Aux salariés, aux organismes sociaux et aux impôts, la société doit ce que disent les comptes, avis reçu ou non\u00a0: ${debts.join(", ")}.`,
  ];
}
