/*
 * Writes counter-entries for stored entries: reads their lines, mirrors them, saves a generated
 * piece for each, then the entries on those pieces, and last the links from the old piece to the
 * new one. The lists leaving, written and pieces run in parallel, so an index stands for the same
 * reversal throughout.
 */
import type { Columns, Transaction } from "../core/database";
import { type Day, todayIso } from "../records/days";
import { natureLabel } from "../records/labels";
import { type GeneratedPiece, saveGeneratedPieces } from "./generated-piece";
import { dayWithinReach } from "./ledger";
import { bearsVat, mirrored } from "./rules/entry";
import { addPending, readLine, type StoredEntry } from "./store";

export interface Leaving {
  readonly entry: StoredEntry;
  /** What the piece of its reversal says beside it. */
  readonly ofPiece: Columns;
}

/** Entries the other way round, each on a piece of its own, which wait for approval. */
export async function writeReversals(
  tx: Transaction,
  leaving: readonly Leaving[],
  date: Day,
): Promise<readonly string[]> {
  // Today counts as no choice: each entry then gets its own day from dayWithinReach. Any other
  // date is taken as it is for all of them.
  const isDayChosen = date !== todayIso();
  const written: GeneratedPiece[] = [];
  for (const { entry: original, ofPiece } of leaving) {
    const lines = original.lines.map(readLine).map(mirrored);
    const day = isDayChosen
      ? date
      : await dayWithinReach(tx, original.entry_date, bearsVat(lines), date);
    written.push({
      entry: {
        journal: "OD",
        date: day,
        label: `Contrepassation ${original.label}`,
        reference: original.piece_ref ?? natureLabel("OD"),
        voucherDate: original.piece_date,
        lines,
      },
      kind: "extourne",
      justification: `Contrepassation de l’écriture «\u00a0${original.label}\u00a0»`,
      metadata: ofPiece,
    });
  }
  const pieces = await saveGeneratedPieces(tx, written);
  const reversals = await addPending(
    tx,
    written.map(({ entry }, index) => ({
      entry,
      source: {
        source_doc_id: pieces[index] ?? null,
        source_txn_id: null,
        reversal_of_header_id: leaving[index]?.entry.id,
      },
    })),
  );
  // An original without a document gets its reversal too, but no link, as there is no parent for
  // it.
  await tx.insertAll(
    "document_link",
    leaving.flatMap(({ entry: { id, source_doc_id } }, index) =>
      source_doc_id
        ? {
            parent_id: source_doc_id,
            child_id: pieces[index],
            kind: "REVERSAL",
            reversal_of_header_id: id,
          }
        : [],
    ),
  );
  return reversals;
}
