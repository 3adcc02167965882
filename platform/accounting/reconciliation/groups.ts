import { accounts } from "../core/accounts";
import type { Transaction } from "../core/database";
import { notFound, Refusal } from "../core/refusal";
import { dayOfReplacement, isReversed } from "../core/reversed";
import { isInFormerBooks } from "../core/taken-over";
import type { ChangeCall } from "../core/tool";
import { refuseClosed } from "../periods/locks";
import { forgetRates, removeGroups } from "../pieces/settlements";
import type { Day } from "../records/days";
import { groupBy } from "../records/group";
import { type Item, writeItems } from "./items";
import { keptNotes, removePendingPayment } from "./on-account";

export interface Movement {
  readonly id: string;
  readonly amount: number;
  readonly label: string;
  readonly date: Day | null;
  readonly group_id: string | null;
  readonly mode: string | null;
  /** Its group waits for a piece and has none. */
  readonly waits: boolean;
  /** Its statement was put aside or taken back. */
  readonly dropped: boolean;
  readonly is_taken_over: boolean;
}

export async function findMovement(tx: Transaction, id: string): Promise<Movement> {
  const movement = await tx.first<Movement>(
    `SELECT txn.id, txn.amount, txn.label, value_date AS date,
       recon.id AS group_id, recon.metadata->>'mode' AS mode,
       coalesce(recon.metadata->>'mode' = 'WAITING_471' AND NOT EXISTS (
         SELECT 1 FROM reconciliation_item WHERE group_id = recon.id AND doc_id IS NOT NULL), false)
         AS waits,
       NOT counts(statement) AS dropped, ${isInFormerBooks("txn")} AS is_taken_over
     FROM bank_transaction txn LEFT JOIN reconciliation_group recon ON txn_id = txn.id
     -- One that was taken off its statement is there for its reversed entries alone.
     JOIN document statement ON statement.id = document_id
     WHERE txn.id = $1`,
    [id],
  );
  if (!movement) throw notFound("Ce mouvement bancaire n’existe pas, ou n’existe plus.");
  return movement;
}

export interface GroupMetadata {
  readonly mode?: string;
  readonly direct_category?: string | undefined;
  readonly is_direct?: boolean;
  readonly lost_document?: boolean;
  readonly paired_txn_id?: string;
  readonly justification?: string | undefined;
  /** Of money outside of the bank. */
  readonly paid_on?: Day | undefined;
  readonly supporting_document_resolution?: {
    readonly action: string;
    readonly reason: string | null;
  };
}

/** A movement that one category explains shows it as its own. */
export function directTerms(items: readonly Item[]): GroupMetadata {
  const [item, ...others] = items;
  const direct_category = item?.metadata?.direct_category;
  return direct_category && others.length === 0 ? { is_direct: true, direct_category } : {};
}

function refuseDropped({ dropped, is_taken_over, label }: Movement): void {
  if (dropped) {
    throw new Refusal(
      `Le relevé du mouvement «\u00a0${label}\u00a0» a été écarté ou contrepassé\u00a0: il ne compte plus.`,
    );
  }
  if (is_taken_over) {
    throw new Refusal(
      `Le mouvement «\u00a0${label}\u00a0» est compris dans les soldes de départ\u00a0: il compterait deux fois.`,
    );
  }
}

/** A receipt that was left for later is to explain again. */
export async function reopenMovement(tx: Transaction, id: string): Promise<void> {
  await tx.run(
    `UPDATE bank_transaction SET metadata = metadata - 'unreconciled_inflow'
     WHERE id = $1 AND metadata ? 'unreconciled_inflow'`,
    [id],
  );
}

/** What was taken back is booked anew beside its reversal, which may lie after the year of the movement. */
async function dayToBook(tx: Transaction, { id, date }: Movement): Promise<Day | null> {
  const taken = await tx.all<{ id: string }>(
    `SELECT id FROM journal_entry_header header
     WHERE source_txn_id = $1 AND reversal_of_header_id IS NULL AND ${isReversed("header.id")}`,
    [id],
  );
  const before = taken.map((entry) => entry.id);
  return date && dayOfReplacement(tx, date, before);
}

/** Explains a movement; one that only waited for its piece keeps its group. */
export async function explainMovement(
  call: Pick<ChangeCall, "tx" | "caller">,
  movement: Movement,
  items: readonly Item[],
  metadata: GroupMetadata,
): Promise<string> {
  const { tx } = call;
  refuseDropped(movement);
  if (movement.group_id && !movement.waits) {
    throw new Refusal(
      `Le mouvement «\u00a0${movement.label}\u00a0» est déjà rapproché. Modifiez ou supprimez d’abord ce rapprochement.`,
      { code: "outdated" },
    );
  }
  if (movement.group_id) {
    await replaceItems(call, movement.group_id, items, metadata);
    return movement.group_id;
  }
  const day = await dayToBook(tx, movement);
  // The bank gave it its day.
  if (day) await refuseClosed(tx, day, false, "Rouvrez-la pour expliquer ce mouvement.");
  await reopenMovement(tx, movement.id);
  const id = await tx.insert("reconciliation_group", {
    txn_id: movement.id,
    source_kind: "BANK",
    decision: decisionOf(call),
    metadata,
  });
  await writeItems(tx, id, items);
  await allowNewEntry(tx, id);
  return id;
}

/** What people decide is settled, what the agent does is a proposal until it is approved. */
export function decisionOf({ caller }: Pick<ChangeCall, "caller">): "APPROVED" | "PROPOSED" {
  return caller.actor === "USER" ? "APPROVED" : "PROPOSED";
}

export async function replaceItems(
  call: Pick<ChangeCall, "tx" | "caller">,
  groupId: string,
  items: readonly Item[],
  metadata: GroupMetadata,
): Promise<void> {
  const { tx } = call;
  const on_account = await keptNotes(tx, groupId, items);
  await forgetRates(tx, [groupId], items);
  const before = await tx.all<Item>(
    `DELETE FROM reconciliation_item WHERE group_id = $1
     RETURNING role, amount, doc_id, original_amount, original_currency, exchange_rate`,
    [groupId],
  );
  // Pages send no foreign amounts: what stays keeps those that it was paid with.
  const kept = items.map((item) => {
    const same = before.find(
      ({ role, amount, doc_id }) =>
        doc_id && role === item.role && amount === item.amount && doc_id === item.doc_id,
    );
    if (!same) return item;
    const { original_amount, original_currency, exchange_rate } = same;
    return { original_amount, original_currency, exchange_rate, ...item };
  });
  await removePendingPayment(tx, groupId);
  await tx.update("reconciliation_group", groupId, {
    decision: decisionOf(call),
    metadata: { ...metadata, on_account },
  });
  await writeItems(tx, groupId, kept);
  await allowNewEntry(tx, groupId);
}

/** A movement whose entry was reversed is booked again once someone explains it anew. */
async function allowNewEntry(tx: Transaction, groupId: string): Promise<void> {
  await tx.run(
    `UPDATE bank_transaction txn SET header_id = NULL
     WHERE id = (SELECT txn_id FROM reconciliation_group WHERE id = $1)
       AND ${isReversed("txn.header_id")}`,
    [groupId],
  );
}

export interface Group {
  readonly id: string;
  readonly txn_id: string | null;
  readonly mode: string | null;
  readonly direct_category: string | null;
  readonly paired_txn_id: string | null;
  readonly entry_id: string | null;
  readonly paid_on: Day | null;
}

const groupFields = `id, txn_id, metadata->>'mode' AS mode,
  metadata->>'direct_category' AS direct_category, metadata->>'paired_txn_id' AS paired_txn_id,
  metadata->>'entry_id' AS entry_id, metadata->>'paid_on' AS paid_on`;

export async function findGroup(tx: Transaction, id: string): Promise<Group> {
  const sql = `SELECT ${groupFields} FROM reconciliation_group WHERE id = $1`;
  const group = await tx.first<Group>(sql, [id]);
  if (!group) throw notFound("Ce rapprochement n’existe pas, ou n’existe plus.");
  return group;
}

/** The reconciliation that a piece took off 471, the suspense account. */
export const findCleared = (tx: Transaction, documentId: string) =>
  tx.first<Group>(`SELECT ${groupFields} FROM reconciliation_group WHERE clearing_doc_id = $1`, [
    documentId,
  ]);

/** What the approved entries of a movement say of it; reversed ones no longer count. */
async function bookedAs(
  tx: Transaction,
  { txn_id, entry_id }: Pick<Group, "txn_id" | "entry_id">,
): Promise<"waiting" | "explained" | undefined> {
  const booked = await tx.first<{ waits: boolean | null }>(
    `SELECT bool_and(account_code = $3 OR account_code LIKE $4 || '%') AS waits
     FROM standing_entries() header JOIN journal_entry_line line ON header_id = header.id
     WHERE (source_txn_id = $1 OR header.id = $2) AND decision = 'APPROVED'`,
    [txn_id, entry_id, accounts.waiting, accounts.bank],
  );
  if (typeof booked?.waits !== "boolean") return undefined;
  return booked.waits ? "waiting" : "explained";
}

const isBooked = () =>
  new Refusal("L’écriture de ce rapprochement est déjà validée. Contrepassez-la d’abord.", {
    suggested_alternative: "Contrepasser l’écriture",
  });

/** What an approved entry rests on stays; one on 471, the suspense account, rests on nothing yet. */
export async function refuseBooked(tx: Transaction, group: Group): Promise<void> {
  if (group.txn_id) refuseDropped(await findMovement(tx, group.txn_id));
  if ((await bookedAs(tx, group)) === "explained") throw isBooked();
}

/** Removes a reconciliation with what was prepared from it; a transfer goes on both sides. */
export async function cancelGroup(call: Pick<ChangeCall, "tx" | "caller">, group: Group) {
  const { tx } = call;
  const other = group.paired_txn_id
    ? await tx.first<{ id: string }>(
        `SELECT id FROM reconciliation_group
         WHERE txn_id = $1 AND metadata->>'paired_txn_id' = $2`,
        [group.paired_txn_id, group.txn_id],
      )
    : undefined;
  for (const one of other ? [group, await findGroup(tx, other.id)] : [group]) {
    await emptyGroup(call, one);
  }
}

/** A movement that was approved on 471, the suspense account, waits there again; any other is open. */
async function emptyGroup(call: Pick<ChangeCall, "tx" | "caller">, group: Group): Promise<void> {
  const { tx } = call;
  const { id, txn_id, entry_id } = group;
  const booked = await bookedAs(tx, group);
  if (booked === "explained" || (booked && group.mode === "WAITING_471")) throw isBooked();
  if (booked && txn_id) {
    const { amount } = await findMovement(tx, txn_id);
    const items = [{ role: "DIRECT", amount: Math.abs(amount) }] as const;
    return replaceItems(call, id, items, { mode: "WAITING_471" });
  }
  await allowNewEntry(tx, id);
  await tx.run(
    `DELETE FROM journal_entry_header
     WHERE (source_txn_id = $1 OR id = $2) AND decision <> 'APPROVED'`,
    [txn_id, entry_id],
  );
  await removeGroups(tx, "id = $1", [id]);
}

interface ReleasedItem {
  readonly id: string;
  readonly group_id: string;
  readonly is_own: boolean;
  readonly is_fee: boolean;
  readonly has_piece: boolean;
  /** It only makes a movement smaller that is for other pieces. */
  readonly is_against: boolean;
}

/**
 * Takes a piece that goes out of its reconciliations. A movement is open again where nothing is left that it was
 * for, or less than it was told to be for: of 160 for a sale of 200 less a bill of 40, neither alone explains it, nor
 * do the 20 of 100 that needed no piece.
 */
export async function releasePiece(
  call: Pick<ChangeCall, "tx" | "caller">,
  documentId: string,
): Promise<void> {
  const { tx } = call;
  const items = await tx.all<ReleasedItem>(
    `SELECT item.id, group_id, doc_id IS NOT DISTINCT FROM $1 AS is_own,
       item.metadata ? 'is_fee' AS is_fee, doc_id IS NOT NULL AS has_piece,
       role <> 'REFUND' AND coalesce(payment_sign(piece) * txn.amount < 0, false) AS is_against
     FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
     LEFT JOIN bank_transaction txn ON txn.id = txn_id LEFT JOIN document piece ON piece.id = doc_id
     WHERE role NOT IN ('FEE', 'ROUNDING', 'FX_DIFF')
       AND group_id IN (SELECT group_id FROM reconciliation_item WHERE doc_id = $1)`,
    [documentId],
  );
  for (const [id, parts] of groupBy(items, ({ group_id }) => group_id)) {
    const group = await findGroup(tx, id);
    if ((await bookedAs(tx, group)) === "explained") {
      throw new Refusal(
        "Le règlement de cette pièce a une écriture validée. Contrepassez-la d’abord.",
      );
    }
    if (isExplainedWithout(parts)) await allowNewEntry(tx, id);
    else await emptyGroup(call, group);
  }
  await tx.run(
    `UPDATE reconciliation_item SET role = 'FEE', doc_id = NULL, amount = -amount, metadata = metadata - 'is_fee'
     WHERE doc_id = $1 AND metadata ? 'is_fee'`,
    [documentId],
  );
  await tx.run("DELETE FROM reconciliation_item WHERE doc_id = $1", [documentId]);
}

function isExplainedWithout(parts: readonly ReleasedItem[]): boolean {
  const others = parts.filter((part) => !part.is_own);
  // Money that went back for several pieces runs against each of them.
  if (parts.every((part) => part.is_against)) return others.length > 0;
  // What a service kept is a fee again, and the movement is for all else that it was.
  const isFee = parts.some((part) => part.is_own && part.is_fee);
  const isNetted = parts.some((part) => part.is_own && part.is_against && !part.is_fee);
  return !isNetted && others.some((part) => !part.is_against && (part.has_piece || isFee));
}
