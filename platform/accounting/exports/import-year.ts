import type { Transaction } from "../core/database";
import { Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { letterPieces } from "../entries/lettering";
import { hasOpening } from "../periods/has-opening";
import { counted } from "../records/counted";
import { bookEntries } from "./book-entries";
import { groupEntries, isOpening } from "./group-entries";
import type { FileExercise } from "./import-targets";
import type { Imported, ImportedFile } from "./imported-file";
import { countWaitingTwins, unknownEntries } from "./known-entries";
import { replaceBalances } from "./replace-balances";

/** Books the entries of a file as they are, all of them or those that are missing here. */
export async function importYear(
  call: ChangeCall,
  { filename, lines, exercise, keep }: ImportedFile,
  { onlyMissing }: { readonly onlyMissing: boolean },
): Promise<Imported> {
  const { tx, detail } = call;
  const entries = groupEntries(lines);
  if (!onlyMissing) await refuseDoubling(tx, exercise);
  const replaced = await replaceBalances(call, entries, exercise);
  const unknown = onlyMissing ? await unknownEntries(tx, entries, exercise) : entries;
  const fresh = (await hasOpening(tx, exercise.start))
    ? unknown.filter(({ lines }) => !lines.some(isOpening))
    : unknown;
  const imported_lines = await bookEntries(tx, fresh, exercise);
  // It may have paid what was owed when the books began.
  const openings = await tx.all<{ id: string }>(
    "SELECT id FROM document WHERE nature = 'OPENING_BALANCES'",
  );
  await letterPieces(
    tx,
    openings.map(({ id }) => id),
  );
  const nature = onlyMissing ? "FEC_IMPORT_UPDATE" : "FEC_IMPORT_MANIFEST";
  const source_file_id = await tx.insert("source_file", {
    ...(await keep(nature, exercise.end, imported_lines)),
    extract_json: {},
  });
  const id = await tx.insert("document", {
    source_file_id,
    nature,
    label: filename,
    doc_date: exercise.end,
  });
  // What was paid of the balances is paid of the same debts there.
  await tx.run("UPDATE reconciliation_item SET doc_id = $1 WHERE doc_id = ANY ($2)", [
    id,
    replaced,
  ]);
  detail(`${counted(fresh.length, "écriture")}, ${counted(imported_lines, "ligne")}`);
  const remarks: string[] = [];
  if (fresh.length < unknown.length) {
    remarks.push(
      `${exercise.label} a déjà ses à-nouveaux\u00a0: ceux du fichier n’ont pas été importés. Vérifiez que les soldes concordent.`,
    );
  }
  const twins = await countWaitingTwins(tx, exercise);
  if (twins > 0) {
    remarks.push(
      `Des écritures en attente (${twins}) ont la date et le montant d’écritures importées\u00a0: validées, elles compteraient en double.`,
    );
  }
  return { id, imported_lines, remarks };
}

async function refuseDoubling(tx: Transaction, { id, label }: FileExercise): Promise<void> {
  const there = await tx.first(
    "SELECT 1 FROM journal_entry_header WHERE exercise_id = $1 AND decision = 'APPROVED' LIMIT 1",
    [id],
  );
  if (!there) return;
  throw new Refusal(
    `${label} contient déjà des écritures validées\u00a0: elles seraient en double. Importez seulement les écritures qui manquent.`,
  );
}
