/*
 * Turns entries of the rules into rows of journal_entry_header and journal_entry_line, and stored
 * lines back into those of the rules. lineColumns sets the one shape of a line, for writing as
 * well as for telling whether a stored entry still says the same. New entries pass the balance
 * check and the search for their exercise before headers are inserted, and lines follow because
 * they need the header's id. A pending entry that changes keeps its id: its header is updated and
 * its lines are written afresh.
 */
import { isDeepStrictEqual } from "node:util";
import type { Columns, Reader, Transaction } from "../core/database";
import { dayOfReplacement, isReversed } from "../core/reversed";
import { abs, negate, subtract, toCents, toEuros } from "../records/money";
import { exerciseFor } from "./ledger";
import { type Entry, type Line, refuseUnbalanced, totalOf } from "./rules/entry";

/** What an entry was written from. */
interface Source {
  readonly source_doc_id: string | null;
  readonly source_txn_id: string | null;
  /** Of a payment: digest of what explains it. */
  readonly basis?: string | null;
  /** The entry that it takes back. */
  readonly reversal_of_header_id?: string | null;
}

/** Lines as the database keeps them. */
type StoredLine = Readonly<ReturnType<typeof lineColumns>>;

export interface StoredEntry extends Source {
  readonly id: string;
  readonly decision: "PENDING" | "APPROVED" | "REJECTED";
  readonly journal_code: string;
  readonly entry_date: string;
  readonly label: string;
  readonly piece_ref: string | null;
  readonly piece_date: string | null;
  readonly reversal_of_header_id: string | null;
  readonly created_at: string;
  /** An approved entry took it back. */
  readonly reversed: boolean;
  readonly lines: readonly StoredLine[];
}

/** Columns of an entry with its lines, for `StoredEntry`. */
export const storedEntry = `header.id, header.decision, header.source_doc_id, header.source_txn_id,
  header.journal_code, header.entry_date, header.label, header.piece_ref, header.piece_date,
  header.reversal_of_header_id, header.basis, header.created_at,
  ${isReversed("header.id")} AS reversed,
  (SELECT coalesce(jsonb_agg(to_jsonb(line) - '{id,header_id,line_no,created_at}'::text[]
                             ORDER BY line_no), '[]')
   FROM journal_entry_line line WHERE header_id = header.id) AS lines`;

/** Puts an entry beside the reversal of what it replaces. */
export async function besideReversal(
  tx: Reader,
  entry: Entry,
  before: readonly StoredEntry[],
): Promise<Entry> {
  const replaced = before.filter(({ reversed }) => reversed).map(({ id }) => id);
  return { ...entry, date: await dayOfReplacement(tx, entry.date, replaced) };
}

/** Entries as they follow each other: on the same day a piece comes before its payment. */
export const entryOrder =
  "entry_date, header.created_at, journal_code NOT IN ('AC', 'VE', 'PA'), header.id";

/** Writes an entry to approve, or brings the pending one in line with it. */
export async function savePending(
  tx: Transaction,
  entry: Entry,
  source: Source,
  pending?: StoredEntry,
): Promise<string> {
  if (!pending) return String((await addPending(tx, [{ entry, source }]))[0]);
  refuseUnbalanced(entry);
  // Nothing is written when header and lines already match, so saving the same entry again leaves
  // its rows alone.
  if (isAsStored(pending, entry, source)) return pending.id;
  const { id } = pending;
  await tx.update("journal_entry_header", id, await headerOf(tx, { entry, source }));
  // Old lines go first, or the entry would hold both sets, with line numbers starting at 1 twice.
  await tx.run("DELETE FROM journal_entry_line WHERE header_id = $1", [id]);
  await tx.insertAll("journal_entry_line", linesOf(id, entry));
  return id;
}

/** What could never be written, as no exercise takes it. */
export async function refuseUnbookable(tx: Reader, entry: Entry): Promise<void> {
  refuseUnbalanced(entry);
  await exerciseFor(tx, entry);
}

interface Written {
  readonly entry: Entry;
  readonly source: Source;
}

/** Writes entries to approve. */
export async function addPending(
  tx: Transaction,
  entries: readonly Written[],
): Promise<readonly string[]> {
  const headers: Columns[] = [];
  // All headers are prepared before the first insert, so an unbalanced entry or one that no
  // exercise takes stops the batch with nothing written.
  for (const one of entries) {
    refuseUnbalanced(one.entry);
    headers.push(await headerOf(tx, one));
  }
  const ids = await tx.insertAll("journal_entry_header", headers);
  // Ids are matched to entries by position: insertAll has to return them in the order of the rows
  // it was given.
  const lines = entries.flatMap(({ entry }, index) => linesOf(String(ids[index]), entry));
  await tx.insertAll("journal_entry_line", lines);
  return ids;
}

async function headerOf(tx: Reader, { entry, source }: Written) {
  const total = totalOf(entry);
  const exercise_id = await exerciseFor(tx, entry);
  // One total serves both sides, which holds only for a balanced entry: both callers check that
  // first.
  return { ...headerColumns(entry, source), exercise_id, total_debit: total, total_credit: total };
}

const linesOf = (header_id: string, { lines, label }: Entry) =>
  lines.map((line, place) => ({ header_id, line_no: place + 1, ...lineColumns(line, label) }));

/**
 * A basis left out becomes null, as the database returns null and isAsStored compares with ===,
 * for which undefined would be a change.
 */
function headerColumns(entry: Entry, source: Source) {
  return {
    ...source,
    basis: source.basis ?? null,
    journal_code: entry.journal,
    entry_date: entry.date,
    label: entry.label,
    piece_ref: entry.reference,
    piece_date: entry.voucherDate,
  };
}

export function isAsStored(stored: StoredEntry, entry: Entry, source: Source): boolean {
  return (
    Object.entries(headerColumns(entry, source)).every(
      ([name, value]) => stored[name as keyof StoredEntry] === value,
    ) && saysTheSame(stored, entry)
  );
}

/**
 * A positive amount in cents is a debit, a negative one a credit: -12050 gives debit 0 and credit
 * 120.5, and zero gives 0 on both sides. A foreign amount loses its sign, so the side alone tells
 * its direction.
 */
function lineColumns(line: Line, entryLabel: string) {
  const { amount, vatBase, foreign } = line;
  return {
    account_code: line.account,
    label: line.label ?? entryLabel,
    debit: amount > 0 ? toEuros(amount) : 0,
    credit: amount < 0 ? toEuros(negate(amount)) : 0,
    third_party_id: line.thirdPartyId ?? null,
    bank_account_id: line.bankAccountId ?? null,
    settled_doc_id: line.settles ?? null,
    currency: foreign?.currency ?? null,
    currency_amount: foreign ? toEuros(abs(foreign.amount)) : null,
    fiscal_metadata: vatBase || line.categories ? fiscalMetadata(line) : null,
  };
}

interface FiscalMetadata {
  readonly taux_tva?: string;
  readonly base_ht?: number;
  readonly type_operation_tva?: string;
  readonly [category: string]: unknown;
}

/**
 * Parts that a line lacks add no key, since an undefined one would differ from the stored JSON in
 * saysTheSame. VAT keys come after the categories and win over one of the same name. A rate of 5.5
 * is kept as "5.50".
 */
function fiscalMetadata({ vatBase, categories }: Line): FiscalMetadata {
  return {
    ...categories,
    ...(vatBase && { taux_tva: vatBase.rate.toFixed(2), base_ht: toEuros(vatBase.net) }),
    ...(vatBase?.operation && { type_operation_tva: vatBase.operation }),
  };
}

/** A stored line as the rules take it. */
export function readLine(line: StoredLine): Line {
  const { fiscal_metadata: tax, currency, currency_amount } = line;
  // Debit less credit gives back the signed amount: 0 and 120.5 become -12050.
  return {
    account: line.account_code,
    amount: subtract(toCents(line.debit), toCents(line.credit)),
    label: line.label,
    thirdPartyId: line.third_party_id,
    bankAccountId: line.bank_account_id,
    ...(line.settled_doc_id && { settles: line.settled_doc_id }),
    ...readMetadata(tax ?? {}),
    ...(currency && { foreign: { currency, amount: toCents(currency_amount ?? 0) } }),
  };
}

/**
 * Undoes fiscalMetadata: "5.50" becomes 5.5 again, and keys other than the three of VAT become
 * categories, with their values as text. A base of 0 still counts, as only a missing base_ht means
 * no VAT.
 */
function readMetadata(metadata: FiscalMetadata): Pick<Line, "vatBase" | "categories"> {
  const { taux_tva, base_ht, type_operation_tva, ...others } = metadata;
  const categories = Object.entries(others).map(([type, value]) => [type, String(value)]);
  return {
    ...(base_ht !== undefined && {
      vatBase: { rate: Number(taux_tva), net: toCents(base_ht), operation: type_operation_tva },
    }),
    ...(categories.length > 0 && { categories: Object.fromEntries(categories) }),
  };
}

/**
 * The order of lines counts, and so does each key: a column added to the line table has to be
 * added to lineColumns or taken out in storedEntry, or no entry with lines would match.
 */
export function saysTheSame(stored: StoredEntry, { lines, label }: Entry): boolean {
  return isDeepStrictEqual(
    stored.lines,
    lines.map((line) => lineColumns(line, label)),
  );
}

export async function removePending(
  tx: Transaction,
  entries: readonly Pick<StoredEntry, "id">[],
): Promise<void> {
  if (entries.length === 0) return;
  // Approved entries are skipped in silence, whereas rejected ones are deleted along with pending
  // ones.
  await tx.run("DELETE FROM journal_entry_header WHERE id = ANY ($1) AND decision <> 'APPROVED'", [
    entries.map(({ id }) => id),
  ]);
}
