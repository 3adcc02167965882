import type { Reader } from "../core/database";
import { formatAmount, toCents } from "../records/money";
import type { Statement } from "./saved-view";

/** In SQL: what waits for approval, and what it changes in the VAT to pay. */
export const waitingEntries = (condition: string) => `
  SELECT count(DISTINCT header_id)::int AS entries,
    coalesce(sum(credit - debit) FILTER (WHERE account_code ~ '^445[267]'), 0) AS vat
  FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
  WHERE decision = 'PENDING' AND ${condition}`;

/** Pages show what waits elsewhere; an agent that reads 0 € of VAT would say so. */
export async function remarksOnWaiting(
  tx: Reader,
  { waiting, values }: Pick<Statement, "waiting" | "values">,
): Promise<string[]> {
  const left = waiting
    ? await tx.first<{ entries: number; vat: number }>(waiting, values)
    : undefined;
  if (!left?.entries) return [];
  const [what, are] = left.entries > 1 ? ["écritures", "attendent"] : ["écriture", "attend"];
  const vat = left.vat
    ? ` Avec ${left.entries > 1 ? "elles" : "elle"}, la TVA à payer changerait de ${formatAmount(toCents(left.vat))}.`
    : "";
  return [
    `Ces montants ne comptent que les écritures validées\u00a0: ${left.entries} ${what} de cette période ${are} encore (vue brouillard-comptable).${vat}`,
  ];
}
