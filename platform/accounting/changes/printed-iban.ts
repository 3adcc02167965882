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
    const printed_iban =
      after === before ? await changeInTexts(tx, changes, before) : { before, after };
    if (!printed_iban) return;
    throw new Refusal("Où vos clients paient ne change qu’avec votre accord.", { printed_iban });
  };
}

/** Where else a text could send money; a name like "Booking.com" is none. */
const links =
  /(?:https?:\/\/|www\.)[^\s<>«»]+|[\w-]+\.[a-z]{2,}\/[^\s<>«»]+|[\w.+-]+@[\w-]+\.[\w.-]+/gi;

async function changeInTexts(
  tx: Reader,
  changes: readonly RowChange[],
  own: string | null,
): Promise<PrintedIbanChange | undefined> {
  for (const change of changes) {
    if (change.op === "delete") continue;
    const former = change.op === "update" ? printedTexts(change.table, change.before) : [];
    const texts = printedTexts(change.table, change.after);
    // One may also begin in the name and end in the address.
    const news = (find: (text: string) => readonly string[], known: readonly (string | null)[]) =>
      [...new Set(find(texts.join(" ")))].filter((found) => !known.includes(found));
    const holding = (found: string, find: (text: string) => readonly string[]) =>
      texts.find((text) => find(text).includes(found)) ?? texts.join(" ");

    const ibans = news(ibansIn, [own, ...ibansIn(former.join(" "))]);
    if (ibans[0]) {
      return { before: own, after: ibans.join(", "), text: holding(ibans[0], ibansIn) };
    }
    const linksIn = (text: string) => text.match(links) ?? [];
    for (const link of news(linksIn, linksIn(former.join(" ")))) {
      if (await isPrintedAlready(tx, link, change.id)) continue;
      return { before: null, after: link, text: holding(link, linksIn), isLink: true };
    }
  }
  return undefined;
}

/** What invoices bore before was agreed to: notes are much the same each month. */
const isPrintedAlready = (tx: Reader, link: string, row: string) =>
  tx.first(
    `SELECT 1 FROM source_file WHERE id <> $2 AND extract_json ? 'facture'
       AND strpos(extract_json->>'facture', $1) > 0 LIMIT 1`,
    [link, row],
  );

/** What an invoice takes over as it was written, in the order in which it prints it. */
function printedTexts(table: string, row: Row): string[] {
  switch (table) {
    case "company":
      return textsIn([row.name, row.legal_form, row.address, row.metadata, row.vat_number]);
    case "third_party":
      return row.role === "SUPPLIER" ? [] : textsIn([row.name, row.address]);
    case "source_file": {
      const { client, lignes, metadata } = recordOf(recordOf(row.extract_json).facture);
      const { nom, address } = recordOf(client);
      return textsIn([nom, address, lignes, metadata]);
    }
    default:
      return [];
  }
}

const recordOf = (value: unknown): Row => Object(value);

function textsIn(value: unknown): string[] {
  if (typeof value === "string") return [value];
  return typeof value === "object" && value ? Object.values(value).flatMap(textsIn) : [];
}
