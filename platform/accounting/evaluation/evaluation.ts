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
import { countedRatesTies } from "../takings/counted-rates";
import { creditedSaleTies } from "../takings/credited-sales";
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
  const found = await followCounted(tx, loadChanges, asked);
  const changes = (await clearLeftovers(tx, found)) ? await loadChanges() : found;
  const isCut = isToldSince("partly_told", asked);
  const known = new Set(asked.map(({ id }) => id));
  // A statement that was read just now brings the 120 € that pay an invoice: this one is examined after it.
  const moved = changes.filter(
    (change) =>
      // What members' banks sent back came off a till's closing, which may have been examined before it.
      isCut(change) ||
      ((changesMovement(change) ||
        changesAdvance(change) ||
        leftovers.includes(change.table) ||
        (change.table.startsWith("reconciliation_") && change.op === "delete") ||
        takesKeptFees(change)) &&
        !known.has(change.id)),
  );
  if (moved.length === 0) return changes;
  await evaluateTouched(tx, loadChanges, moved);
  return loadChanges();
}

/** A bill was found to be paid by what payouts kept: their statements tell so. */
const takesKeptFees = (change: RowChange) =>
  change.table === "reconciliation_item" && Object(rowOf(change).metadata).is_fee === true;

/** Whether what was said of the sales of a piece is otherwise now than it was asked about. */
function isToldSince(
  code: "partly_told" | "invoices_counted",
  asked: readonly RowChange[],
): (change: RowChange) => boolean {
  const known = new Map(asked.map((change) => [change.id, change]));
  return (change) => {
    if (change.table !== "document") return false;
    const told = known.get(change.id);
    const before = told ? rowOf(told) : change.op === "update" && change.before;
    const saidIn = (row: unknown) =>
      JSON.stringify(Object(Object(Object(row).metadata).answers)[code]);
    return saidIn(rowOf(change)) !== saidIn(before);
  };
}

/**
 * An invoice that went to what counts its sale takes its credit notes along, and tells that one its VAT. Gives all
 * changes.
 */
async function followCounted(
  tx: Transaction,
  loadChanges: () => Promise<RowChange[]>,
  asked: readonly RowChange[],
): Promise<RowChange[]> {
  let changes = await loadChanges();
  for (const ties of [creditedSaleTies, countedRatesTies]) {
    const gone = changes.filter(isToldSince("invoices_counted", asked));
    // Most changes are none of this, and needn't be read again.
    if (gone.length === 0) return changes;
    await evaluatePieces(tx, await touchedPieces(tx, gone, [ties]));
    changes = await loadChanges();
  }
  return changes;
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
