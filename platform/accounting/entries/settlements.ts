import type { Reader } from "../core/database";
import type { TiesOf } from "../core/ties";
import type { Day } from "../records/days";
import { groupBy } from "../records/group";
import { add, type Cents, noCents, toCents } from "../records/money";
import type { MoneySource } from "../records/reconciliation";

/** A movement of money with what it was reconciled with, if anything. */
export interface Settlement {
  /** Absent while nothing explains the movement. */
  readonly group_id: string | null;
  readonly source_kind: MoneySource | null;
  readonly mode: string | null;
  readonly direct_category: string | null;
  /** Entry of a settlement without movement. */
  readonly entry_id: string | null;
  /** The approved one before, where such money turned out to pay another piece. */
  readonly replaced_entry_id: string | null;
  readonly settled_on: Day | null;
  /** As told of money outside of the bank. */
  readonly paid_on: Day | null;
  /** The piece itself says that it was paid. */
  readonly is_automatic: boolean;
  readonly txn_id: string | null;
  readonly amount: number | null;
  readonly label: string | null;
  readonly reference: string | null;
  readonly date: Day | null;
  readonly bank_account_id: string | null;
  readonly header_id: string | null;
  readonly statement_id: string | null;
  readonly statement_stage: string | null;
  readonly is_taken_over: boolean;
}

export interface SettledItem {
  readonly id: string;
  readonly group_id: string;
  readonly role: string;
  readonly amount: number;
  readonly doc_id: string | null;
  readonly direct_category: string | null;
  /** Whose debt it was among the opening balances, if somebody said so. */
  readonly third_party_id: string | null;
  readonly account: string | null;
  /** Money that was paid for its piece went back. */
  readonly gives_back: boolean;
}

/** The movements of these statements, and every settlement of these pieces. */
export function loadSettlements(tx: Reader, pieceIds: readonly string[]): Promise<Settlement[]> {
  return tx.all(
    `WITH wanted AS (
       SELECT txn.id AS txn_id, recon.id AS group_id
       FROM bank_transaction txn LEFT JOIN reconciliation_group recon ON txn_id = txn.id
       WHERE document_id = ANY ($1)
       UNION SELECT txn_id, id FROM reconciliation_group
       WHERE id IN (SELECT group_id FROM reconciliation_item WHERE doc_id = ANY ($1)))
     SELECT recon.id AS group_id, source_kind, recon.metadata->>'mode' AS mode,
       recon.metadata->>'direct_category' AS direct_category,
       recon.metadata->>'entry_id' AS entry_id, recon.metadata->>'replaced_entry_id' AS replaced_entry_id,
       recon.created_at::date AS settled_on,
       (recon.metadata->>'paid_on')::date AS paid_on,
       coalesce((recon.metadata->>'automatic')::boolean, false) AS is_automatic,
       txn.id AS txn_id, txn.amount, txn.label, txn.reference,
       value_date AS date, txn.bank_account_id, txn.header_id,
       statement.id AS statement_id, statement.stage AS statement_stage,
       coalesce(value_date < (SELECT movements_begin()), false) AS is_taken_over
     FROM wanted LEFT JOIN bank_transaction txn ON txn.id = wanted.txn_id
     LEFT JOIN reconciliation_group recon ON recon.id = wanted.group_id
     LEFT JOIN document statement ON statement.id = document_id
     ORDER BY date, extract_index, recon.created_at, recon.id`,
    [pieceIds],
  );
}

export async function loadItems(
  tx: Reader,
  settlements: readonly Settlement[],
): Promise<ReadonlyMap<string, SettledItem[]>> {
  if (settlements.length === 0) return new Map();
  const items = await tx.all<SettledItem>(
    `SELECT item.id, item.group_id, role, item.amount, item.doc_id,
       metadata->>'direct_category' AS direct_category,
       metadata->>'third_party_id' AS third_party_id, metadata->>'account' AS account, coalesce(gives_back, false) AS gives_back
     FROM reconciliation_item item LEFT JOIN v_doc_payment payment ON payment.id = item.id
     WHERE item.group_id = ANY ($1) ORDER BY item_no`,
    [settlements.flatMap(({ group_id }) => group_id ?? [])],
  );
  return groupBy(items, ({ group_id }) => group_id);
}

/** What was paid of a piece before and after one of its payments. */
export interface PaymentProgress {
  readonly before: Cents;
  readonly after: Cents;
}

interface Progress {
  readonly ofItems: ReadonlyMap<string, PaymentProgress>;
  /** Pieces that were wholly paid in a month before their own. */
  readonly paidAhead: ReadonlySet<string>;
}

/**
 * By item, in the order of approval: nothing changes approved payments any more. One that was taken back keeps
 * its place, or it would come back with another VAT. Those without a movement come first, as nothing corrects
 * them either. What a piece got beyond its amount goes back first, whether somebody told it or not; and nothing
 * goes back before it came, though its statement may be approved earlier.
 */
export async function loadPaymentProgress(
  tx: Reader,
  pieceIds: readonly string[],
): Promise<Progress> {
  if (pieceIds.length === 0) return { ofItems: new Map(), paidAhead: new Set() };
  const items = await tx.all<{ id: string; doc_id: string; amount: number; is_ahead: boolean }>(
    `SELECT item.id, doc_id, coalesce(sum(item.amount) FILTER (WHERE value_date < date_trunc('month', doc_date))
         OVER (PARTITION BY doc_id) >= document.amount, false) AS is_ahead, item.amount + CASE
         WHEN sum(item.amount) FILTER (WHERE NOT gives_back) OVER (PARTITION BY doc_id)
           >= document.amount THEN untold ELSE 0 END AS amount
     FROM v_doc_payment item JOIN document ON document.id = doc_id
     JOIN reconciliation_group recon ON recon.id = group_id
     LEFT JOIN bank_transaction txn ON txn.id = txn_id
     LEFT JOIN journal_entry_header header
       ON header.id = coalesce(txn.header_id, recon.metadata->>'entry_id')
     CROSS JOIN LATERAL (SELECT coalesce(approved_at, 'infinity') AS moment) AS approval
     WHERE doc_id = ANY ($1)
     ORDER BY CASE WHEN gives_back
         THEN max(moment) OVER (PARTITION BY doc_id ORDER BY value_date NULLS FIRST) ELSE moment END,
       txn_id IS NOT NULL, coalesce(value_date, recon.created_at::date), item.id`,
    [pieceIds],
  );
  const paid = new Map<string, Cents>();
  const ofItems = new Map(
    items.map(({ id, doc_id, amount }) => {
      const before = paid.get(doc_id) ?? noCents;
      const after = add(before, toCents(amount));
      paid.set(doc_id, after);
      return [id, { before, after }];
    }),
  );
  const ahead = items.filter(({ is_ahead }) => is_ahead).map(({ doc_id }) => doc_id);
  return { ofItems, paidAhead: new Set(ahead) };
}

/** The last day on which money came back for each of these pieces. */
export async function loadReturns(
  tx: Reader,
  pieceIds: readonly string[],
): Promise<ReadonlyMap<string, Day>> {
  if (pieceIds.length === 0) return new Map();
  const returns = await tx.all<{ id: string; day: Day }>(
    `SELECT doc_id AS id, max(value_date) AS day
     FROM v_doc_payment JOIN reconciliation_group recon ON recon.id = group_id
     JOIN bank_transaction txn ON txn.id = txn_id
     WHERE doc_id = ANY ($1) AND gives_back GROUP BY doc_id`,
    [pieceIds],
  );
  return new Map(returns.map(({ id, day }) => [id, day]));
}

/** Pieces that other payments than these movements settle, too. */
const paidBesides = (movements: string) => `SELECT item.doc_id FROM reconciliation_group recon
  JOIN reconciliation_item item ON item.group_id = recon.id
  JOIN reconciliation_item other ON other.doc_id = item.doc_id AND other.group_id <> recon.id
  WHERE txn_id = ANY (${movements})`;

/** VAT that falls due with the payments of a piece depends on their order. */
export const progressTies: TiesOf = (changed) => [
  [changed.values("source_txn_id"), paidBesides("$")],
  [
    changed.values("reversal_of_header_id"),
    paidBesides("ARRAY(SELECT source_txn_id FROM journal_entry_header WHERE id = ANY ($))"),
  ],
];
