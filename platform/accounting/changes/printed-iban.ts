import type { Reader } from "../core/database";
import type { Row, RowChange } from "../core/recorded";
import { Refusal } from "../core/refusal";
import type { Caller } from "../core/tool";
import { ibansIn } from "../records/check-digits";
import type { PrintedIbanChange } from "../records/refusals";

/** Where invoices ask customers to pay. */
export const printedIban = `SELECT iban FROM bank_account WHERE is_active AND iban IS NOT NULL
  ORDER BY created_at, id LIMIT 1`;

const read = async (tx: Reader) => (await tx.first<{ iban: string }>(printedIban))?.iban ?? null;

/**
 * What customers pay to a foreign account is gone: whatever the agent does, the next invoice prints
 * another IBAN only once the user has agreed. Called before the change, it gives the check for its end.
 */
export async function keepPrintedIban(
  tx: Reader,
  caller: Caller,
): Promise<(changes: readonly RowChange[]) => Promise<void>> {
  if (caller.actor !== "LLM" || caller.isAgreed) return async () => {};
  const before = await read(tx);
  return async (changes) => {
    const after = await read(tx);
    const printed_iban = after === before ? ibanInTexts(changes, before) : { before, after };
    if (!printed_iban) return;
    throw new Refusal("L’IBAN de vos factures ne change qu’avec votre accord.", { printed_iban });
  };
}

function ibanInTexts(
  changes: readonly RowChange[],
  own: string | null,
): PrintedIbanChange | undefined {
  for (const change of changes) {
    if (change.op === "delete") continue;
    const former = change.op === "update" ? printedTexts(change.table, change.before) : [];
    const known = new Set([own, ...ibansIn(former.join(" "))]);
    const texts = printedTexts(change.table, change.after);
    // One may also begin in the name and end in the address.
    const found = [...new Set(ibansIn(texts.join(" ")))].filter((iban) => !known.has(iban));
    if (found.length === 0) continue;
    const holder = texts.find((text) => ibansIn(text).some((iban) => found.includes(iban)));
    return { before: own, after: found.join(", "), text: holder ?? texts.join(" ") };
  }
  return undefined;
}

/** What an invoice takes over as it was written, in the order in which it prints it. */
function printedTexts(table: string, row: Row): string[] {
  switch (table) {
    case "company":
      return textsIn([row.name, row.legal_form, row.address, row.metadata, row.vat_number]);
    case "third_party":
      return row.role === "SUPPLIER" ? [] : textsIn([row.name, row.address, row.email]);
    case "source_file":
      return textsIn((row.extract_json as Row | null)?.facture);
    default:
      return [];
  }
}

function textsIn(value: unknown): string[] {
  if (typeof value === "string") return [value];
  return typeof value === "object" && value ? Object.values(value).flatMap(textsIn) : [];
}
