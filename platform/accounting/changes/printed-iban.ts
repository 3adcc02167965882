import type { Reader } from "../core/database";
import { Refusal } from "../core/refusal";
import type { Caller } from "../core/tool";

/** Where invoices ask customers to pay. */
export const printedIban = `SELECT iban FROM bank_account WHERE is_active AND iban IS NOT NULL
  ORDER BY created_at, id LIMIT 1`;

const read = async (tx: Reader) => (await tx.first<{ iban: string }>(printedIban))?.iban ?? null;

/**
 * What customers pay to a foreign account is gone: whatever the agent does, the next invoice prints
 * another IBAN only once the user has agreed. Called before the change, it gives the check for its end.
 */
export async function keepPrintedIban(tx: Reader, caller: Caller): Promise<() => Promise<void>> {
  if (caller.actor !== "LLM" || caller.isAgreed) return async () => {};
  const before = await read(tx);
  return async () => {
    const after = await read(tx);
    if (after === before) return;
    throw new Refusal("L’IBAN de vos factures ne change qu’avec votre accord.", {
      printed_iban: { before, after },
    });
  };
}
