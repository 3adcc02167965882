import { unbilledAccounts, unbilledVat } from "../core/accounts";
import type { Reader } from "../core/database";
import { isLeaving, isReversed } from "../core/reversed";
import { inWork, type TiesOf } from "../core/ties";
import {
  type ComingBill,
  distance,
  type ExpectedBill,
  expectedIn,
  type Side,
} from "../manual-entries/expected-bills";
import { isInClosedExercise } from "../periods/locks";
import type { AwaitedBill } from "../pieces/awaited-bill";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { InvoiceFacts, Piece } from "../pieces/facts";
import { loadPiecesOf } from "../pieces/load";
import { type Day, formatDay } from "../records/days";
import { add, type Cents, formatAmount, noCents, toCents } from "../records/money";
import { isOfFormerBooks } from "../records/pieces";

const code = "bill_expected";

/** The answer that counts a bill in the year after its own. */
export const nextYear = "next_year";

/** The answer by which a bill takes the place of what taken-over books counted of it in the same year. */
export const takeBack = "take_back";

/** Most to choose from. */
const most = 4;

/** A bill that is there, and the entry that counts it too. */
export interface Awaited {
  readonly entry: string;
  /** Which one of the bills that the entry expects. */
  readonly place: number;
  readonly bill: string;
  readonly expected: ExpectedBill;
}

interface Fit extends Awaited {
  readonly away: number;
}

/** Credit notes and deposits aren't what somebody expects at a year's end. */
const isBill = ({ variant }: InvoiceFacts) => variant === "invoice" || variant === "expense";

/** In SQL: an entry by which a company expects bills; what takes one back expects none. */
const mayExpect = (
  entry: string,
) => `${entry}.metadata->>'type_od' IS NOT NULL AND ${entry}.nature = 'OD'
  AND NOT ${entry}.metadata ?| '{mirrors,reverses}'`;

/** In SQL: both are of one exercise. In the next one the entry is taken back, and its bill counts alone. */
const inOneExercise = (
  one: string,
  other: string,
  exercises = "true",
) => `EXISTS (SELECT 1 FROM period
  WHERE type = 'EXERCICE' AND ${exercises} AND ${one}.doc_date BETWEEN start_date AND end_date
    AND ${other}.doc_date BETWEEN start_date AND end_date)`;

/** In SQL: whoever expects a bill has looked at those of the last weeks, and not at older ones. */
const isLate = (bill: string, entry: string) =>
  `(${bill}.created_at > ${entry}.created_at OR ${bill}.doc_date > ${entry}.doc_date - 31)`;

const billNatures = "('FACTURE_FOURNISSEUR', 'FRAIS', 'FACTURE_CLIENT')";

/** What this piece and the others tell of the same bill, the nearest first. */
export async function findAwaited(tx: Reader, piece: Piece): Promise<readonly Awaited[]> {
  const { facts } = piece;
  if (facts.kind === "entry") return findBills(tx, piece, expectedIn(facts).length > 0);
  if (facts.kind !== "invoice" || !isBill(facts)) return [];
  const entries = await tx.all<{ id: string }>(
    `SELECT entry.id FROM document entry JOIN document mine ON mine.id = $1
     WHERE ${mayExpect("entry")} AND counts(entry) AND stands_before(entry, mine) AND ${isLate("mine", "entry")}
       AND ${inOneExercise("entry", "mine", "stage = 'open'")}
       AND NOT EXISTS (SELECT 1 FROM journal_entry_header header
         WHERE source_doc_id = entry.id AND ${isLeaving("header.id")})`,
    [piece.id],
  );
  return fitsOf(tx, entries, [piece]);
}

/** Bills of the last weeks that were there before somebody expected them. */
async function findBills(
  tx: Reader,
  { id, answers }: Piece,
  expectsSome: boolean,
): Promise<readonly Awaited[]> {
  const told = answers[code];
  const named = told?.answer === "reject" ? told.about : undefined;
  if (!named && !expectsSome) return [];
  const bills = await tx.all<{ id: string; entry: string }>(
    `SELECT bill.id, entry.id AS entry FROM document mine
     -- What takes an entry back in the next year goes and comes with it.
     JOIN document entry ON entry.id = coalesce(mine.metadata->>'mirrors', mine.id) AND ${mayExpect("entry")}
     JOIN document bill ON bill.nature IN ${billNatures}
       AND counts(bill) AND ${inOneExercise("entry", "bill")}
     WHERE mine.id = $1 AND CASE WHEN $2::text[] IS NOT NULL THEN bill.id = ANY ($2)
       ELSE entry.id = mine.id AND stands_before(bill, mine) AND ${isLate("bill", "entry")} END`,
    [id, named ?? null],
  );
  const [first] = bills;
  return first ? fitsOf(tx, [{ id: first.entry }], await loadPiecesOf(tx, bills)) : [];
}

async function fitsOf(
  tx: Reader,
  entries: readonly { readonly id: string }[],
  bills: readonly Piece[],
): Promise<readonly Awaited[]> {
  if (entries.length === 0) return [];
  const expected = (await loadPiecesOf(tx, entries)).flatMap(({ id, facts }) =>
    facts.kind === "entry"
      ? expectedIn(facts).map((one, place) => ({ entry: id, place, expected: one }))
      : [],
  );
  if (expected.length === 0) return [];
  const coming = await comingBills(tx, bills);
  return expected
    .flatMap((one) =>
      coming.flatMap(({ id: bill, ...told }): Fit[] => {
        const away = distance(one.expected, told);
        return away === undefined ? [] : [{ ...one, bill, away }];
      }),
    )
    .toSorted((one, other) => one.away - other.away)
    .slice(0, most);
}

/** In SQL: an entry of another program. */
const isFormer = (
  header: string,
) => `(${header}.source_doc_id IS NULL AND ${header}.source_txn_id IS NULL
  AND ${header}.journal_code <> 'AN')`;

interface AwaitedBefore {
  readonly amount: Cents;
  readonly isClosed: boolean;
  /** What the bill's own entry takes back, where the year goes on after those books. */
  readonly awaitedBill?: AwaitedBill | undefined;
}

interface Balance {
  readonly side: Side;
  readonly amount: number;
  readonly party: string | null;
  readonly text: string;
  readonly account: string;
  readonly third_party_id: string | null;
  readonly goes_on: boolean;
  readonly vat: { readonly account: string; readonly amount: number } | null;
}

/**
 * What somebody else's books, or a year that takes nothing more, counted of this bill before it came. Where these
 * books end amid the year, the bill takes that back; else the next year does, and counts the bill.
 */
export async function awaitedBefore(tx: Reader, piece: Piece): Promise<AwaitedBefore | undefined> {
  const { facts } = piece;
  if (facts.kind !== "invoice" || !isBill(facts) || !facts.date) return undefined;
  const isClosed = await isInClosedExercise(tx, facts.date);
  const entries = isClosed
    ? await tx.all<{ id: string }>(
        `SELECT entry.id FROM document entry JOIN document mine ON mine.id = $1
         WHERE ${mayExpect("entry")} AND entry.stage = 'done' AND ${inOneExercise("entry", "mine")}`,
        [piece.id],
      )
    : [];
  const [own] = await fitsOf(tx, entries, [piece]);
  if (own) return { amount: own.expected.amount, isClosed };
  const balances = await tx.all<Balance>(
    `SELECT CASE WHEN account_code LIKE '408%' THEN 'purchase' ELSE 'sale' END AS side,
       debit + credit AS amount, party.name AS party, line.label AS text, account_code AS account, third_party_id,
       $1 BETWEEN start_date AND end_date AND entry_date > start_date AND entry_date < end_date AS goes_on, (
         SELECT jsonb_build_object('account', account_code, 'amount', abs(sum(debit - credit)))
         FROM journal_entry_line vat WHERE vat.header_id = header.id
           AND starts_with(account_code, CASE left(line.account_code, 3) WHEN '408' THEN '${unbilledVat[408]}' ELSE '${unbilledVat[418]}' END)
         GROUP BY account_code LIMIT 1) AS vat
     FROM journal_entry_header header JOIN journal_entry_line line ON header_id = header.id
     JOIN period exercise ON exercise.id = exercise_id LEFT JOIN third_party party ON party.id = third_party_id
     WHERE (account_code LIKE '408%' AND credit > 0 OR account_code LIKE '418%' AND debit > 0)
       AND decision <> 'REJECTED' AND NOT ${isReversed("header.id")}
       AND (journal_code = 'AN' AND $2 AND entry_date > $1 AND entry_date <= $1::date + 366
         -- Balances from amid the exercise hold what it awaits, and so do another program's entries: unless one of
         -- these took it back, another bill, or somebody by hand.
         OR (journal_code = 'AN' AND entry_date > start_date OR ${isFormer("header")})
           AND $1 BETWEEN start_date AND end_date AND NOT EXISTS (
             SELECT FROM journal_entry_line back JOIN journal_entry_header later ON later.id = back.header_id
             WHERE back.account_code = line.account_code AND back.debit = line.credit AND back.credit = line.debit
               AND back.third_party_id IS NOT DISTINCT FROM line.third_party_id
               AND later.exercise_id = header.exercise_id AND later.entry_date >= header.entry_date
               AND later.source_doc_id IS DISTINCT FROM $3 AND later.decision <> 'REJECTED'
               AND NOT ${isReversed("later.id")}))`,
    [facts.date, isClosed, piece.id],
  );
  if (balances.length === 0) return undefined;
  const [bill] = await comingBills(tx, [piece]);
  const found = balances.find(({ side, amount, party, text }) => {
    const unknown = { hasVat: false, account: undefined, held: new Map() };
    const expected = { side, text, ...unknown, amount: toCents(amount), party: party ?? undefined };
    return bill && distance(expected, bill) !== undefined;
  });
  if (!found) return undefined;
  return { amount: toCents(found.amount), isClosed, awaitedBill: awaitedBillIn(found, facts) };
}

/** Balances hold the VAT of all awaited bills in one sum: it is parted as in this one. */
function awaitedBillIn(balance: Balance, { lines, total }: InvoiceFacts): AwaitedBill | undefined {
  if (!balance.goes_on || !total) return undefined;
  const amount = toCents(balance.amount);
  const billed = add(...lines.map(({ vat }) => vat));
  const vat = Math.min(toCents(balance.vat?.amount ?? 0), Math.round((amount * billed) / total));
  return {
    account: balance.account,
    amount,
    thirdPartyId: balance.third_party_id,
    vatAccount: balance.vat?.account ?? "",
    vat: vat as Cents,
  };
}

async function comingBills(tx: Reader, bills: readonly Piece[]) {
  const parties = await tx.all<{ id: string; name: string }>(
    "SELECT id, name FROM third_party WHERE id = ANY ($1)",
    [bills.flatMap(({ thirdPartyId }) => thirdPartyId ?? [])],
  );
  const categories = await tx.all<{ code: string; purchase: string | null; sale: string | null }>(
    `SELECT code, account_code AS purchase, counter_account_code AS sale FROM ref_fiscal_category
     WHERE category_type = 'accounting_category'`,
  );
  return bills.flatMap(({ id, facts, thirdPartyId }): (ComingBill & { readonly id: string })[] => {
    if (facts.kind !== "invoice" || !isBill(facts) || !facts.total) return [];
    const { side, lines, category, total } = facts;
    const other = side === "sale" ? facts.receiver : facts.sender;
    const own = new Set([category, ...lines.map((line) => line.category)]);
    return [
      {
        id,
        side,
        total,
        net: add(noCents, ...lines.map(({ net }) => net)),
        party: parties.find((party) => party.id === thirdPartyId)?.name ?? other?.name ?? null,
        accounts: categories.flatMap((one) => (own.has(one.code) && one[side]) || []),
      },
    ];
  });
}

/** How an answer names what it is about. */
export const awaitedAs = ({ entry, place, bill }: Awaited) => `${entry} ${place} ${bill}`;

/** Asked by whichever of both came last: the bill, or the entry that expects it. */
export async function awaitedQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  const found = await findAwaited(tx, piece);
  const [first, ...others] = found;
  if (!first) return takenOverQuestions(tx, piece);
  const isBilled = first.bill === piece.id;
  const about = [...new Set(found.map(({ entry, bill }) => (isBilled ? entry : bill)))];
  const names = await tx.all<{ id: string; name: string; day: Day; amount: number }>(
    "SELECT id, doc_date AS day, amount, piece_name(document) AS name FROM document WHERE id = ANY ($1)",
    [about],
  );
  const told = ({ entry, bill, expected }: Awaited) => {
    const other = names.find(({ id }) => id === (isBilled ? entry : bill));
    const amount = isBilled ? expected.amount : toCents(other?.amount ?? 0);
    const name = `«\u00a0${other?.name}\u00a0»`;
    return { amount: formatAmount(amount), name, day: formatDay(other?.day ?? "") };
  };
  const { amount, name, day } = told(first);
  const single = isBilled
    ? `Est-ce la facture attendue de ${amount}\u00a0? L’écriture ${name} du ${day} la compte déjà.`
    : `La facture ${name} du ${day}, de ${amount}, compte déjà. Est-ce celle que cette écriture attend\u00a0?`;
  const several = isBilled
    ? "Est-ce l’une des factures attendues\u00a0? Elle compterait deux fois."
    : "Des factures de ces jours-là comptent déjà. Cette écriture attend-elle l’une d’elles\u00a0?";
  return [
    raise(code, others.length === 0 ? single : several, {
      about,
      details: {
        context: { awaited_ids: about, ...(about.length === 1 && { other_document_id: about[0] }) },
      },
      ...choices(
        ...found.map((one) => ({
          value: awaitedAs(one),
          label:
            others.length === 0
              ? "Oui, la compter une fois"
              : `Oui, ${told(one).name} de ${told(one).amount}`,
        })),
        { value: "keep", label: "Non, une autre est attendue" },
      ),
    }),
  ];
}

/** Entries that were taken over stay as they are: the bill takes its expectation back, or counts in the year that does. */
async function takenOverQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  const awaited = piece.answers.counted_later ? undefined : await awaitedBefore(tx, piece);
  if (!awaited || awaited.isClosed) return [];
  const amount = formatAmount(awaited.amount);
  const counted = `Est-ce la facture attendue de ${amount}\u00a0? Les écritures reprises la comptent déjà`;
  return [
    raise(
      code,
      awaited.awaitedBill
        ? `${counted}.`
        : `${counted} dans son exercice, et le suivant reprendra ce montant.`,
      {
        about: [amount],
        ...choices(
          awaited.awaitedBill
            ? { value: takeBack, label: "Oui, la compter une fois" }
            : { value: nextYear, label: "Oui, la compter dans l’exercice suivant" },
          { value: "keep", label: "Non, une autre est attendue" },
        ),
      },
    ),
  ];
}

/** What came with another program's file after the bill was approved. */
export async function awaitedSinceQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  const [asked] = await takenOverQuestions(tx, piece);
  const isNow = asked?.resolution_schema?.choices?.some(({ value }) => value === takeBack);
  return asked && isNow ? [asked] : [];
}

/** A bill that was put right may be one that an entry expects; an entry that was, may expect one that came since. */
export const awaitedTies: TiesOf = (changed) => {
  const corrected = changed.where(({ op }) => op === "update");
  const ids = [
    ...corrected.telling("document", "amount", "doc_date", "third_party_id", "metadata").ids,
    ...corrected.in("source_file").ids,
  ];
  const beside = (isAsked: string) => `
    SELECT document.id FROM document other JOIN document ON ${isAsked} AND ${inOneExercise("other", "document")}
    WHERE (other.id = ANY ($) OR other.source_file_id = ANY ($)) AND ${inWork}`;
  return [
    [ids, beside(`other.nature IN ${billNatures} AND ${mayExpect("document")}`)],
    [
      ids,
      beside(`${mayExpect("other")} AND document.nature IN ${billNatures}
        AND document.created_at > other.created_at`),
    ],
    [
      changed.in("document").values("nature").filter(isOfFormerBooks),
      `SELECT document.id FROM document JOIN period ON type = 'EXERCICE' AND doc_date BETWEEN start_date AND end_date
       WHERE cardinality($::text[]) > 0 AND nature IN ${billNatures} AND counts(document) AND EXISTS (
         SELECT FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
         WHERE account_code ~ '${unbilledAccounts}' AND exercise_id = period.id AND ${isFormer("header")})`,
    ],
  ];
};
