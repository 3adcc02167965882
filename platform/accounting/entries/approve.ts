import type { Reader, Transaction } from "../core/database";
import { notFound, Refusal } from "../core/refusal";
import { isReversed } from "../core/reversed";
import { refuseClosed } from "../periods/locks";
import { bookAnew } from "../pieces/data";
import { removeExplanations } from "../pieces/settlements";
import { bringClearedVatDue } from "./cleared-vat";
import { takeBackSales } from "./depreciation-plan";
import { writeFollowingVat } from "./following-vat";
import { letterPieces, letterReversals } from "./lettering";
import { bearsVat } from "./rules/entry";
import { entryOrder, readLine, type StoredEntry, storedEntry } from "./store";

export async function findEntries(
  tx: Reader,
  condition: string,
  values: readonly unknown[],
): Promise<StoredEntry[]> {
  return tx.all(
    `SELECT ${storedEntry} FROM journal_entry_header header WHERE ${condition}
     ORDER BY ${entryOrder}`,
    values,
  );
}

export async function findEntry(tx: Reader, id: string): Promise<StoredEntry> {
  const [entry] = await findEntries(tx, "header.id = $1", [id]);
  if (!entry) throw notFound("Cette écriture n’existe pas, ou n’existe plus.");
  return entry;
}

/** Makes entries final: each gets the next number of its exercise, in the order of their days. */
export async function approveEntries(
  tx: Transaction,
  entries: readonly StoredEntry[],
): Promise<{ readonly approved_count: number }> {
  const waiting = entries.filter(({ decision }) => decision !== "APPROVED");
  const needless = await needlessReversals(tx, waiting);
  const pending = waiting.filter(({ id }) => !needless.has(id));
  const days = new Set<string>();
  for (const entry of pending) {
    if (entry.decision === "REJECTED") {
      throw new Refusal("Cette écriture a été rejetée\u00a0: corrigez la pièce pour la réécrire.");
    }
    // VAT in the balances brought forward (AN) was declared in the year that they come from.
    const isCarried = entry.journal_code === "AN" && !entry.source_doc_id;
    const hasVat = !isCarried && bearsVat(entry.lines.map(readLine));
    const day = `${entry.entry_date} ${hasVat}`;
    if (!days.has(day)) await refuseClosed(tx, entry.entry_date, hasVat);
    days.add(day);
  }
  // Imported entries keep numbers of their own, which may be no numbers at all.
  await tx.run(
    `UPDATE journal_entry_header header SET decision = 'APPROVED', approved_at = now(), ecriture_num = next.number::text
     FROM (
       SELECT own.id, row_number() OVER (PARTITION BY exercise_id ORDER BY place) + (
         SELECT coalesce(max(ecriture_num::bigint), 0) FROM journal_entry_header other
         WHERE other.exercise_id = own.exercise_id AND ecriture_num ~ '^[0-9]{1,15}$') AS number
       FROM unnest($1::text[]) WITH ORDINALITY AS given (id, place)
       JOIN journal_entry_header own ON own.id = given.id) AS next
     WHERE header.id = next.id`,
    [pending.map(({ id }) => id)],
  );
  await takeBack(
    tx,
    pending.filter((entry) => entry.reversal_of_header_id),
  );
  await confirmReconciliations(tx, pending);
  const parties = pending.flatMap(({ lines }) =>
    lines.flatMap(({ third_party_id }) => third_party_id ?? []),
  );
  await letterPieces(tx, await piecesBehind(tx, pending), parties);
  const due = await bringClearedVatDue(tx, parties);
  const following = await writeFollowingVat(tx, pending);
  if (due.length + following.length > 0) {
    const condition = "header.id = ANY ($1) OR source_txn_id = ANY ($2) AND decision = 'PENDING'";
    await approveEntries(tx, await findEntries(tx, condition, [due, following]));
  }
  return { approved_count: pending.length };
}

/**
 * Entries by which the next year takes back an accrual that is being reversed. The approval of its
 * reversal ends them; both together would take it back twice.
 */
async function needlessReversals(
  tx: Reader,
  entries: readonly StoredEntry[],
): Promise<ReadonlySet<string>> {
  const ids = entries.map(({ id }) => id);
  const found = await tx.all<{ id: string; accrual: string; comes_now: boolean }>(
    `SELECT header.id, accrual.label AS accrual, reversal.id = ANY ($1) AS comes_now
     FROM journal_entry_header header JOIN document mirror ON mirror.id = header.source_doc_id
     JOIN journal_entry_header accrual ON accrual.source_doc_id = mirror.metadata->>'mirrors'
     JOIN journal_entry_header reversal ON reversal.reversal_of_header_id = accrual.id
     WHERE header.id = ANY ($1) AND mirror.metadata->>'type_od' = 'extourne'
       AND reversal.decision = 'PENDING'`,
    [ids],
  );
  const other = found.find(({ comes_now }) => !comes_now);
  if (other) {
    throw new Refusal(
      `La contrepassation de «\u00a0${other.accrual}\u00a0» attend encore\u00a0: validez-la d’abord, ou supprimez-la.`,
    );
  }
  return new Set(found.map(({ id }) => id));
}

/** Approves everything that waits on a piece; on a statement that is each of its movements. */
export async function approvePiece(tx: Transaction, pieceId: string): Promise<void> {
  const pending = await findEntries(
    tx,
    `decision = 'PENDING' AND (source_doc_id = $1
       OR source_txn_id IN (SELECT id FROM bank_transaction WHERE document_id = $1))`,
    [pieceId],
  );
  await approveEntries(tx, pending);
}

/** What followed from entries that were reversed is open again. */
async function takeBack(tx: Transaction, reversals: readonly StoredEntry[]): Promise<void> {
  if (reversals.length === 0) return;
  const originals = reversals.map(({ reversal_of_header_id }) => reversal_of_header_id);
  await tx.run(
    "UPDATE depreciation_schedule SET posted_header_id = NULL WHERE posted_header_id = ANY ($1)",
    [originals],
  );
  await letterReversals(tx, reversals);
  // A piece without any entry left has come to its end. Where all of it was meant, what still waits of it goes
  // too; a statement only ends so.
  const ended = await tx.all<{ id: string; again: boolean }>(
    `UPDATE document SET stage = 'reversed'
     FROM (
       SELECT DISTINCT ON (original.source_doc_id) original.source_doc_id AS id, back.metadata ? 'again' AS again,
         coalesce(back.metadata->>'reverses' = original.source_doc_id, false) AS is_whole
       FROM unnest($1::text[]) WITH ORDINALITY AS given (id, place)
       JOIN journal_entry_header reversal ON reversal.id = given.id
       JOIN journal_entry_header original ON original.id = reversal.reversal_of_header_id
       LEFT JOIN document back ON back.id = reversal.source_doc_id
       ORDER BY original.source_doc_id, place DESC) AS meant
     WHERE document.id = meant.id AND (nature <> 'RELEVE_BANCAIRE' OR is_whole)
       AND NOT EXISTS (
         SELECT 1 FROM journal_entry_header header
         WHERE source_doc_id = document.id AND NOT ${isReversed("header.id")}
           AND (decision = 'APPROVED' OR NOT is_whole))
     RETURNING document.id, again`,
    [reversals.map(({ id }) => id)],
  );
  if (ended.length > 0) {
    await takeBackSales(tx);
    // What a statement told counts no more: whom it paid is still to be paid.
    const movements = await tx.all<{ id: string }>(
      "SELECT id FROM bank_transaction WHERE document_id = ANY ($1)",
      [ended.map(({ id }) => id)],
    );
    await removeExplanations(
      tx,
      movements.map(({ id }) => id),
    );
  }
  await bookAnew(
    tx,
    ended.flatMap(({ id, again }) => (again ? id : [])),
  );
  // What the next year would take back is gone already.
  await tx.run(
    `UPDATE document mirror SET stage = 'cancelled'
     FROM document JOIN journal_entry_header header ON header.source_doc_id = document.id
     WHERE header.id = ANY ($1) AND document.stage = 'reversed'
       AND mirror.metadata->>'type_od' = 'extourne' AND mirror.metadata->>'mirrors' = document.id
       AND counts(mirror) AND NOT EXISTS (
         SELECT 1 FROM journal_entry_header
         WHERE source_doc_id = mirror.id AND decision = 'APPROVED')`,
    [originals],
  );
}

async function confirmReconciliations(tx: Transaction, entries: readonly StoredEntry[]) {
  await tx.run(
    `UPDATE reconciliation_group SET decision = 'APPROVED'
     WHERE decision <> 'APPROVED' AND (txn_id = ANY ($1) OR metadata->>'entry_id' = ANY ($2))`,
    [entries.flatMap(({ source_txn_id }) => source_txn_id ?? []), entries.map(({ id }) => id)],
  );
}

/** The pieces that these entries book, pay or end. */
async function piecesBehind(tx: Reader, entries: readonly StoredEntry[]): Promise<string[]> {
  const found = await tx.all<{ id: string }>(
    `SELECT unnest($1::text[]) AS id
     UNION SELECT doc_id FROM reconciliation_item JOIN reconciliation_group recon ON recon.id = group_id
       WHERE txn_id = ANY ($2) AND doc_id IS NOT NULL
     UNION SELECT settled_doc_id FROM journal_entry_line
       WHERE header_id = ANY ($3) AND settled_doc_id IS NOT NULL`,
    [
      entries.flatMap(({ source_doc_id }) => source_doc_id ?? []),
      entries.flatMap(({ source_txn_id }) => source_txn_id ?? []),
      entries.map(({ id }) => id),
    ],
  );
  return found.map(({ id }) => id);
}
