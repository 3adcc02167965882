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
import { isTold, wordsOf } from "./told-words";

/** What the next invoice says of its seller, by what people call it. */
type Printed = Readonly<Record<string, string | null>>;

/**
 * Papers that the agent reads may want customers to pay somebody else, in whatever words and at whatever
 * place of an invoice. So invoices say only what the user has said, or what they bore before: all that the
 * agent brings to them otherwise waits for the user. Called before the change, it gives the check for its
 * end.
 */
export async function keepPrinted(
  tx: Reader,
  caller: Caller,
): Promise<(changes: readonly RowChange[]) => Promise<void>> {
  if (caller.actor !== "LLM" || caller.isAgreed) return async () => {};
  const before = await readPrinted(tx);
  const said = [caller.said, ...Object.entries(before).flat()].join(" ");
  return async (changes) => {
    const after = await readPrinted(tx);
    // An invoice that is written anew gets a new file.
    const rewritten = changes.flatMap((change) =>
      change.op === "delete" && change.table === "source_file" ? printedBy(change).former : [],
    );
    const accounts = accountChanges(changes, after.IBAN ?? null, rewritten);
    const words = await wordChanges(tx, changes, said, rewritten);
    const printed_changes = [
      ...sellerChanges(before, after, said),
      ...accounts,
      ...words.filter(({ after }) => !accounts.some((one) => one.after?.endsWith(`(${after})`))),
    ];
    if (printed_changes.length === 0) return;
    throw new Refusal("Ce que disent vos factures ne change qu’avec votre accord.", {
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
  // Until somebody tells, invoices charge it.
  const taxes = is_taxed === false ? `non facturée, «\u00a0${franchiseMention}\u00a0»` : "facturée";
  return {
    nom: seller.name,
    "forme juridique": seller.legal_form || null,
    capital: capital === null ? null : formatAmount(toCents(capital)),
    adresse: [seller.street, place].filter(Boolean).join(", ") || null,
    "ville du RCS": seller.registered_in,
    "numéro de TVA": seller.vat_number,
    TVA: taxes + (turns ? ` à partir du ${formatDay(turns)}` : ""),
    IBAN: seller.iban,
  };
}

/** What was empty is filled in with the user's own words, unless customers could pay there. */
function sellerChanges(before: Printed, after: Printed, said: string): PrintedChange[] {
  const changes = Object.entries(after).flatMap(([what, now]): PrintedChange[] => {
    const was = before[what] ?? null;
    return plainName(was ?? "") === plainName(now ?? "") ? [] : [{ what, before: was, after: now }];
  });
  const textOf = (printed: Printed) => Object.values(printed).filter(Boolean).join(" ");
  const isAsked =
    changes.some(
      ({ what, before, after }) => before !== null || what === "IBAN" || !isTold(after ?? "", said),
    ) || newAccounts(textOf(before), textOf(after)).length > 0;
  return isAsked ? changes : [];
}

function newAccounts(former: string, text: string): readonly string[] {
  const known = accountsIn(former);
  return accountsIn(text).filter((account) => !known.includes(account));
}

/** Other accounts wait for the user even in his own words, which he may have copied from a letter. */
function accountChanges(
  changes: readonly RowChange[],
  own: string | null,
  rewritten: readonly string[],
): PrintedChange[] {
  const texts = changes.flatMap((change) => {
    const { former, texts } = printedBy(change);
    const all = texts.map(together);
    return newAccounts([own, ...former, ...rewritten].join(" "), all.join(" ")).map((account) => {
      const text = all.find((one) => accountsIn(one).includes(account)) ?? all.join(" ");
      // However long the text is, and however it writes the number.
      return `${account.replace(/(.{4})(?=.)/g, "$1 ")} (${text})`;
    });
  });
  return [...new Set(texts)].map((after) => ({
    what: "règlement",
    before: own ?? "aucun compte indiqué",
    after,
  }));
}

/**
 * Customers come with each paper that is read, and what their records lack too. Only what invoices say of them
 * already waits for the user, like all that one invoice says.
 */
async function wordChanges(
  tx: Reader,
  changes: readonly RowChange[],
  said: string,
  rewritten: readonly string[],
): Promise<PrintedChange[]> {
  const found = new Map<string, PrintedChange>();
  for (const change of changes) {
    const { former, texts } = printedBy(change);
    const isRecord = change.table === "third_party";
    const replaced = former.filter((text) => !texts.flat().includes(text));
    const isNew = (text: string) => !former.includes(text) && !isTold(text, said);
    if ((isRecord && replaced.length === 0) || !texts.flat().some(isNew)) continue;
    const known = new Set([...rewritten, ...(await textsBefore(tx, change.id))].map(inWords));
    if (isRecord && !replaced.some((text) => known.has(inWords(text)))) continue;
    const isUnknown = (text: string) => isNew(text) && !known.has(inWords(text));
    for (const [place, one] of texts.entries()) {
      if (!one.some(isUnknown)) continue;
      const what = place === 0 ? "client" : "texte";
      const before = isRecord ? together(former) : null;
      const after = together(one);
      if (!found.has(after)) found.set(after, { what, before, after, is_single: !isRecord });
    }
  }
  return [...found.values()];
}

const together = (texts: readonly string[]) => texts.join(", ");
const inWords = (text: string) => wordsOf(text).join(" ");

/** What other invoices bear was agreed to: much is the same each month. */
async function textsBefore(tx: Reader, id: string): Promise<readonly string[]> {
  const rows = await tx.all<{ text: string }>(
    `SELECT DISTINCT text #>> '{}' AS text
     FROM source_file CROSS JOIN jsonb_path_query(extract_json, '$.facture.** ? (@.type() == "string")') text
     WHERE id <> $1 AND extract_json ? 'facture'`,
    [id],
  );
  return rows.flatMap(({ text }) => text.split("\n"));
}

/** What an invoice takes over as it was written, by what stands together there, its customer first. */
function printedBy(change: RowChange) {
  const of = (row: Row) => printedTexts(change.table, row).filter((texts) => texts.length > 0);
  return {
    former: change.op === "insert" ? [] : of(change.before).flat(),
    texts: change.op === "delete" ? [] : of(change.after),
  };
}

function printedTexts(table: string, row: Row): string[][] {
  switch (table) {
    case "third_party":
      return row.role === "SUPPLIER" ? [] : [customerTexts(row.name, row)];
    case "source_file": {
      const { client, lignes, metadata, sequence } = recordOf(recordOf(row.extract_json).facture);
      const customer = recordOf(client);
      return [
        customerTexts(customer.nom, customer),
        ...textsIn([lignes, metadata, recordOf(sequence).prefix])
          .flatMap((text) => text.split("\n"))
          .map((text) => [text]),
      ];
    }
    default:
      return [];
  }
}

function customerTexts(name: unknown, { address, registration_number, vat_number, email }: Row) {
  const { line1, line2, postal_code, city } = recordOf(address);
  return textsIn([name, line1, line2, postal_code, city, registration_number, vat_number, email]);
}

const recordOf = (value: unknown): Row => Object(value);

function textsIn(value: unknown): string[] {
  if (typeof value === "string") return value.trim() ? [value] : [];
  return typeof value === "object" && value ? Object.values(value).flatMap(textsIn) : [];
}
