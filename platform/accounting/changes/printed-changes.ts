import type { Reader } from "../core/database";
import type { Row, RowChange } from "../core/recorded";
import { Refusal } from "../core/refusal";
import type { Caller } from "../core/tool";
import { findSeller, franchiseMention } from "../pieces/seller";
import { accountsIn } from "../records/check-digits";
import { formatDay, todayIso } from "../records/days";
import { formatAmount, toCents } from "../records/money";
import { plainName } from "../records/names";
import type { PrintedChange } from "../records/refusals";

/** What the next invoice says of its seller, by what people call it. */
type Printed = Readonly<Record<string, string | null>>;

/**
 * Papers that the agent reads may want customers to pay somebody else. Whatever it does, what the next
 * invoice prints about whom to pay and who the seller is changes only once the user has agreed. Called
 * before the change, it gives the check for its end.
 */
export async function keepPrinted(
  tx: Reader,
  caller: Caller,
): Promise<(changes: readonly RowChange[]) => Promise<void>> {
  if (caller.actor !== "LLM" || caller.isAgreed) return async () => {};
  const before = await readPrinted(tx);
  return async (changes) => {
    const after = await readPrinted(tx);
    const printed_changes = [
      ...sellerChanges(before, after),
      ...(await textChanges(tx, changes, after.IBAN ?? null)),
    ];
    if (printed_changes.length === 0) return;
    throw new Refusal("Ce que vos factures disent de vous ne change qu’avec votre accord.", {
      printed_changes,
    });
  };
}

async function readPrinted(tx: Reader): Promise<Printed> {
  const seller = await findSeller(tx, todayIso());
  if (!seller) return {};
  // Not the seller's capital, which follows from approved entries where nobody told it.
  const told = await tx.first<{ capital: number | null; is_taxed: boolean; turns: string | null }>(
    `SELECT capital, assujetti_tva AS is_taxed,
       CASE WHEN tva_depuis > current_date THEN tva_depuis END AS turns
     FROM company LEFT JOIN fiscal_settings ON true`,
  );
  const { capital = null, is_taxed = null, turns = null } = told ?? {};
  const place = [seller.postal_code, seller.city].filter(Boolean).join(" ");
  const taxes = is_taxed ? "facturée" : `non facturée, «\u00a0${franchiseMention}\u00a0»`;
  return {
    nom: seller.name,
    "forme juridique": seller.legal_form || null,
    capital: capital === null ? null : formatAmount(toCents(capital)),
    adresse: [seller.street, place].filter(Boolean).join(", ") || null,
    "ville du RCS": seller.registered_in,
    "numéro de TVA": seller.vat_number,
    TVA: is_taxed === null ? null : taxes + (turns ? ` à partir du ${formatDay(turns)}` : ""),
    IBAN: seller.iban,
  };
}

/** What was empty may be filled in, unless customers could pay there. */
function sellerChanges(before: Printed, after: Printed): PrintedChange[] {
  const changes = Object.entries(after).flatMap(([what, now]): PrintedChange[] => {
    const was = before[what] ?? null;
    return plainName(was ?? "") === plainName(now ?? "") ? [] : [{ what, before: was, after: now }];
  });
  // One may also begin in the name and end in the address.
  const textOf = (printed: Printed) => Object.values(printed).filter(Boolean).join(" ");
  const isAsked =
    changes.some(({ what, before }) => before !== null || what === "IBAN") ||
    newPlaces(textOf(before), textOf(after)).length > 0;
  return isAsked ? changes : [];
}

/** Where else a text could send money; a name like "Booking.com" is none. */
const links =
  /(?:https?:\/\/|www\.)[^\s<>«»]+|[\w-]+\.[a-z]{2,}\/[^\s<>«»]+|[\w.+-]+@[\w-]+\.[\w.-]+/gi;

const linksIn = (text: string): readonly string[] => text.match(links) ?? [];

/** Accounts and addresses to pay at that a text didn't hold before. */
const newPlaces = (former: string, text: string) =>
  [accountsIn, linksIn].flatMap((find) => {
    const known = find(former);
    return [...new Set(find(text))].filter((found) => !known.includes(found));
  });

async function textChanges(
  tx: Reader,
  changes: readonly RowChange[],
  own: string | null,
): Promise<PrintedChange[]> {
  const found: PrintedChange[] = [];
  for (const change of changes) {
    if (change.op === "delete") continue;
    const former = change.op === "update" ? printedTexts(change.table, change.before) : [];
    const texts = printedTexts(change.table, change.after);
    for (const place of newPlaces([own, ...former].join(" "), texts.join(" "))) {
      const isLink = linksIn(place).length > 0;
      if (isLink && (await isPrintedAlready(tx, place, change.id))) continue;
      const holds = (text: string) => newPlaces("", text).includes(place);
      const text = texts.find(holds) ?? texts.join(" ");
      if (!found.some(({ after }) => after === text)) {
        const instead = { what: "règlement", before: own ?? "aucun compte indiqué" };
        found.push({ ...(isLink ? { what: "ce texte", before: null } : instead), after: text });
      }
    }
  }
  return found;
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
