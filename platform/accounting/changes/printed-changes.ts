import type { Reader } from "../core/database";
import type { RowChange } from "../core/recorded";
import { Refusal } from "../core/refusal";
import type { Caller } from "../core/tool";
import { findSeller, whyUntaxed } from "../pieces/seller";
import { accountsIn, inGroups } from "../records/check-digits";
import { formatDay } from "../records/days";
import { REPLACES } from "../records/invoice-mentions";
import { formatAmount, toCents } from "../records/money";
import { isNameCorrected, plainName } from "../records/names";
import { OTHER_ACCOUNT, type PrintedChange, STATEMENT_ACCOUNT } from "../records/refusals";
import { knownOfParty } from "./known-parties";
import { isOwnInvoice, passagesAfter, textsBefore } from "./printed-texts";
import { isNamed, isTold, speaksOfPaying, wordsOf } from "./told-words";

/** What the next invoice says of its seller, by what people call it. */
type Seller = Readonly<Record<string, string | null>>;

/**
 * Papers that the agent reads may want customers to pay somebody else, in whatever words and at whatever place
 * of an invoice. So the agent brings there by itself only what the user wrote in the conversation, or what
 * invoices bore before. These wait for the user's consent:
 *
 * - another seller, in any of the data that the next invoice prints;
 * - another account to pay to, in any text. Also in the user's own words, which he may have copied from a letter;
 * - any other words on an invoice, or in the record of whoever may get one, but for what his own papers say.
 *
 * So does any account that is new to the books, unless the user told its number: invoices may bear it later, and a
 * statement may be of a private one.
 *
 * Called before the change, it gives the check for its end.
 */
export async function keepPrinted(
  tx: Reader,
  caller: Caller,
  /** A paper is being read: what it says of its parties is its own word. */
  isReading: boolean,
): Promise<(changes: readonly RowChange[]) => Promise<void>> {
  if (caller.actor !== "LLM" || caller.isAgreed) return async () => {};
  const before = await readSeller(tx);
  // Invoices may repeat what they print of their seller, with its name: "IBAN FR76 …".
  const said = [caller.said, ...Object.entries(before).flat()].join("\n");
  const numbers = await ownNumbers(tx);
  const onInvoices = [said, ...numbers].join("\n");
  return async (changes) => {
    const after = await readSeller(tx);
    // An invoice that is written anew gets a new file.
    const rewritten = changes.flatMap((change) =>
      change.op === "delete" && change.table === "source_file" ? textsBefore(change) : [],
    );
    const written = changes.map((change) => ({
      change,
      former: textsBefore(change),
      passages: passagesAfter(change, isReading),
    }));
    const accounts = otherAccounts(written, after.IBAN ?? null, rewritten);
    const words = await otherWords(tx, written, { said, onInvoices }, rewritten);
    const printed_changes = [
      ...sellerChanges(before, after, said),
      ...accounts.map(({ change }) => change),
      ...words.filter(({ after }) => !accounts.some(({ text }) => text === after)),
      ...newToBooks(changes, caller.said).filter(({ after: iban }) => iban !== after.IBAN),
    ];
    if (printed_changes.length === 0) return;
    throw new Refusal("Ce que disent vos factures ne change qu’avec votre accord.", {
      printed_changes,
    });
  };
}

/**
 * Private papers come in the same heaps: what moves on the owner's own account isn't the company's. An account that
 * he told himself is: he is asked when invoices are to bear it.
 */
function newToBooks(changes: readonly RowChange[], said = ""): PrintedChange[] {
  const isRead = changes.some(({ table }) => table === "document");
  const what = isRead ? STATEMENT_ACCOUNT : OTHER_ACCOUNT;
  const told = isRead ? [] : accountsIn(said);
  const accounts = changes.filter(({ table }) => table === "bank_account");
  const known = accounts.map((change) => (change.op === "insert" ? null : change.before.iban));
  return accounts.flatMap((change) => {
    if (change.op === "delete") return [];
    const { iban } = change.after;
    const before = change.op === "update" ? change.before.iban : null;
    if (!iban || known.includes(iban) || told.includes(String(iban))) return [];
    return [{ what, before: before ? String(before) : null, after: String(iban) }];
  });
}

async function readSeller(tx: Reader): Promise<Seller> {
  // What begins on a later day is printed from then on.
  const seller = await findSeller(tx, "infinity");
  if (!seller) return {};
  const { siren, capital, charges_vat, is_exempt, street, postal_code, city, ...printed } = seller;
  const { name, legal_form, registered_in, vat_number, iban, ...others } = printed;
  // Not the seller's capital, which follows from approved entries where nobody told it.
  const told = await tx.first<{ capital: number | null; is_taxed: boolean; turns: string | null }>(
    `SELECT capital, assujetti_tva AS is_taxed,
       CASE WHEN tva_depuis > current_date THEN tva_depuis END AS turns
     FROM company LEFT JOIN fiscal_settings ON true`,
  );
  const { is_taxed = null, turns = null } = told ?? {};
  const place = [postal_code, city].filter(Boolean).join(" ");
  // Until somebody tells, invoices charge it.
  const taxes =
    is_taxed === false ? `non facturée, «\u00a0${whyUntaxed(seller)}\u00a0»` : "facturée";
  return {
    nom: name,
    "forme juridique": legal_form || null,
    capital: told?.capital ? formatAmount(toCents(told.capital)) : null,
    adresse: [street, place].filter(Boolean).join(", ") || null,
    "ville du RCS": registered_in,
    "numéro de TVA": vat_number,
    TVA: taxes + (turns ? ` à partir du ${formatDay(turns)}` : ""),
    IBAN: iban,
    ...others,
  };
}

/** What was empty may be filled in with the user's own words, unless customers could pay there. */
function sellerChanges(before: Seller, after: Seller, said: string): PrintedChange[] {
  const changes = Object.entries(after).flatMap(([what, now]): PrintedChange[] => {
    const was = before[what] ?? null;
    return plainName(was ?? "") === plainName(now ?? "") ? [] : [{ what, before: was, after: now }];
  });
  const isFilledIn = changes.every(
    ({ what, before, after }) => before === null && what !== "IBAN" && isTold(after ?? "", said),
  );
  const textOf = (seller: Seller) => Object.values(seller).filter(Boolean).join(" ");
  // Two fields together may make up the number of an account.
  return isFilledIn && newAccounts(textOf(before), textOf(after)).length === 0 ? [] : changes;
}

function newAccounts(former: string, text: string): readonly string[] {
  const known = accountsIn(former);
  return accountsIn(text).filter((account) => !known.includes(account));
}

interface OtherAccount {
  /** As the invoice has it, however long it is and however it writes the number. */
  readonly text: string;
  readonly change: PrintedChange;
}

/** A row that changed, with what invoices took over from it before, and take over now. */
interface Written {
  readonly change: RowChange;
  readonly former: readonly string[];
  readonly passages: ReturnType<typeof passagesAfter>;
}

function otherAccounts(
  written: readonly Written[],
  own: string | null,
  rewritten: readonly string[],
): OtherAccount[] {
  const found = written.flatMap(({ former, passages: after }) => {
    const passages = after.map(({ texts }) => together(texts));
    const known = [own, ...former, ...rewritten].join(" ");
    return newAccounts(known, passages.join(" ")).map((account): OtherAccount => {
      const text = passages.find((one) => accountsIn(one).includes(account)) ?? passages.join(" ");
      const before = own ?? "aucun compte indiqué";
      return {
        text,
        change: { what: "règlement", before, after: `${inGroups(account)} (${text})` },
      };
    });
  });
  return [...new Map(found.map((one) => [one.change.after, one])).values()];
}

async function otherWords(
  tx: Reader,
  written: readonly Written[],
  { said, onInvoices }: Readonly<Record<"said" | "onInvoices", string>>,
  rewritten: readonly string[],
): Promise<PrintedChange[]> {
  const changes = written.map(({ change }) => change);
  const found = new Map<string, PrintedChange>();
  for (const { change, former, passages } of written) {
    const isNew = change.op === "insert" && rewritten.length === 0;
    const left = (known: string, borne: readonly string[]) => {
      const isBorne = new Set(borne.map(inWords));
      return passages.filter(({ what, texts, name }) => {
        const isSameCustomer = () =>
          rewritten.some((former) => isNameCorrected(former, texts[0] ?? ""));
        const isKnown = {
          client: (text: string) =>
            isTold(text, `${said}\n${known}`) ||
            (text === name && isNamed(name, said)) ||
            (rewritten.includes(text) && isSameCustomer()),
          texte: (text: string) => {
            const own = text.normalize("NFC").replace(ofDeposit, " ");
            return isTold(own, onInvoices) || isBorne.has(inWords(text));
          },
          // However short it is, every number repeats it.
          "début du numéro": (text: string) => isTyped(text, said) || borne.includes(text),
          // A new one may be for money that is there already.
          mention: (text: string) => isNew || rewritten.includes(text) || speaksOfPaying(said),
        }[what];
        return texts.some((text) => !former.includes(text) && !isKnown(text));
      });
    };
    if (left("", []).length === 0) continue;
    const known = await knownOfParty(tx, change, changes);
    if (left(known, []).length === 0) continue;
    const borne = [...rewritten, ...(await otherInvoices(tx, change.id))];
    const is_single = isOwnInvoice(change);
    const before = is_single ? null : together(former) || null;
    for (const { what, texts } of left(known, borne)) {
      const after = together(texts);
      if (!found.has(after)) found.set(after, { what, before, after, is_single });
    }
  }
  // A record that follows its paper says the same, with the name.
  const texts = [...found.keys()];
  return [...found].flatMap(([text, change]) =>
    texts.some((other) => other !== text && other.includes(text)) ? [] : [change],
  );
}

const together = (texts: readonly string[]) => texts.join(", ");
const inWords = (text: string) => wordsOf(text).join(" ");
/** Alone, or as the beginning of a number: "F" of "F2026-031". */
const isTyped = (text: string, said: string) =>
  said
    .toLowerCase()
    .split(/[^\p{L}\p{N}_-]+/u)
    .flatMap((word) => [word, word.replace(/[_-]*\d[\d_-]*$/, "")])
    .includes(text.toLowerCase());

/**
 * A final invoice names its deposit in many ways: "Acompte déjà versé (FA-2026-0001)", "Solde, acompte déduit".
 * Only as done: "Versement à" and "Réglez" would ask for money.
 */
const ofDeposit =
  /(?<!\p{L})(acomptes?|déjà|(factur|vers|pay|régl|encaiss)ée?s?|reçue?s?|déduite?s?|déductions?|soldes?)(?!\p{L})/giu;

const ownNumbers = async (tx: Reader): Promise<readonly string[]> =>
  (
    await tx.all<{ number: string }>(
      "SELECT metadata->>'invoice_number' AS number FROM document WHERE metadata ? 'sequence'",
    )
  ).map(({ number }) => number);

/**
 * What other invoices bear was agreed to: much is the same each month. One that stands for another has to say so.
 * Not their customers: what is right for one may send another's money elsewhere.
 */
async function otherInvoices(tx: Reader, id: string): Promise<readonly string[]> {
  const rows = await tx.all<{ text: string }>(
    `SELECT DISTINCT text #>> '{}' AS text
     FROM source_file CROSS JOIN jsonb_path_query(extract_json #- '{facture,client}', '$.facture.** ? (@.type() == "string")') text
     WHERE id <> $1 AND extract_json ? 'facture'
     UNION ALL
     SELECT '${REPLACES} ' || (metadata->>'invoice_number') FROM document
     WHERE metadata ? 'sequence' OR nature IN ('FACTURE_CLIENT', 'ACOMPTE_CLIENT')
       -- One that was read may say anything.
       AND metadata->>'invoice_number' ~* '^[a-z]{0,4}([-/ ]?[0-9]{1,6}){1,4}$'`,
    [id],
  );
  return rows.flatMap(({ text }) => text.split("\n"));
}
