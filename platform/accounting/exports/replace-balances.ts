/*
 * Clears opening balances out of an exercise when a file brings movements from before their day.
 * The balances come from the database and the span of movements from the file's lines; comparing
 * the two picks the documents to undo. Pending ones are rejected; approved ones are reversed, and
 * the reversal is approved. A file that stops too early is refused.
 */
import { Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { rejectPiece } from "../document-action/reject-piece";
import { approveEntries, findEntries } from "../entries/approve";
import { reverseDocument } from "../entries/reverse";
import { addDays, type Day, formatDay, startOfMonth } from "../records/days";
import { type FileEntry, isOpening } from "./group-entries";
import type { FileExercise } from "./import-targets";

/**
 * Balances from amid an exercise stand for its first months. Once the entries of these come, they take their place:
 * both would count them twice. Gives what was replaced.
 */
export async function replaceBalances(
  call: ChangeCall,
  entries: readonly FileEntry[],
  { start, end }: FileExercise,
): Promise<readonly string[]> {
  const { tx } = call;
  const balances = await tx.all<{ id: string; day: Day; is_approved: boolean }>(
    `SELECT id, doc_date AS day, EXISTS (SELECT 1 FROM journal_entry_header
       WHERE source_doc_id = document.id AND decision = 'APPROVED') AS is_approved
     FROM document WHERE nature = 'OPENING_BALANCES' AND counts(document) AND doc_date > $1 AND doc_date <= $2`,
    [start, end],
  );
  const days = entries
    .flatMap(({ lines }) => lines.filter((line) => !isOpening(line)).map(({ date }) => date))
    .sort();
  const [first, last] = [days[0], days.at(-1)];
  // A file with opening lines alone leaves first undefined, and nothing is replaced. Balances
  // dated on the first movement's own day stay too.
  const doubled = balances.filter(({ day }) => first !== undefined && first < day);
  for (const { id, day, is_approved } of doubled) {
    // The file must reach the month of the day before the balances: for 1 April that is March, so
    // a last movement on 28 February is refused and one on 5 March passes.
    if ((last ?? "") < startOfMonth(addDays(day, -1))) {
      throw new Refusal(
        `Les soldes de départ du ${formatDay(day)} comptent déjà les mois de ce fichier, qui s’arrête au ${formatDay(last ?? "")}. Demandez un fichier qui va jusqu’à eux\u00a0: il les remplacera.`,
      );
    }
    if (!is_approved) {
      await rejectPiece(call, id, "Remplacés par les écritures");
      continue;
    }
    // The search below goes by the reversing document's metadata, so the reversal has to exist
    // first.
    await reverseDocument(call, id, day);
    await approveEntries(
      tx,
      await findEntries(
        tx,
        `decision = 'PENDING' AND source_doc_id IN (
           SELECT id FROM document WHERE metadata->>'reverses' = $1)`,
        [id],
      ),
    );
  }
  return doubled.map(({ id }) => id);
}
