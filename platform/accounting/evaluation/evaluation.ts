import type { Transaction } from "../core/database";
import { type RowChange, rowOf } from "../core/recorded";
import { Changed } from "../core/ties";
import { reviseDeclarations } from "../declarations/revise";
import { changesAdvance } from "../deposits/advances";
import { clearLeftovers, leftovers } from "../made-records/made-records";
import { followOpening } from "../made-records/renewed-opening";
import { evaluatePeriods } from "../periods/evaluate";
import { changesMovement } from "../pieces/movements";
import { settleInstalments } from "../reconciliation/instalments";
import { evaluatePieces } from "./evaluate-pieces";
import { touchedPieces } from "./touched-pieces";

/**
 * Brings the state of everything touched in line, before the change is committed. Gives all row
 * changes, its own included.
 */
export async function evaluate(
  tx: Transaction,
  loadChanges: () => Promise<RowChange[]>,
): Promise<RowChange[]> {
  const given = await loadChanges();
  if (given.length === 0) return given;
  const reread = await changedReadings(tx, given);
  await evaluatePieces(tx, reread);
  if (reread.length > 0) await followOpening(tx, reread);
  const asked = reread.length > 0 ? await loadChanges() : given;
  await evaluateTouched(tx, loadChanges, asked, reread);
  const found = await loadChanges();
  const changes = (await clearLeftovers(tx, found)) ? await loadChanges() : found;
  // A statement that was read just now brings the 120 € that pay an invoice: this one is examined after it.
  const moved = changes.filter(
    (change) =>
      isCutSince(change, asked) ||
      ((changesMovement(change) ||
        changesAdvance(change) ||
        leftovers.includes(change.table) ||
        (change.table.startsWith("reconciliation_") && change.op === "delete") ||
        takesKeptFees(change)) &&
        !asked.some(({ id }) => id === change.id)),
  );
  if (moved.length === 0) return changes;
  await evaluateTouched(tx, loadChanges, moved);
  return loadChanges();
}

/** A bill was found to be paid by what payouts kept: their statements tell so. */
const takesKeptFees = (change: RowChange) =>
  change.table === "reconciliation_item" && Object(rowOf(change).metadata).is_fee === true;

/**
 * What members' banks sent back came off a till's closing, or an invoice went to what counts it too: these may have been
 * examined before.
 */
function isCutSince(change: RowChange, asked: readonly RowChange[]): boolean {
  const told = asked.find(({ id }) => id === change.id);
  const before = told ? rowOf(told) : change.op === "update" && change.before;
  const cutIn = (row: unknown) => {
    const { partly_told, invoices_counted } = Object(Object(Object(row).metadata).answers);
    return JSON.stringify([partly_told, invoices_counted]);
  };
  return change.table === "document" && cutIn(rowOf(change)) !== cutIn(before);
}

/** Pieces that say something else now. They come first: others are judged by their day, party and amount. */
async function changedReadings(tx: Transaction, changes: readonly RowChange[]): Promise<string[]> {
  const changed = new Changed(changes);
  // One that is to be read again has lost its amount.
  const pieces = changed.telling("document", "nature", "amount").ids;
  const files = changed.telling("source_file", "extract_json").ids;
  if (pieces.length + files.length === 0) return [];
  const read = await tx.all<{ id: string }>(
    "SELECT id FROM document WHERE id = ANY ($1) OR source_file_id = ANY ($2)",
    [pieces, files],
  );
  return read.map(({ id }) => id);
}

/** A paper that nobody has read yet. */
function isUnread(change: RowChange): boolean {
  const { third_party_id, extract_json } = rowOf(change);
  const isPaper = change.table === "document" || change.table === "source_file";
  return isPaper && change.op !== "delete" && !third_party_id && !extract_json;
}

async function evaluateTouched(
  tx: Transaction,
  loadChanges: () => Promise<RowChange[]>,
  changes: readonly RowChange[],
  examined: readonly string[] = [],
): Promise<void> {
  const touched = await touchedPieces(tx, changes);
  // Alone, a piece that was just examined is as it would be found again.
  const isDone = examined.length === 1 && touched.every((id) => id === examined[0]);
  if (!isDone) await evaluatePieces(tx, touched);
  await reviseDeclarations(tx, changes);
  // Papers come by the dozen, and settle nothing before they are read.
  if (!(await loadChanges()).every(isUnread)) await settleInstalments(tx);
  await evaluatePeriods(tx);
}
