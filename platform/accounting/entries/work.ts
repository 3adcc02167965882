import type { Reader } from "../core/database";
import type { TiesOf } from "../core/ties";
import { type AssetRules, loadAssetRules } from "../pieces/assets";
import { type CompanyFacts, loadCompany } from "../pieces/company-facts";
import type { Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import type { BilledRent } from "../proposals/billed-rents";
import { BILLED_RENTS_SQL } from "../proposals/facts-sql";
import type { Day } from "../records/days";
import { groupBy } from "../records/group";
import { toCents } from "../records/money";
import { isOfFormerBooks } from "../records/pieces";
import { type Booking, bookingOf } from "./as-approved";
import { loadFormerBooks, loadFormerPayments } from "./former-books";
import { loadBooks } from "./load-books";
import { type LoanSplit, loadLoanSplit } from "./loan-payments";
import { debit, type Entry, type Line } from "./rules/entry";
import { type FormerBooks, type FormerPayment, noFormerBooks } from "./rules/former-debts";
import type { Books } from "./rules/piece";
import {
  loadItems,
  loadPaymentProgress,
  loadReturns,
  loadSettlements,
  type PaymentProgress,
  type SettledItem,
  type Settlement,
} from "./settlements";
import { entryOrder, type StoredEntry, storedEntry } from "./store";

/** What holds for all pieces of a company. */
export interface CompanyRules {
  readonly company: CompanyFacts | undefined;
  readonly assets: AssetRules;
}

export const loadCompanyRules = async (tx: Reader): Promise<CompanyRules> => ({
  company: await loadCompany(tx),
  assets: await loadAssetRules(tx),
});

/** Everything that the entries of some pieces depend on, read at once. */
export interface Work extends Booking {
  readonly pieces: ReadonlyMap<string, Piece>;
  readonly settlements: readonly Settlement[];
  readonly entries: readonly StoredEntry[];
  entriesOf(movement: string | null): readonly StoredEntry[];
  readonly progress: ReadonlyMap<string, PaymentProgress>;
  /** Whether entries of this piece are due. */
  isDue(piece: Piece): boolean;
  /** When the money of pieces that were taken back returned: from then on their payments bear no VAT. */
  readonly returns: ReadonlyMap<string, Day>;
  readonly books: Books;
  readonly loans: LoanSplit;
  /** Those whose VAT no other paper tells. */
  readonly rents: readonly BilledRent[];
  /** What was still owed in the books of another program, which have no pieces. */
  readonly formerDebts: readonly Line[];
  /** Their single invoices, whose VAT may fall due with the payment. */
  readonly formerBooks: FormerBooks;
  readonly openingPayments: readonly FormerPayment[];
  /** Pieces of corrections that were written on the way, to be evaluated too. */
  readonly corrections: string[];
  /** Corrections that are still to be written. */
  readonly added: {
    readonly movement: Settlement;
    readonly entry: Entry;
    readonly basis: string | null;
  }[];
  itemsOf(settlement: Settlement): readonly SettledItem[];
}

/** Undefined when there is nothing to write, and nothing written to change. */
export async function loadWork(
  tx: Reader,
  pieceIds: readonly string[],
  { company, assets }: CompanyRules,
): Promise<Work | undefined> {
  const settlements = await loadSettlements(tx, pieceIds);
  const items = await loadItems(tx, settlements);
  const isPaid = (category: string) =>
    settlements.some(({ group_id, direct_category }) =>
      [
        direct_category,
        ...(items.get(group_id ?? "") ?? []).map((item) => item.direct_category),
      ].includes(category),
    );
  const paid = [...items.values()].flat().flatMap(({ doc_id }) => doc_id ?? []);
  const ids = [...new Set([...pieceIds, ...paid])];
  const pieces = await loadPieces(tx, ids, assets);
  const entries = await tx.all<StoredEntry>(
    `SELECT ${storedEntry} FROM journal_entry_header header
     WHERE source_txn_id = ANY ($2) OR source_doc_id = ANY ($1) OR header.id = ANY ($3)
     ORDER BY ${entryOrder}`,
    [
      ids,
      settlements.flatMap(({ txn_id }) => txn_id ?? []),
      settlements.flatMap(({ replaced_entry_id }) => replaced_entry_id ?? []),
    ],
  );
  if (settlements.length + entries.length === 0 && !pieces.some(({ stage }) => ready.has(stage))) {
    return undefined;
  }
  const books = await loadBooks(tx, pieces, company);
  const paysFormer = pieces.some(({ nature }) => isOfFormerBooks(nature));
  const leaving = await leavingPieces(tx, ids);
  const { ofItems, paidAhead } = await loadPaymentProgress(tx, paid);
  const ofMovements = groupBy(entries, ({ source_txn_id }) => source_txn_id);
  return {
    pieces: new Map(pieces.map((piece) => [piece.id, piece])),
    isDue: ({ id, stage }) => ready.has(stage) && !leaving.has(id),
    settlements,
    entries,
    entriesOf: (movement) => ofMovements.get(movement) ?? [],
    progress: ofItems,
    returns: await loadReturns(
      tx,
      pieces.flatMap(({ id, stage }) => (stage === "reversed" ? id : [])),
    ),
    books,
    loans: isPaid("emprunt_versement") ? await loadLoanSplit(tx) : new Map(),
    rents: isPaid("loyer") ? await tx.all<BilledRent>(BILLED_RENTS_SQL) : [],
    formerDebts: paysFormer ? await loadFormerDebts(tx) : [],
    formerBooks: paysFormer ? await loadFormerBooks(tx) : noFormerBooks,
    openingPayments: pieces.some(({ nature }) => nature === "OPENING_BALANCES")
      ? await loadFormerPayments(tx, "nature = 'OPENING_BALANCES' AND doc_id = ANY ($1)", [ids])
      : [],
    corrections: [],
    added: [],
    itemsOf: ({ group_id }) => items.get(group_id ?? "") ?? [],
    ...bookingOf(entries, { books, assets, paidAhead }),
  };
}

/** Who takes a whole piece back doesn't want what waits of it either, also before he has approved that. */
async function leavingPieces(tx: Reader, ids: readonly string[]): Promise<ReadonlySet<string>> {
  const found = await tx.all<{ id: string }>(
    `SELECT DISTINCT parent_id AS id FROM document_link
     JOIN document reversal ON reversal.id = child_id AND reversal.metadata->>'reverses' = parent_id
     JOIN journal_entry_header waiting ON waiting.source_doc_id = reversal.id AND decision = 'PENDING'
     WHERE parent_id = ANY ($1) AND kind = 'REVERSAL'`,
    [ids],
  );
  return new Set(found.map(({ id }) => id));
}

async function loadFormerDebts(tx: Reader): Promise<Line[]> {
  const debts = await tx.all<{ account: string; party: string; owed: number }>(
    "SELECT account_code AS account, third_party_id AS party, owed FROM v_former_debt",
  );
  return debts.map(({ account, party, owed }) =>
    debit(account, toCents(owed), { thirdPartyId: party }),
  );
}

/** A later file of another program may hold the debt that was paid. */
export const formerDebtTies: TiesOf = (changed) => [
  [
    changed.in("document").values("nature").filter(isOfFormerBooks),
    "SELECT id FROM document WHERE cardinality($::text[]) > 0 AND nature LIKE 'FEC_%'",
  ],
];

/** Approved, and not taken back by a later entry. */
export function isFinal({ decision, reversed }: StoredEntry): boolean {
  return decision === "APPROVED" && !reversed;
}

/** Stages of pieces whose entries are due. In SQL `is_ready(document)` tells. */
export const ready: ReadonlySet<string> = new Set(["qualified", "reconciled", "posted", "done"]);
