import { anyOf, type Reader, type Transaction } from "../core/database";
import { removeExplanations } from "../pieces/settlements";
import type { Day } from "../records/days";
import { groupBy } from "../records/group";
import { abs, add, type Cents, noCents, subtract, toCents, toEuros, total } from "../records/money";
import { hasRoomFor, sharesOnAccount } from "../records/on-account";
import type { ToldMeans } from "../records/takings";
import { lessPayment } from "../records/till-reports";

/** In SQL: an invoice that a till was said to count too. */
export const isInTakings = `document.stage = 'rejected'
  AND document.metadata #>> '{answers,invoices_counted,answer}' IS NOT DISTINCT FROM 'reject'
  AND NOT EXISTS (SELECT FROM third_party WHERE id = document.third_party_id AND is_of_till(name))`;

/**
 * In SQL: cash that a till's closing tells too, as nobody owed it until then. It waits with its invoice, which may count by
 * itself again.
 */
const isInClosing = `recon.txn_id IS NULL
  AND document.metadata #>> '{answers,invoices_counted,paidThere}' IS DISTINCT FROM 'false' AND EXISTS (
    SELECT FROM reconciliation_item own JOIN reconciliation_group cash ON cash.id = own.group_id
    WHERE own.doc_id = paper.id AND cash.source_kind = 'CASH' AND NOT cash.metadata ? 'on_account')`;

/** What a reconciliation pays of such invoices, in euros by their ids; below zero what it takes off or gives back. */
export type OnAccount = Readonly<Record<string, number>>;

interface Payment {
  readonly group_id: string;
  readonly item: string;
  readonly invoice: string;
  readonly date: Day | null;
  readonly paper: string;
  /** The till whose paper it is. */
  readonly source: string | null;
  /** The bank's words; nothing where the money never passed it. */
  readonly label: string | null;
  /** Below zero what is taken off or given back. */
  readonly amount: number;
  readonly paid_on: Day | null;
  /** Its movement, as long as nobody has approved what that was for. */
  readonly may_reopen: string | null;
  readonly noted: OnAccount | null;
}

/**
 * What customers pay for invoices whose sales a till counts is for that one's papers; reconciliations name the invoices,
 * which are owed until then. Somebody just said so, or what the papers have no room for is open again.
 */
export async function payPapers(
  tx: Transaction,
  groups: readonly string[],
  { isTold }: { readonly isTold: boolean },
): Promise<void> {
  const found = await tx.all<Payment>(
    `SELECT group_id, item.id AS item, doc_id AS invoice, document.doc_date AS date, paper.id AS paper,
       paper.sales_source_id AS source, txn.label,
       CASE WHEN document.nature = 'AVOIR_CLIENT' OR txn.amount < 0 THEN -item.amount ELSE item.amount END AS amount,
       coalesce(value_date, (recon.metadata->>'paid_on')::date, document.doc_date) AS paid_on, recon.metadata->'on_account' AS noted,
       CASE WHEN NOT EXISTS (
         SELECT FROM standing_entries() entry WHERE source_txn_id = txn_id AND entry.decision = 'APPROVED') THEN txn_id END AS may_reopen
     FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
     JOIN document ON document.id = doc_id LEFT JOIN bank_transaction txn ON txn.id = txn_id
     JOIN document paper ON paper.id = document.metadata #>> '{answers,invoices_counted,about,0}'
     WHERE group_id = ${anyOf("$1")} AND ${isInTakings} AND NOT (${isInClosing})
     ORDER BY item_no`,
    [groups],
  );
  const paid = groupBy(found, ({ group_id }) => group_id);
  // Each of hundreds would read anew what the others have paid.
  const known = new Map<string | null, readonly OpenPaper[]>();
  for (const group of groups) {
    const payments = paid.get(group) ?? [];
    const [first] = payments;
    if (!first) continue;
    const { source, label } = first;
    const sum = add(...payments.map(({ amount }) => toCents(amount)));
    const papers = sum > 0 ? (known.get(source) ?? (await openPapers(tx, first.paper))) : [];
    const shares = sharesOnAccount(
      payments.map((one) => ({ ...one, amount: toCents(one.amount) })),
      first.paid_on,
      papers,
    );
    const rest = subtract(sum, add(...shares.map(({ amount }) => amount)));
    if (!isTold && first.may_reopen && !hasRoomFor(sum, shares)) {
      await removeExplanations(tx, [first.may_reopen]);
      continue;
    }
    const parts = new Map(shares.map(({ closing, amount }) => [closing.id, amount]));
    // There was paid more than was sold, or some of it went back.
    if (rest !== 0) parts.set(first.paper, add(parts.get(first.paper) ?? noCents, rest));
    await tx.run(`DELETE FROM reconciliation_item WHERE id = ${anyOf("$1")}`, [
      payments.map(({ item }) => item),
    ]);
    for (const [paper, amount] of parts) await addItem(tx, group, paper, amount);
    const noted = new Map(Object.entries(first.noted ?? {}));
    for (const { invoice, amount } of payments) {
      noted.set(invoice, toEuros(total([noted.get(invoice), amount])));
    }
    await note(tx, group, Object.fromEntries(noted));
    if (label === null) await payOtherwise(tx, group);
    // What went back is open again.
    if (sum <= 0) known.delete(source);
    else
      known.set(
        source,
        papers.flatMap((one) => leftOf(one, parts.get(one.id), label)),
      );
  }
}

/** As the next payment finds it. */
function leftOf(paper: OpenPaper, amount: Cents = noCents, label: string | null): OpenPaper[] {
  const open = subtract(paper.open, amount);
  if (open <= 0) return [];
  if (amount === 0 || label === null) return [{ ...paper, open }];
  return [lessPayment(paper, amount, { label, means: "insurer" })];
}

/** Below zero it went back. */
export async function addItem(
  tx: Transaction,
  group: string,
  piece: string,
  amount: Cents,
  role = amount < 0 ? "REFUND" : "PAYMENT",
) {
  await tx.run(
    `INSERT INTO reconciliation_item (group_id, item_no, role, doc_id, amount)
     SELECT $1, coalesce(max(item_no), 0) + 1, $2, $3, $4 FROM reconciliation_item WHERE group_id = $1`,
    [group, role, piece, toEuros(abs(amount))],
  );
}

export const note = (tx: Transaction, group: string, noted: OnAccount) =>
  tx.run(
    `UPDATE reconciliation_group SET metadata = metadata - 'on_account' || CASE WHEN $2::jsonb = '{}' THEN '{}'
       ELSE jsonb_build_object('on_account', $2::jsonb) END WHERE id = $1`,
    [group, noted],
  );

/** Of money outside of the bank: its entry, unless that was approved. */
export const removePendingPayment = (tx: Transaction, group: string) =>
  tx.run(
    `DELETE FROM journal_entry_header WHERE decision <> 'APPROVED'
       AND id = (SELECT metadata->>'entry_id' FROM reconciliation_group WHERE id = $1)`,
    [group],
  );

/** Money outside of the bank is booked with the piece that it pays: of another one it is booked anew. */
export async function payOtherwise(tx: Transaction, group: string): Promise<void> {
  await removePendingPayment(tx, group);
  await tx.run(
    `UPDATE reconciliation_group SET metadata = metadata - 'entry_id' || coalesce((
         SELECT jsonb_build_object('replaced_entry_id', entry.id) FROM standing_entries() entry
         WHERE entry.id = metadata->>'entry_id'), '{}')
     WHERE id = $1 AND txn_id IS NULL AND metadata ? 'entry_id'`,
    [group],
  );
}

/** Whoever changes a reconciliation by hand leaves noted what its papers still get. */
export async function keptNotes(
  tx: Reader,
  group: string,
  items: readonly { readonly doc_id?: string | undefined; readonly amount: number }[],
): Promise<OnAccount | undefined> {
  const stored = await tx.first<{ readonly noted: OnAccount | null }>(
    "SELECT metadata->'on_account' AS noted FROM reconciliation_group WHERE id = $1",
    [group],
  );
  if (!stored?.noted) return undefined;
  const papers = await tx.all<{ readonly id: string }>(
    "SELECT document.id FROM document JOIN third_party ON third_party.id = third_party_id AND is_of_till(name) WHERE document.id = ANY ($1)",
    [items.flatMap(({ doc_id }) => doc_id ?? [])],
  );
  const ids = new Set(papers.map(({ id }) => id));
  const got = total(items.map(({ doc_id, amount }) => (ids.has(doc_id ?? "") ? amount : 0)));
  let left = got;
  const kept = Object.entries(stored.noted).flatMap(([invoice, amount]) => {
    const part = Math.min(left, toCents(amount)) as Cents;
    left = subtract(left, part);
    return part === 0 ? [] : [[invoice, toEuros(part)] as const];
  });
  return got > 0 && kept.length > 0 ? Object.fromEntries(kept) : undefined;
}

interface OpenPaper {
  readonly id: string;
  readonly date: Day;
  readonly open: Cents;
  readonly means: ToldMeans;
  readonly is_of_payments: boolean;
}

/** All of the same till that have something left. */
async function openPapers(tx: Reader, paper: string): Promise<readonly OpenPaper[]> {
  const open = await tx.all<Omit<OpenPaper, "open"> & { readonly left: number }>(
    `SELECT other.id, other.doc_date AS date, left_to_pay AS left, closing_means(other) AS means,
       kind = 'receipts' AS is_of_payments
     FROM document paper JOIN document other USING (sales_source_id) JOIN sales_source source ON source.id = sales_source_id
     CROSS JOIN LATERAL (SELECT left_to_pay FROM v_open_doc_balance WHERE id = other.id OFFSET 0) AS balance
     WHERE paper.id = $1 AND left_to_pay > 0`,
    [paper],
  );
  return open.map(({ left, ...one }) => ({ ...one, open: toCents(left) }));
}
