import type { Transaction } from "../core/database";
import { Refusal } from "../core/refusal";
import type { Piece } from "../pieces/facts";
import { deductedLater } from "./late-deduction";
import { renewOutsideBank } from "./renew-outside-bank";
import { addCorrections, renewMovement } from "./renew-payments";
import { besideReversal, removePending, type StoredEntry, savePending } from "./store";
import { type CompanyRules, isFinal, loadWork, type Work } from "./work";

interface Renewal {
  /** Why the entry of a piece cannot be written. */
  readonly reasons: ReadonlyMap<string, string>;
  /** Pieces of corrections, which were written anew. */
  readonly corrections: readonly string[];
}

/**
 * Writes the entries to approve of pieces that are ready, with those of their payments, keeps them
 * in line with the data, and takes them back from pieces that no longer are. Approved entries stay
 * as they are.
 */
export async function renewPendingEntries(
  tx: Transaction,
  pieceIds: readonly string[],
  rules: CompanyRules,
): Promise<Renewal> {
  const reasons = new Map<string, string>();
  const work = await loadWork(tx, pieceIds, rules);
  if (!work) return { reasons, corrections: [] };
  const attempt = async (pieceId: string | null | undefined, write: () => Promise<void>) => {
    try {
      await write();
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      if (pieceId && !reasons.has(pieceId)) reasons.set(pieceId, error.message);
    }
  };
  for (const id of pieceIds) {
    const piece = work.pieces.get(id);
    if (piece) await attempt(id, () => renewOwnEntry(tx, piece, work));
  }
  for (const settlement of work.settlements) {
    if (settlement.txn_id) {
      await attempt(settlement.statement_id, () => renewMovement(tx, settlement, work));
    } else {
      const paid = work.itemsOf(settlement)[0]?.doc_id;
      await attempt(paid, () => renewOutsideBank(tx, settlement, work));
    }
  }
  await addCorrections(tx, work);
  return { reasons, corrections: work.corrections };
}

async function renewOwnEntry(tx: Transaction, piece: Piece, work: Work): Promise<void> {
  const ofPayments = new Set(work.settlements.map(({ entry_id }) => entry_id));
  const own = work.entries.filter(
    (entry) => entry.source_doc_id === piece.id && !ofPayments.has(entry.id),
  );
  if (piece.facts.kind === "statement") {
    // Its movements have entries; one without a movement is of what it was first read as.
    const isOwn = (entry: StoredEntry) => !entry.source_txn_id && !entry.reversal_of_header_id;
    return removePending(
      tx,
      own.filter(isOwn).filter(({ decision }) => decision === "PENDING"),
    );
  }
  // Reversals and corrections follow from other entries, whatever their piece says.
  const follows = own.some((entry) => entry.reversal_of_header_id || entry.source_txn_id);
  if (follows || own.some(isFinal)) return;
  const pending = own.filter(({ decision }) => decision === "PENDING");
  const booked = work.isDue(piece) ? work.booked(piece).entry : undefined;
  // Payments from the cash box or the manager's pocket were taken back for themselves.
  const before = own.filter(
    ({ journal_code }) => journal_code === booked?.journal || !["CA", "OD"].includes(journal_code),
  );
  const countedLater = piece.answers.counted_later?.answer;
  const entries = booked
    ? await deductedLater(tx, await besideReversal(tx, booked, before), before, countedLater)
    : [];
  await removePending(tx, pending.slice(entries.length));
  for (const [index, entry] of entries.entries()) {
    const source = { source_doc_id: piece.id, source_txn_id: null };
    await savePending(tx, entry, source, pending[index]);
  }
}
