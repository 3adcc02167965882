/*
 * Finds the pieces that changes touch, evaluates them, then settles instalments, and leaves the
 * periods to the end, all in the caller's transaction.
 */
import type { RowChange } from "./changes/recorded";
import { touchedPieces } from "./changes/touched-pieces";
import type { Transaction } from "./core/database";
import { evaluatePeriods } from "./periods/evaluate";
import { evaluatePieces } from "./pieces/evaluate";
import { settleInstalments } from "./reconciliation/instalments";

/** Brings the state of everything touched in line, before the change is committed. */
export async function evaluate(tx: Transaction, changes: readonly RowChange[]): Promise<void> {
  if (changes.length === 0) return;
  const pieces = await touchedPieces(tx, changes);
  if (pieces.length > 0) {
    await evaluatePieces(tx, pieces);
    await settleInstalments(tx);
  }
  // Runs also when the changes touch no piece.
  await evaluatePeriods(tx);
}
